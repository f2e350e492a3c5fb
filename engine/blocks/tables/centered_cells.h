#pragma once

#include <vector>

#include "engine/blocks/tables/placed_table.h"

namespace tavro {

// Tables without lines whose texts stand in the middle of their rows: beside two lines of one cell, another cell has
// its line between them. No other text looks like that.
std::vector<PlacedTable> FindTablesOfCenteredCells(const PageSheet& sheet, const WordIndices& words,
                                                   const LinePitches& pitches);

}  // namespace tavro
