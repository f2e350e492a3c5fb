#pragma once

#include "engine/blocks/paragraphs/column_lines.h"

// The lines of a column become paragraphs: where one ends, and then what it is made of, from `first` up to `end`.
namespace tavro {

// The signs that EndsParagraph weighs, within a column: what the end of a line shows, and where a line stands in the
// paragraph that began with the line `first`.
LineEnd EndOfLine(const ColumnLines& column, size_t i);
LinePlace PlaceOfLine(const ColumnLines& column, size_t first, size_t i);

// How far the lines of a paragraph are apart, and the room that it takes.
void SetPitch(const ColumnLines& column, size_t first, size_t end, PlacedParagraph& made);
// Where a paragraph stands between the sides of its column.
void SetLayout(const ColumnLines& column, size_t first, size_t end, PlacedParagraph& made);
// The text of a paragraph from its lines, without the mark of an item, and the tab stops that it needs.
void WriteText(const ColumnLines& column, size_t first, size_t end, ParagraphBlock& block);

}  // namespace tavro
