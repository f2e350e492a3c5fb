#pragma once

#include <vector>

#include "engine/content/reading/blocks/paragraphs.h"

namespace tavro {

struct PageHeads {
    std::vector<int32_t> texts;  // of DocumentBlocks::chapterHeads, for each page; empty where they are all alike
    int32_t firstNumber = 1;     // of the first page, if all counted alike
    bool areEvenOthers = false;  // facing pages have heads of their own
};

// Takes the heads and feet that come again on each page out of the sheets, with the numbers of the pages, and tells
// them once.
PageHeads TakeRunningHeads(std::vector<PageSheet>& sheets, const LinePitches& pitches, DocumentBlocks& document);

}  // namespace tavro
