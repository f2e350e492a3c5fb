#pragma once

#include <vector>

#include "engine/api/page_blocks.h"

namespace tavro {

// A hyphen at the end of a line may divide a word, or belong to it: "self-" and "employed". Those that belong become
// kWordHyphen, so that they stay when the lines are joined.
constexpr char16_t kWordHyphen = 0x2010;
void FindWordHyphens(std::vector<PageSheet>& sheets);
// Where a text ended behind one after all, it is a plain hyphen again.
void RestoreHyphens(DocumentBlocks& document);

}  // namespace tavro
