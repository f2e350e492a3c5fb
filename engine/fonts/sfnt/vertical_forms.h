#pragma once

#include <cstdint>
#include <string_view>

#include "platform/base/system_fonts.h"

namespace tavro {

// Chinese, Japanese and Korean fonts have glyphs of their own for text that runs downwards. A substitute is asked by
// character and gives the horizontal one, from which these are made.
enum class VerticalForm : uint8_t { Same, Turned, OtherCorner, Nudged };

// `ordering` names the character collection of the CID; `isVertical` is the font's writing mode.
VerticalForm VerticalFormOf(std::string_view ordering, uint32_t cid, char32_t character, bool isVertical);
void ApplyVerticalForm(VerticalForm form, base::GlyphOutline& outline);

}  // namespace tavro
