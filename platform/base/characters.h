#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// What the Unicode character database says of characters.
namespace base {

// How a character takes part in a line that has both directions.
enum class BidiClass : uint8_t { LeftToRight, RightToLeft, Digit, NumberSeparator, NumberSign, Mark, Neutral };
BidiClass BidiClassOf(char32_t character);

// The plain characters that one is made of or stands for, "e" and an acute for "é", "fi" for the ligature; empty for
// one that is plain itself, and for the syllables of Korean.
std::u16string Decomposition(char32_t character);

// A text with one character for a letter and the marks behind it, where there is one: as fonts have them.
std::u16string Composed(std::u16string_view text);

// A digit of any script.
bool IsDecimalDigit(char16_t unit);

// Whether a unit is part of the character before it, as its vowel sign, its accent or the rest of its surrogate pair.
bool BelongsToLast(char16_t unit);

}  // namespace base
