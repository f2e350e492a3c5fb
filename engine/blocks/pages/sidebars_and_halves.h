#pragma once

#include <vector>

#include "engine/blocks/sheet/sheet_lines.h"

namespace tavro {

// What of a page is read before anything else of it: its words, and its boxes. These keep their places, and those of
// the other parts are empty.
struct PagePart {
    WordIndices words;
    std::vector<Rect> boxes;
};

// A coloured strip along one side, or one behind a line, as many a CV has: nothing in it goes on beside it. Where it
// ends, or 0.
double FindSidebar(const PageSheet& sheet, const WordIndices& words);
std::vector<PagePart> PartsAt(const PageSheet& sheet, double x, const WordIndices& words,
                              const std::vector<Rect>& boxes);
// Two pages on one sheet are read one after the other.
std::vector<PagePart> HalvesOf(const PageSheet& sheet, const WordIndices& words, const std::vector<Rect>& boxes);

}  // namespace tavro
