#pragma once

#include <span>

#include "engine/blocks/reader/sheet_draft.h"
#include "engine/blocks/reader/sheet_reader.h"

namespace tavro {

// Fills the sheet with the page's words, in their looks and in the order in which they are read.
void ReadWords(SheetDraft& draft, const PageGeometry& geometry, std::span<const TextMark> marks);

}  // namespace tavro
