#pragma once

#include <string_view>
#include <vector>

#include "engine/blocks/paragraphs/first_indent.h"
#include "engine/blocks/paragraphs/item_marks.h"
#include "engine/blocks/paragraphs/line_blanks.h"
#include "engine/blocks/paragraphs/paragraphs.h"
#include "engine/blocks/paragraphs/text_ends.h"

namespace tavro {

// Whether the end of a date has been broken off: "16.09.201" and "8".
bool IsDateWith(std::u16string_view word, std::u16string_view rest);

// The lines of a column, and what is known of them before it is asked where paragraphs end.
struct ColumnLines {
    ColumnLines(const PageSheet& sheetOfLines, const std::vector<SheetLine>& linesFromTop, const Span& sidesOfLines,
                bool areInCell);

    const SheetWord& WordAt(const SheetLine& line, size_t place) const { return tavro::WordAt(sheet, line, place); }
    const LinePitches& Pitches() const { return sheet.habits->pitches; }
    // A word that is longer than its column is broken without a hyphen. It has its lines for itself and fills them:
    // there is no room for its next letter. But a whole word may happen to be as long. Other lines end behind a sign
    // within what has no blank. Which of these a line looks like beside the next one, as the sign for it; 0 for none.
    char16_t BreakBehind(size_t line) const;

    const PageSheet& sheet;
    const std::vector<SheetLine>& lines;
    const Span sides;
    const bool isCell;
    std::vector<LineStart> starts;
    const FirstIndent firstIndent;
    const HangingEntries entries;
    const TextEnds ends;
    const LineBlanks blanks;
    std::vector<ItemMark> marks;
    std::vector<bool> areInItem;
};

}  // namespace tavro
