#pragma once

#include <vector>

#include "engine/content/reading/blocks/cell_tables.h"

namespace tavro {

// Tables whose cells stand between lines.
std::vector<CellGrid> FindRuledCells(const PageSheet& sheet, const WordIndices& words);

}  // namespace tavro
