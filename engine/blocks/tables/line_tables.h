#pragma once

#include <vector>

#include "engine/blocks/tables/cell_tables.h"

namespace tavro {

// Makes tables of all lines with gaps between their texts, without asking whether they look like one: what stands on a
// line stays together. Texts that run side by side are the cells of one row.
std::vector<PlacedTable> FindTablesOfLines(const PageSheet& sheet, const WordIndices& words);

}  // namespace tavro
