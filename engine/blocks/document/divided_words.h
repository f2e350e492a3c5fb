#pragma once

#include "engine/api/page_blocks.h"

namespace tavro {

// Takes out the hyphens that have been proved to divide a word. All others stay. Broken words become whole.
void SettleDividedWords(DocumentBlocks& document);

}  // namespace tavro
