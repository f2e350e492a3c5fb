#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "engine/blocks/paragraphs/column_lines.h"

namespace tavro {

// Whether a word ends as a line to write on does, or one that dots fill, or is a box to tick.
bool IsFilled(std::u16string_view word);
bool HasLeader(const PageSheet& sheet, const SheetLine& line);
// Whether a line ends where another one with dots does: chapters have no dots in front of their numbers, and their
// sections do.
bool EndsAsContents(const ColumnLines& column, const SheetLine& line);
// Whether a line ends with a part that stands at the side by itself, as the numbers in a list of contents without dots,
// or the date behind a title.
bool EndsApart(const ColumnLines& column, size_t i);
// Whether an entry of a list of contents, which may take two lines, ends before this one. Nothing for other texts.
std::optional<bool> EndsEntry(const ColumnLines& column, size_t i);

// Forms have lines to write on between words and behind them. Those that are drawn in the room behind a word, from left
// to right. The lower side of a cell is none.
std::vector<Span> LinesToWriteOn(const ColumnLines& column, const SheetLine& line, size_t word);
// A line that begins no farther behind its label is one with it. In sizes of letters.
constexpr double kBesideLabel = 2;

}  // namespace tavro
