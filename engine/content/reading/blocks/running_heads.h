#pragma once

#include <vector>

#include "engine/content/reading/blocks/paragraphs.h"

namespace tavro {

// Takes the heads and feet that come again on each page out of the sheets, with the numbers of the pages, and tells
// them once.
void TakeRunningHeads(std::vector<PageSheet>& sheets, const LinePitches& pitches, DocumentBlocks& document);

}  // namespace tavro
