#pragma once

#include <algorithm>
#include <span>

#include "engine/blocks/sheet/sheet_lines.h"

namespace tavro {

// Whether a line of a cell may be more of the text in the line above it: its first word had no room there, and it is no
// number below another one. The words are those of each line, in the order of reading; `widest` is the longest line
// that the column has.
bool GoesOnBelow(const PageSheet& sheet, const WordIndices& above, const WordIndices& line, double widest);

// How many of these lines go on in the next one, if the longest of them is as long as there is room: of those for which
// `mayGoOn` holds with the next one.
size_t CountGoingOn(const PageSheet& sheet, std::span<const SheetLine> lines, const auto& mayGoOn) {
    double widest = 0;
    for (const SheetLine& line : lines) widest = std::max(widest, line.Width());
    size_t count = 0;
    for (size_t i = 1; i < lines.size(); ++i)
        count += mayGoOn(lines[i - 1], lines[i]) && GoesOnBelow(sheet, lines[i - 1].words, lines[i].words, widest);
    return count;
}

// Whether cells are labels, such as addresses: all have as many lines, and none of these is a number.
bool AreLinesOfLabels(const PageSheet& sheet, const std::vector<std::vector<WordIndices>>& cells);

// The wide gaps of a line, by the places of the words behind them, but for those behind a number, a sign or a date in
// front of its text.
std::vector<size_t> GapsBetweenTexts(const PageSheet& sheet, const SheetLine& line);
// Those of them that are much wider than the blanks of the line.
std::vector<Span> GapsIn(const PageSheet& sheet, const SheetLine& line);

// Whether the words of a line are a number and nothing else.
bool IsNumber(const PageSheet& sheet, const WordIndices& words);

bool EndsWithNumber(const PageSheet& sheet, const WordIndices& words);
// Whether all lines end with numbers, one below the other, as those of a list do. None goes on in the next one.
bool AreListed(const PageSheet& sheet, std::span<const SheetLine> lines);
// Whether a line is listed with others of these, close above and close below it or alike.
bool IsWithinList(const PageSheet& sheet, const SheetLine& line, std::span<const SheetLine> lines);

}  // namespace tavro
