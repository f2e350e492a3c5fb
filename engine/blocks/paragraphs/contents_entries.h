#pragma once

#include <optional>
#include <string_view>

#include "engine/blocks/paragraphs/column_lines.h"

namespace tavro {

// Whether a word ends as a line to write on does, or one that dots fill.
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

// Forms have lines to write on between words and behind them. Where one ends that is drawn below the room between these
// places; 0 without one. The lower side of a cell is none.
double LineToWriteOn(const ColumnLines& column, const SheetLine& line, double from, double to);

}  // namespace tavro
