#pragma once

#include <vector>

#include "engine/blocks/tables/tables.h"

namespace tavro {

// Tables without lines whose texts stand in the middle of their rows: beside two lines of one cell, another cell has
// its line between them. No other text looks like that.
std::vector<PlacedTable> FindMiddleTables(const PageSheet& sheet, const WordIndices& words, const LinePitches& pitches);

}  // namespace tavro
