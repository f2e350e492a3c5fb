#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/base/characters.h"

// What reading and searching have to know about characters.
namespace tavro {

using base::BidiClass;
using base::BidiClassOf;
using base::Composed;
using base::Decomposition;

inline bool IsBlank(char16_t unit) {
    if (unit < 0x2000) return unit <= u' ' || unit == 0x00A0;
    return unit <= 0x200A || unit == 0x2028 || unit == 0x2029 || unit == 0x202F || unit == 0x205F || unit == 0x3000;
}

// Whether a character is of a script that is written from right to left, its digits and marks included.
inline bool IsRightToLeft(char16_t unit) {
    return unit >= 0x0590 &&
           (unit <= 0x08FF || (unit >= 0xFB1D && unit <= 0xFDFF) || (unit >= 0xFE70 && unit <= 0xFEFC));
}

// The sign that stretches Arabic words, and what it can stand beside.
constexpr char16_t kStretch = 0x0640;
inline bool IsInStretchedWord(char16_t unit) {
    const bool isDigit = (unit >= 0x0660 && unit <= 0x0669) || (unit >= 0x06F0 && unit <= 0x06F9);
    return unit >= 0x0600 && IsRightToLeft(unit) && !isDigit && (unit < 0xFB1D || unit > 0xFB4F);
}

// Whether a character may be one of a row of dots that leads the eye to a number.
inline bool IsDot(char16_t unit) {
    return unit == u'.' || unit == 0x00B7 || unit == 0x2024 || unit == 0x2026;
}

// Whether a character shows nothing, and says which way the signs beside it are read.
inline bool IsDirectionMark(char16_t unit) {
    return unit == 0x200E || unit == 0x200F;
}

// Whether a character is of an alphabet in which nobody sets words wide to stress them: the Semitic, Indian and African
// ones, and their like.
inline bool IsNeverSpacedOut(char16_t unit) {
    return (unit >= 0x0600 && unit < 0x10A0) || (unit >= 0x1200 && unit < 0x13A0) ||
           (unit >= 0x1780 && unit < 0x1C80) || (unit >= 0x2D30 && unit < 0x2DE0) || (unit >= 0xA800 && unit < 0xAB30);
}

// Whether a character is Chinese or Japanese: these are written without spaces.
inline bool IsIdeographic(char16_t unit) {
    const bool isHangul = unit >= 0x3130 && unit < 0x3190;
    return (unit >= 0x2E80 && unit < 0xA4D0 && !isHangul) || (unit >= 0xF900 && unit < 0xFB00) ||
           (unit >= 0xFF00 && unit < 0xFFA0);
}

// A letter of which mathematics has one more character for each look, and that look; none for other characters.
struct LetterOfMathematics {
    char16_t letter;
    bool isBold, isItalic;
};
std::optional<LetterOfMathematics> ReadLetterOfMathematics(char32_t code);

// Adds a character as one types it: ligatures and the forms that Arabic letters have within a word are plain letters.
void AppendPlain(std::u16string& text, char16_t unit);

// The mark that combines with a letter for an accent that is a character of its own; 0 for all others.
char16_t CombiningAccent(char16_t unit);

}  // namespace tavro
