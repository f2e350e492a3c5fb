#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/content/reading/page_text.h"
#include "engine/content/reading/text_layout.h"

namespace tavro {

// What stands together in one row: a cell of a table, or a line of other text.
struct TextCell {
    std::vector<TextStretch> words;  // in the flow, from left to right; those that follow each other as one
    int32_t row = 0;                 // counted over the page, from the top
    int32_t table = -1;              // counted over the page; -1 for text that stands in none
    int32_t column = 0;              // of that table, from the left
    // Where the cells of its column begin and end, itself included: on its baseline, in the page's user space.
    Point columnStart, columnEnd;
};

// The cells of a page as a reader sees them, row by row from the top and from left to right: what export and copying
// take for one cell. Text that stands on its side has rows of its own. The dots that lead to a number are in none. With
// the straight rules of the page narrow columns are told apart better.
std::vector<TextCell> TableCellsOf(const PageText& page, const TextFlow& flow, std::span<const Rect> rules = {});

// The straight rules that a page's own content draws, from one end to the other.
std::vector<Rect> RulesOf(const PsrContent& content);

}  // namespace tavro
