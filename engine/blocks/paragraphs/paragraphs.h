#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/api/span.h"
#include "engine/blocks/paragraphs/line_boxes.h"
#include "engine/blocks/paragraphs/paragraph_ends.h"
#include "engine/blocks/sheet/sheet_lines.h"

namespace tavro {

struct PlacedParagraph {
    ParagraphBlock block;
    double top = 0, bottom = 0;  // the first and the last baseline
    LineBox first, last;         // the room that those lines take
    double tightest = 0;         // the height that its letters ask for
    double size = 0;             // of most of its letters
    LineStart start = {};        // of its first line
    LineEnd end = {};            // of its last one
    bool isIndented = false;     // its first line, against the others or the column
    size_t lines = 1;
    WordIndices words = {};             // of all its lines, as they are read
    int32_t firstTag = 0, lastTag = 0;  // the tagged blocks in which it begins and ends
};

// Joins lines into paragraphs: where the next word would still have fitted into a line, it ends one. The sides of a
// cell are sure, unlike those of a column that its text tells.
std::vector<PlacedParagraph> ParagraphsOf(const PageSheet& sheet, const std::vector<SheetLine>& lines,
                                          const Span& sides, bool isCell = false);

// A line behind which a paragraph may end, and what shows that.
struct WeighedLine {
    std::u16string text;
    EndSigns signs;
    std::optional<bool> isEnd;  // as the tags of the document say, if it has some; the signs know nothing of these
};
// Shows a watcher all lines that ParagraphsOf weighs from then on. For tools, which have one thread.
void WatchWeighedLines(std::function<void(const WeighedLine&)> watcher);

}  // namespace tavro
