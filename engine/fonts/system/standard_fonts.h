#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>

namespace tavro {

// The 14 fonts that every reader has, by the widths they share.
enum class StandardFace : int32_t {
    Other = 0,
    Courier = 1,
    Helvetica = 2,
    HelveticaBold = 3,
    TimesRoman = 4,
    TimesBold = 5,
    TimesItalic = 6,
    TimesBoldItalic = 7,
    Symbol = 8,
    ZapfDingbats = 9,
};

// Whether one of the words, which are in lower case, occurs in the name.
bool ContainsIgnoreCase(std::string_view name, std::initializer_list<std::string_view> words);

// Whether a font's name says that it is slanted, as "Arial,Italic" does and "Digital" does not.
bool SaysItalic(std::string_view name);

// Whether a font that is named so in a file, such as "ArialMT" or "TimesNewRomanPS-BoldMT", belongs to Helvetica, Times
// or Courier, and is not a narrow or black relative.
bool IsStandardFamily(std::string_view name);
// Whether the name is exactly one of the 14.
bool IsBase14Name(std::string_view name);
// The standard name of a family and its usual aliases in a style (bold 1, italic 2); other names get the style behind
// them.
std::string MapToBase14Name(std::string_view name, int style);
// The face whose widths are nearest to a font of any name.
StandardFace ClassifyStandardFont(std::string_view name);

// Widths in thousandths of the font size. Codes are those of the Windows Latin encoding; Symbol and ZapfDingbats have
// their own.
uint16_t StandardFontWidth(StandardFace face, uint8_t code);
uint32_t StandardFontTextWidth(StandardFace face, std::string_view text);
int32_t StandardFontTextWidthW(StandardFace face, std::u16string_view text);

}  // namespace tavro
