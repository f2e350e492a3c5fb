#pragma once

#include "engine/api/page_blocks.h"

namespace tavro {

constexpr char16_t kSoftHyphen = 0x00AD;
// Stands where a line ended behind a hyphen and its text went on with a small letter. That hyphen divides a word, or
// belongs to it as in "self-employed"; only the whole document tells.
constexpr char16_t kLineHyphen = 0xFFFE;
// Stand where a line ended within a word that is longer than its column, or behind one that fills it. Without further
// proof the one is taken for the first, the other for the second.
constexpr char16_t kBrokenWord = 0xFDD0, kFullLine = 0xFDD1;

// Takes out the hyphens that have been proved to divide a word. All others stay. Broken words become whole.
void SettleDividedWords(DocumentBlocks& document);

}  // namespace tavro
