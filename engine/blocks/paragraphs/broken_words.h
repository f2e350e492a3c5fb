#pragma once

#include "engine/blocks/paragraphs/paragraphs.h"
#include "engine/blocks/sheet/page_sheet.h"
#include "engine/blocks/sheet/sheet_lines.h"

namespace tavro {

// A word that is longer than its column is broken without a hyphen. It has its lines for itself and fills them: there
// is no room for its next letter. But a whole word may happen to be as long. Other lines end behind a sign within what
// has no blank. Which of these a line and the next one look like, as the sign for it; 0 for none.
char16_t BreakBetween(const PageSheet& sheet, const SheetLine& line, const SheetLine& next, const Span& column,
                      bool isCell);

}  // namespace tavro
