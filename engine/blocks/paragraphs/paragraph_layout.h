#pragma once

#include "engine/blocks/paragraphs/column_lines.h"

namespace tavro {

// How far the lines of a paragraph are apart, and the room that it takes.
void SetPitch(const ColumnLines& column, size_t first, size_t end, PlacedParagraph& made);
// Where a paragraph stands between the sides of its column.
void SetLayout(const ColumnLines& column, size_t first, size_t end, PlacedParagraph& made);

}  // namespace tavro
