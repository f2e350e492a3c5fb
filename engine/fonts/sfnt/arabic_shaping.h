#pragma once

#include <string_view>

#include "engine/fonts/sfnt/glyph_substitution.h"
#include "engine/fonts/sfnt/truetype_font_info.h"

namespace tavro {

bool IsArabicCodePoint(char16_t unit);

// A glyph for each character, as the font has it without any rules.
GlyphRun UnshapedRun(const TrueTypeFontInfo& font, std::u16string_view text);

// The glyphs that show the letters of a text in their joined forms, in the order of the text, each with the text that
// it stands for. Empty when the font has no rules for this text.
GlyphRun ApplyArabicShaping(const TrueTypeFontInfo& font, std::u16string_view text);

}  // namespace tavro
