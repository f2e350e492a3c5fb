#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace base {

// In scripts such as Devanagari, Thai or Khmer letters change their order, their shapes and their places by rules that
// stand in the font. How much of the beginning of a text is of one such script; 0 for other text.
size_t ComposedPart(std::u16string_view text);

struct ComposedGlyph {
    uint16_t glyph = 0;
    size_t start = 0;                  // of its text; several glyphs may show one text together
    double advance = 0, x = 0, y = 0;  // in font units; it is drawn so far from its place
};
// The glyphs from left to right. `font` is a TrueType or OpenType file.
std::vector<ComposedGlyph> ComposeText(std::string_view font, std::u16string_view text);

}  // namespace base
