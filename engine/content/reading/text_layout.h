#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "engine/content/reading/page_text.h"

namespace tavro {

// Runs of a page are named by their index in PageText::runs here.

// Whether two runs go the same way on one line, however far apart, with indices and exponents.
constexpr double kLineTolerance = 0.5;  // how far a baseline may be off, of the size of the letters
bool ShareBaseline(const TextRun& one, const TextRun& other, double tolerance = kLineTolerance);
// Whether one begins below the foot of the other, as words do that stand under a large figure. Large signs have no
// foot.
bool IsBelow(const TextRun& one, const TextRun& other);
// Whether a run is another drawn over again, to make it bold or give it a shadow.
bool IsRepeated(const TextRun& run, const TextRun& other);

// Whether text that is written in this direction may be a line of the page: on a scan that lies askew these slope a
// little. Other text is a label of something drawn.
constexpr double kSteepestLine = 0.26;  // 15 degrees
bool IsLevelText(Point direction);

// The runs that a reader can make out, in the order in which they are drawn: in layers that show, within the page as it
// is shown, and once where they are repeated.
std::vector<int32_t> ReadableRuns(const PageText& page);
// The readable runs that begin in the rectangle, its edges included.
std::vector<int32_t> ReadableRunsIn(const PageText& page, const Rect& area);

// Where a unit of a text comes from; run -1 for the blanks that were put in.
struct TextPlace {
    int32_t run = -1, unit = 0;
    bool readsLeft = false;   // the next one stands to its left
    bool endsColumn = false;  // a blank between two columns of a table
};
struct TextFlow {
    std::u16string text;
    std::vector<TextPlace> places;  // for each unit
};

// A stretch of the page's text, from `start` up to `end` in the order in which it is read.
struct TextStretch {
    size_t start = 0, end = 0;
    bool IsEmpty() const { return start >= end; }
    friend bool operator==(const TextStretch&, const TextStretch&) = default;
};

// Runs in the order given, with the spaces and line feeds that their places ask for. Right-to-left text comes in the
// order in which it is read, however it was drawn, and an accent that is drawn over a letter as a mark behind it. A
// label that was written behind the line that it begins comes first, unless runs have to keep their order.
TextFlow JoinTextRuns(const PageText& page, std::span<const int32_t> runs, bool keepsOrder = false);
// Joins runs line by line, from the top down and from left to right, as the first of them stands.
TextFlow JoinRunsInReadingOrder(const PageText& page, std::vector<int32_t> runs);

}  // namespace tavro
