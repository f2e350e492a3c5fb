#pragma once

#include <vector>

#include "engine/api/page_blocks.h"

namespace tavro {

// Takes the numbers out of the sheets that count lines beside the text, as in bills and manuscripts, and says how word
// processors count them.
void TakeLineNumbers(std::vector<PageSheet>& sheets, DocumentBlocks& document);

}  // namespace tavro
