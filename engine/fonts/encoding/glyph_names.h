#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace tavro {

// The character that a glyph's name stands for: a name of the Adobe Glyph List, "uniXXXX" or "uXXXX", also with a
// suffix behind a ".". 0 when it has none.
uint32_t GlyphNameToUnicode(std::string_view name);
// The characters that a glyph's name stands for, also several ("f_f_i", "uni00410301"). Empty when unknown.
std::u16string GlyphNameToText(std::string_view name);

}  // namespace tavro
