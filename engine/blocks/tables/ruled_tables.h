#pragma once

#include <vector>

#include "engine/blocks/tables/cell_tables.h"

namespace tavro {

// Tables whose cells stand between lines.
std::vector<CellGrid> FindRuledCells(const PageSheet& sheet, const WordIndices& words);
// Tables that stand in a frame with nothing but level lines.
std::vector<PlacedTable> FindFramedTables(const PageSheet& sheet, const WordIndices& words);

}  // namespace tavro
