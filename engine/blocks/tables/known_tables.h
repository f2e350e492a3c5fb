#pragma once

#include <vector>

#include "engine/blocks/tables/cell_tables.h"

namespace tavro {

// The tables whose cells lines or tags tell. Word processors, spreadsheets and the clipboard get the same: all ask
// here.
std::vector<CellGrid> FindKnownTables(const PageSheet& sheet, const WordIndices& words);

}  // namespace tavro
