#pragma once

#include <string>
#include <string_view>

namespace base {

// UTF-16 to UTF-8. A surrogate without its partner is encoded by itself, so that no text is lost; but see DecodePath.
std::string EncodeUtf8(std::u16string_view text);
// UTF-8 to UTF-16. A byte that begins no sequence, or one cut short, becomes U+FFFD and decoding goes on behind it.
std::u16string DecodeUtf8(std::string_view bytes);
// Decodes the names of files, which may be any bytes: those that are not UTF-8 become U+DC80 to U+DCFF, and EncodeUtf8
// gives them back.
std::u16string DecodePath(std::string_view path);

// Conversions for callers that have a pointer; null is empty text.
std::string Utf16ToUtf8(const char16_t* units, size_t count);
std::u16string Utf8CStringToWide(const char* text);

// A PDF text string as the annotation clipboard holds it: UTF-16 behind its mark, otherwise a character for each byte.
// The text ends at its first zero.
std::u16string DecodePdfTextBytes(std::string_view bytes);

// The first code point at `position` (a lone surrogate stands for itself); moves the position behind it.
char32_t NextCodePoint(std::u16string_view text, size_t& position);
void AppendCodePoint(std::u16string& text, char32_t codePoint);

// Upper and lower case of any script become the same, whatever the locale.
char16_t FoldCase(char16_t unit);
std::u16string Folded(std::u16string_view text);  // FoldCase of every unit
// A letter or digit of any script.
bool IsLetterOrDigit(char16_t unit);
inline bool IsDigit(char16_t unit) {
    return unit >= u'0' && unit <= u'9';
}
inline bool IsLetter(char16_t unit) {
    return IsLetterOrDigit(unit) && !IsDigit(unit);
}
inline bool IsLowerCase(char16_t unit) {
    return IsLetter(unit) && FoldCase(unit) == unit;
}

}  // namespace base
