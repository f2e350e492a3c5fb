#pragma once

#include <cstdint>

#include "engine/import/opened_source.h"

namespace tavro {

// Adds the bookmarks of the import source, once for each file; returns how many there were.
int32_t ImportBookmarks(TTavroPdfDoc& doc);
// The rest of the items, which may lead into the structure tree and is too much to copy while a file opens.
void FinishBookmarks(TTavroPdfDoc& doc, OpenedSource& source);
// The page (from 1) that a bookmark (from 1) leads to, looked up in its file at the first call; 0 for none.
int32_t ResolveBookmarkPage(TTavroPdfDoc& doc, int32_t entry);
void ResolveAllBookmarks(TTavroPdfDoc& doc);

}  // namespace tavro
