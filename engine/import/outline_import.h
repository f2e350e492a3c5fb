#pragma once

#include <cstdint>

#include "engine/document/document.h"

namespace tavro {

// Adds the bookmarks of the import source, once for each file; returns how many there were.
int32_t ImportBookmarks(TTavroPdfDoc& doc);
// The page (from 1) that a bookmark (from 1) leads to, looked up in its file at the first call; 0 for none.
int32_t ResolveBookmarkPage(TTavroPdfDoc& doc, int32_t entry);
void ResolveAllBookmarks(TTavroPdfDoc& doc);

}  // namespace tavro
