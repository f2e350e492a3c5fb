/*
 * Checks which character a code means in a sign font, given its base name and sign set. The same
 * code can differ by font: 0xF0E0 is an arrow in OpenSymbol and a lozenge in SymbolMT.
 */
#include <gtest/gtest.h>

#include "engine/fonts/font_family.h"

namespace tavro {
namespace {

TEST(SignsOfFonts, ArrowsThatPeopleTypeAreNoLogic) {
    const struct {
        const char* font;
        SignFont signs;
        char16_t code, sign;
    } cases[] = {
        {"OpenSymbol", SignFont::None, 0xF0E0, 0x2192},     {"OpenSymbol", SignFont::None, 0xF04A, 0x263A},
        {"OpenSymbol", SignFont::None, 0xF0B6, 0x2202},     {"OpenSymbol", SignFont::None, 0xF0A8, 0x25FB},
        {"Carlito", SignFont::None, 0xF0D8, 0x27A2},        {"SymbolMT", SignFont::Symbol, 0xF0D8, 0x00AC},
        {"SymbolMT", SignFont::Symbol, 0xF0E0, 0x25CA},     {"Wingdings", SignFont::Wingdings, 0xF0E0, 0x2192},
        {"ZapfDingbats", SignFont::Dingbats, u'o', 0x274F},
    };
    // Rows with SignFont::None leave the base name as the one thing that tells the fonts apart.
    for (const auto& [name, signs, code, sign] : cases) {
        FontDescription font;
        font.baseName = name;
        font.signs = signs;
        EXPECT_EQ(MeaningOfSign(font, code), sign) << name << ' ' << static_cast<int>(code);
    }
}

}  // namespace
}  // namespace tavro
