#pragma once

#include "engine/blocks/paragraphs/column_lines.h"

namespace tavro {

// The text of a paragraph from its lines, without the mark of an item, and the tab stops that it needs.
void WriteText(const ColumnLines& column, size_t first, size_t end, ParagraphBlock& block);

}  // namespace tavro
