#pragma once

#include "engine/blocks/sheet/sheet_lines.h"

namespace tavro {

// Whether a line ends with a word such as "the", with a dash, or in brackets that it has opened: what it says has to go
// on.
bool IsSentenceOpen(const PageSheet& sheet, const SheetLine& line);

}  // namespace tavro
