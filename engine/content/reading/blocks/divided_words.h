#pragma once

#include "engine/api/page_blocks.h"

namespace tavro {

constexpr char16_t kSoftHyphen = 0x00AD;
// Stands where a line ended behind a hyphen and its text went on with a small letter. That hyphen divides a word, or
// belongs to it as in "self-employed"; only the whole document tells.
constexpr char16_t kLineHyphen = 0xFFFE;
// Takes out the hyphens that have been proved to divide a word. All others stay.
void SettleHyphens(DocumentBlocks& document);

}  // namespace tavro
