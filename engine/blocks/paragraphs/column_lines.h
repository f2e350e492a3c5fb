#pragma once

#include <vector>

#include "engine/blocks/paragraphs/first_indent.h"
#include "engine/blocks/paragraphs/item_marks.h"
#include "engine/blocks/paragraphs/line_blanks.h"
#include "engine/blocks/paragraphs/line_pitches.h"
#include "engine/blocks/paragraphs/paragraphs.h"
#include "engine/blocks/paragraphs/text_ends.h"

namespace tavro {

// The lines of a column, and what is known of them before it is asked where paragraphs end.
struct ColumnLines {
    ColumnLines(const PageSheet& sheetOfLines, const std::vector<SheetLine>& linesFromTop, const Span& sidesOfLines,
                const LinePitches& pitchesOfDocument, bool areInCell);

    const SheetWord& WordAt(const SheetLine& line, size_t place) const { return tavro::WordAt(sheet, line, place); }
    // The mark behind a line that ends within a word or an address, see BreakBetween.
    char16_t BreakBehind(size_t line) const;

    const PageSheet& sheet;
    const std::vector<SheetLine>& lines;
    const Span sides;
    const bool isCell;
    const LinePitches& pitches;
    std::vector<LineStart> starts;
    const FirstIndent firstIndent;
    const HangingEntries entries;
    const TextEnds ends;
    const LineBlanks blanks;
    std::vector<ItemMark> marks;
    std::vector<bool> areInItem;
};

}  // namespace tavro
