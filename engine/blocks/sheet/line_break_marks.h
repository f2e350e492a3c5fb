#pragma once

// Marks that a text has where its lines ended within a word, until the whole document tells what belongs there.
namespace tavro {

constexpr char16_t kSoftHyphen = 0x00AD;
// The mark of a line that ended behind a hyphen and whose text went on with a small letter. That hyphen divides a word,
// or belongs to it as in "self-employed"; only the whole document tells.
constexpr char16_t kLineHyphen = 0xFFFE;
// Marks of a line that ended within a word longer than its column, and of one that ended behind a word that fills it.
// Without further proof each is taken for just that.
constexpr char16_t kBrokenWord = 0xFDD0, kFullLine = 0xFDD1;
// Marks of a line that ended behind a sign without a blank, and of one that ended behind hyphens that are a dash or
// begin an option, as "--help" has them: the document tells which it has.
constexpr char16_t kBrokenSigns = 0xFDD2, kBrokenOption = 0xFDD3;
constexpr bool IsLineBreakInWord(char16_t unit) {
    return unit >= kBrokenWord && unit <= kBrokenOption;
}

}  // namespace tavro
