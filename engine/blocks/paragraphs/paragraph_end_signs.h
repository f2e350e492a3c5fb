#pragma once

#include "engine/blocks/paragraphs/column_lines.h"
#include "engine/blocks/paragraphs/paragraph_ends.h"

namespace tavro {

// The signs that EndsParagraph weighs, within a column: what the end of a line shows, and where a line stands in the
// paragraph that began with the line `first`.
LineEnd EndOfLine(const ColumnLines& column, size_t i);
LinePlace PlaceOfLine(const ColumnLines& column, size_t first, size_t i);

}  // namespace tavro
