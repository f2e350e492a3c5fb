#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/content/finding/text_selection.h"
#include "engine/content/reading/page_text.h"

namespace tavro {

// What stands together in one row: a cell of a table, or a line of other text.
struct TextCell {
    std::vector<RunPart> parts;  // without the blanks around it; a run may hold the cells of a whole row
    int32_t table = -1;          // counted over the page; -1 for text that stands in none
    int32_t column = 0;          // of that table, from the left
    // On its baseline, in the page's user space: how far the cells of its column reach, itself included.
    Point columnStart, columnEnd;
};

// The cells of a page as a reader sees them, row by row from the top and from left to right: what export and copying
// take for one cell. With the straight rules of the page (GraphicsFinder) narrow columns are told apart better.
std::vector<TextCell> TableCellsOf(const PageText& page, std::span<const Rect> rules = {});

}  // namespace tavro
