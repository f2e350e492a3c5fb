#pragma once

#include <cstdint>
#include <vector>

#include "engine/blocks/paragraphs/line_boxes.h"
#include "engine/blocks/paragraphs/line_pitches.h"
#include "engine/blocks/paragraphs/paragraph_ends.h"
#include "engine/blocks/sheet/sheet_lines.h"

namespace tavro {

// The sides between which text runs.
struct TextColumn {
    double left = 0, right = 0;
    bool isSure = false;  // as those of a cell are: else its text tells them
};

struct PlacedParagraph {
    ParagraphBlock block;
    double top = 0, bottom = 0;  // the first and the last baseline
    LineBox first, last;         // the room that those lines take
    double tightest = 0;         // the height that its letters ask for
    double size = 0;             // of most of its letters
    LineStart start = {};        // of its first line
    LineEnd end = {};            // of its last one
    bool isIndented = false;     // its first line, against the others or the column
    size_t lines = 0;
    int32_t firstTag = 0, lastTag = 0;  // the tagged blocks in which it begins and ends
};

// Joins lines into paragraphs: where the next word would still have fitted into a line, it ends one.
std::vector<PlacedParagraph> ParagraphsOf(const PageSheet& sheet, const std::vector<SheetLine>& lines,
                                          const TextColumn& column, const LinePitches& pitches);

}  // namespace tavro
