#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "engine/content/page_text.h"

namespace tavro {

// Runs of a page are named by their index in PageText::runs here.

// What a reader sees between two runs that follow each other.
enum class TextBreak { None, Space, Line };
TextBreak BreakBetween(const TextRun& before, const TextRun& run);

// The runs that a reader can make out, in the order in which they are drawn: within the page as it is shown, and once
// where a text is drawn several times over itself to make it bold or give it a shadow.
std::vector<int32_t> ReadableRuns(const PageText& page);
// Those of them that begin in the rectangle, its edges included.
std::vector<int32_t> ReadableRunsIn(const PageText& page, const Rect& area);

// The same runs from the top of the page down and from left to right.
std::vector<int32_t> InReadingOrder(const PageText& page, std::vector<int32_t> runs);

// Where a unit of a text comes from; run -1 for the blanks that were put in.
struct TextPlace {
    int32_t run = -1, unit = 0;
};
struct TextFlow {
    std::u16string text;
    std::vector<TextPlace> places;  // for each unit
};
// Runs in the order given, with the spaces and line feeds that their places ask for. Right-to-left lines come in the
// order in which they are read, however they were drawn.
TextFlow FlowText(const PageText& page, std::span<const int32_t> runs);

}  // namespace tavro
