#pragma once

#include <vector>

#include "engine/api/page_blocks.h"
#include "engine/blocks/sheet/sheet_lines.h"

namespace tavro {

// Words such as "the" and "of" end no sentence. Which ones they are in its language, a document tells itself.
void FindWordsWithinSentences(std::vector<PageSheet>& sheets);

// Whether a line ends with such a word, with a dash, or in brackets that it has opened: what it says has to go on.
bool IsSentenceOpen(const PageSheet& sheet, const SheetLine& line);

}  // namespace tavro
