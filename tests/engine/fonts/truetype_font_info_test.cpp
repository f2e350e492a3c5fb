/*
 * Parses built-in fonts and holds the result against the system's font engine, which reads the
 * same bytes and so gives an independent answer for glyphs and advances. Fonts that lack a needed
 * table or are cut short must be refused.
 */
#include "engine/fonts/truetype_font_info.h"

#include <gtest/gtest.h>

#include "engine/data/builtin_fonts.h"
#include "platform/base/system_fonts.h"

namespace {

using namespace tavro;

TEST(TrueTypeFontInfo, ReadsWhatSettingTextNeeds) {
    const std::string data(LoadBuiltinFont("Times New Roman", kStyleBold | kStyleItalic));
    const auto judge = base::FontFace::FromMemory(data);
    TrueTypeFontInfo info;
    ASSERT_TRUE(ParseTrueTypeFont(data, info));
    EXPECT_EQ(info.familyName, u"Liberation Serif");
    EXPECT_EQ(info.postScriptName, u"LiberationSerif-BoldItalic");
    EXPECT_EQ(info.unitsPerEm, 2048);
    EXPECT_NEAR(info.italicAngle, -16.3, 0.1);
    EXPECT_FALSE(info.isSymbolFont || info.isCff || info.hasVerticalMetrics || info.isFixedPitch);
    // An assertion ends the test at the first code that differs, instead of reporting thousands.
    for (uint32_t code = 0; code < 0xFFFF; ++code) {
        const uint16_t glyph = info.GlyphForCode(static_cast<uint16_t>(code));
        ASSERT_EQ(glyph, judge->GlyphForCharacter(code)) << code;
        ASSERT_EQ(info.AdvanceForGlyph(glyph), judge->Advance(glyph));
    }
    EXPECT_DOUBLE_EQ(MeasureTextWidth(info, "\xE9\xE9", 10), MeasureTextWidthW(info, u"\u00E9\u00E9", 10));
    // A is 1366 and b 1024 units wide, so at size 1 the text measures 2390 / 2048, about 1.167.
    EXPECT_DOUBLE_EQ(MeasureTextWidthW(info, u"Ab", 1), (1366 + 1024) / 2048.0);
    EXPECT_EQ(info.AdvanceOrEm(5), 2048);

    // Measuring must still work on an emptied info and give 0.
    info.Clear();
    EXPECT_EQ(MeasureTextWidth(info, "A", 10), 0);
}

TEST(TrueTypeFontInfo, RefusesWhatCannotSetText) {
    std::string data(LoadBuiltinFont("Arial", 0));
    TrueTypeFontInfo info;
    for (const char* needed : {"head", "hhea", "maxp", "hmtx", "cmap"}) {
        std::string without = data;
        // Both names have four letters, so no offset in the file moves.
        without.replace(without.find(needed), 4, "none");
        EXPECT_FALSE(ParseTrueTypeFont(without, info)) << needed;
        EXPECT_FALSE(info.valid);
    }
    EXPECT_FALSE(ParseTrueTypeFont(data.substr(0, 100), info));
    EXPECT_FALSE(ParseTrueTypeFont("", info));
}

}  // namespace
