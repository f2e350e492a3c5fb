#pragma once

#include <vector>

#include "engine/content/reading/blocks/tables.h"

namespace tavro {

// Tables whose cells stand between lines.
std::vector<PlacedTable> FindRuledTables(const PageSheet& sheet, const WordIndices& words, const LinePitches& pitches);

}  // namespace tavro
