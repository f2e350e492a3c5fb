#pragma once

#include <vector>

#include "engine/api/page_tables.h"
#include "engine/blocks/tables/cell_tables.h"
#include "engine/content/reading/page_ink.h"

namespace tavro {

// The tables whose cells lines or tags tell. Word processors, spreadsheets and the clipboard get the same: all ask
// here.
std::vector<CellGrid> FindKnownTables(const PageSheet& sheet, const WordIndices& words);
// A sheet with as much of a page as tells its tables and its boxes to tick.
PageSheet SheetOf(const PageTextItems& items, const PageInk& ink, int32_t page);
// Tells the words of a page which cells of such tables they stand in. `tags` may be empty.
void FindKnownCells(PageTextItems& items, const PageInk& ink, int32_t page, const std::vector<ContentTag>& tags);

}  // namespace tavro
