#pragma once

#include <vector>

#include "engine/blocks/heads/page_starts.h"
#include "engine/blocks/paragraphs/paragraphs.h"
#include "engine/blocks/sheet/word_ledger.h"

namespace tavro {

// Pages that may have heads of their own. Without a foot the text goes further down.
enum class PageKind : uint8_t { Usual, Even, First, Footless };

struct HeadsOfPages {
    struct Part {
        size_t page;  // with which it begins, from 0
        SectionHeads heads;
    };
    std::vector<Part> parts;
    // For each page: what stands in its margins and on no other page of its part. It hangs on the text.
    std::vector<std::vector<ParagraphBlock>> texts;
    std::vector<std::vector<PictureBlock>> pictures;
    std::vector<bool> haveTakenAll;  // that stood on the page
    std::vector<double> bottoms;     // of the heads of the pages, or 0
    std::vector<PageKind> kinds;
    std::vector<PageStart> starts;
    std::vector<bool> areEven;   // their numbers
    bool areEvenOthers = false;  // facing pages have heads of their own
};

// Takes heads and feet out of the sheets. A part has what all its pages have in common, with their numbers: so each
// page still says what it said. `letters` is the size of most text.
HeadsOfPages TakeRunningHeads(std::vector<PageSheet>& sheets, double letters, WordLedger& ledger);
// Places heads and feet between these margins.
void PlaceHeads(RunningText& running, double start, double end);

}  // namespace tavro
