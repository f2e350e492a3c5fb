#pragma once

#include <cstdint>
#include <string_view>

namespace tavro {

// Some files name the glyphs of a common font by number, and bring neither the font nor a word on what they mean. The
// order of the family's glyphs is then all that is known.
enum class GlyphOrder : uint8_t { Macintosh, WindowsCore, Calibri, Symbol };

GlyphOrder GlyphOrderOf(std::string_view fontName);
std::u16string_view TextOfUsualGlyph(GlyphOrder order, uint32_t glyph);  // empty when it is unknown

}  // namespace tavro
