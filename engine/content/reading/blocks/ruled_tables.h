#pragma once

#include <vector>

#include "engine/content/reading/blocks/cell_tables.h"

namespace tavro {

struct TableGrid;

// Tables whose cells stand between lines, and those within the lines of one.
std::vector<CellGrid> FindRuledCells(const PageSheet& sheet, const WordIndices& words);
CellGrid FindCells(const PageSheet& sheet, const TableGrid& grid, const WordIndices& words);

}  // namespace tavro
