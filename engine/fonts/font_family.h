#pragma once

#include <string>
#include <string_view>

#include "engine/fonts/page_font.h"

namespace tavro {

struct FontFamilyLook {
    std::u16string family;
    bool isBold = false, isItalic = false;
    std::string standsFor;  // a font that this computer lacks
};
// What a word processor calls the font: "Times New Roman" and bold for "TimesNewRomanPS-BoldMT". Fonts that this
// computer lacks go by a common one that looks like their letters.
FontFamilyLook FamilyOfFont(const PageFont& font);
bool IsFixedWidth(std::u16string_view family);

// What a code of the private area stands for in fonts of signs: word processors write their bullets as U+F0B7.
char16_t MeaningOfSign(SignFont font, char16_t unit);
char16_t MeaningOfSign(const FontDescription& font, char16_t unit);

}  // namespace tavro
