#pragma once

#include <array>
#include <cstdint>
#include <string_view>

namespace tavro {

// Glyph names by character code; an empty name where the encoding has no glyph.
using EncodingNames = std::array<std::string_view, 256>;

enum class NamedEncoding : uint8_t { Standard, MacRoman, WinAnsi, MacExpert, Symbol, ZapfDingbats, CffExpert };

const EncodingNames& NamesOfEncoding(NamedEncoding encoding);
// The code of a glyph name, -1 when the encoding lacks it.
int32_t CodeInEncoding(NamedEncoding encoding, std::string_view name);

// The character of a ZapfDingbats glyph, whose names ("a20") say nothing; 0 for any other name.
uint32_t DingbatToUnicode(std::string_view name);
// The nearest character for the usual signs of the Wingdings font: bullets, arrows, check marks; 0 for the rest.
uint32_t WingdingToUnicode(uint8_t code);

// The strings that CFF fonts refer to by number, 0 to 390, and the glyph names of post tables, 0 to 257. Empty past the
// end.
std::string_view CffStandardString(uint32_t sid);
std::string_view MacGlyphName(uint32_t index);

}  // namespace tavro
