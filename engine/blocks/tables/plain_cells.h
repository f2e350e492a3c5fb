#pragma once

#include <vector>

#include "engine/blocks/tables/cell_tables.h"
#include "engine/blocks/tables/table_proof.h"

namespace tavro {

// The rows and cells of a table that shows by nothing but the places of its words, and maybe by level lines.
CellGrid CellsOfPlainTable(const PageSheet& sheet, const TableLines& lines, const std::vector<Span>& columns);

}  // namespace tavro
