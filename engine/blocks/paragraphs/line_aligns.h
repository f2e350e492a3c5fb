#pragma once

#include "engine/blocks/paragraphs/column_lines.h"

namespace tavro {

// Labels beside a text may all end at one place, wherever they begin. Those of contents are led there by dots.
bool EndAllAt(const ColumnLines& column, double right);
bool IsCentered(const ColumnLines& column, size_t i);
// The longest line of a title page may fill its column.
bool IsAsWideAsAmongCentered(const ColumnLines& column, size_t i);
// Lines with one middle and different ends. One of them may be as wide as the column.
bool AreCentered(const ColumnLines& column, size_t i, size_t k);
bool IsInMiddle(const ColumnLines& column, const SheetLine& line);
// A date or a number may stand at the end above a letter. No paragraph has such an indent.
bool IsAtEnd(const ColumnLines& column, const SheetLine& line);
// Two lines that end at one place are set to the right, unless the first is only indented: the last line of a justified
// text would hardly ever end just there.
bool AreTwoAtEnd(const ColumnLines& column, size_t first, size_t end);
// A quotation is as far from both sides, and its next line goes no further.
bool IsInQuotation(const ColumnLines& column, size_t i);

}  // namespace tavro
