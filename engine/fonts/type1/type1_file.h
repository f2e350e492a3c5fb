#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>

#include "engine/fonts/type1/type1_font.h"

namespace tavro {

// A Type 1 font as it goes into a document. Lengths are in thousandths of the em.
struct Type1FontInfo {
    Type1Segments segments;
    std::string fontName;
    std::array<std::string, 256> encoding;  // glyph names by character code
    std::array<int32_t, 256> widths;        // by character code; -1 for none
    int32_t firstChar = 0, lastChar = 0;    // that have a width
    int32_t ascent = 750, descent = -200, capHeight = 700, italicAngle = 0;
    std::array<int32_t, 4> fontBBox{-100, -250, 1000, 900};  // left, bottom, right, top
};

// A .pfb or .pfa file. Its metrics come from the .afm file beside it, or else from the program.
std::optional<Type1FontInfo> LoadType1FontFile(const std::string& path);

}  // namespace tavro
