#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "engine/document/records/font_records.h"

namespace tavro {

// The CMap programs that tell whoever searches or copies a text what its codes mean (ISO 32000-2, 9.10.3).

std::string WriteIdentityToUnicodeCMap(const std::map<uint16_t, std::u16string>& glyphs);
std::string WriteToUnicodeCMap(const CMapFontRecord& font);  // of its used codes

// U+FFFD for a code without a meaning.
std::u16string TextOfCode(const CMapFontRecord& font, uint32_t code);

}  // namespace tavro
