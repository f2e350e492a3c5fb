#pragma once

#include <vector>

#include "engine/api/page_blocks.h"
#include "engine/api/page_tables.h"
#include "engine/content/reading/page_ink.h"

namespace tavro {

// Tells the words of a page which cells of ruled or tagged tables they stand in. `tags` may be empty.
void FindKnownCells(PageTextItems& items, const PageInk& ink, int32_t page, const std::vector<ContentTag>& tags);

}  // namespace tavro
