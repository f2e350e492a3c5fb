#pragma once

// What a text has where its lines ended within a word, until the whole document tells what belongs there.
namespace tavro {

constexpr char16_t kSoftHyphen = 0x00AD;
// Stands where a line ended behind a hyphen and its text went on with a small letter. That hyphen divides a word, or
// belongs to it as in "self-employed"; only the whole document tells.
constexpr char16_t kLineHyphen = 0xFFFE;
// Stand where a line ended within a word that is longer than its column, or behind one that fills it. Without further
// proof the one is taken for the first, the other for the second.
constexpr char16_t kBrokenWord = 0xFDD0, kFullLine = 0xFDD1;
// Stand where a line ended behind a sign that has no blank behind it, and behind hyphens that are a dash or begin an
// option, as "--help" has them: the document tells which it has.
constexpr char16_t kBrokenSigns = 0xFDD2, kBrokenOption = 0xFDD3;
constexpr bool IsLineBreakInWord(char16_t unit) {
    return unit >= kBrokenWord && unit <= kBrokenOption;
}

}  // namespace tavro
