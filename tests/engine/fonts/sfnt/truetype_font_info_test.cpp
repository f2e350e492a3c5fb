/*
 * Parses fonts into a TrueTypeFontInfo and checks what text setting then reads from it: names,
 * metrics, glyph lookups, advances and kerning. The answers come from the system's font engine,
 * which opens the same bytes, or from small tables built by hand. The last test takes away tables
 * that parsing can't do without.
 */
#include "engine/fonts/sfnt/truetype_font_info.h"

#include <gtest/gtest.h>

#include "engine/data/builtin_fonts.h"
#include "font_samples.h"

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
    // Codes without a glyph are compared too, so both sides must agree on 0 for them.
    for (uint32_t code = 0; code < 0xFFFF; ++code) {
        const uint16_t glyph = info.GlyphForCode(static_cast<uint16_t>(code));
        ASSERT_EQ(glyph, judge->GlyphForCharacter(code)) << code;
        ASSERT_EQ(info.AdvanceForGlyph(glyph), judge->Advance(glyph));
    }
    // The narrow call must read byte 0xE9 as U+00E9.
    EXPECT_DOUBLE_EQ(MeasureTextWidth(info, "\xE9\xE9", 10), MeasureTextWidthW(info, u"\u00E9\u00E9", 10));
    EXPECT_DOUBLE_EQ(MeasureTextWidthW(info, u"Ab", 1), (1366 + 1024) / 2048.0);
    EXPECT_EQ(info.AdvanceOrEm(5), 2048);

    info.Clear();
    EXPECT_EQ(MeasureTextWidth(info, "A", 10), 0);
}

TEST(TrueTypeFontInfo, TakesAnyEncodingThatTheFontHas) {
    const std::string_view font = LoadBuiltinFont("Arial", 0);
    // In the second row 0x8E is the Mac Roman code of U+00E9. In the third and fourth, A is found
    // at 0xF000 + 0x41. The last is a format 12 table whose single group spans U+1F600, written as
    // the words 1 and 0xF600.
    const struct {
        std::string cmap;
        char32_t character;
    } rows[] = {
        {CmapOf({{0, 3, 0x416, 5}}), U'\u0416'},
        {CmapOf({{1, 0, 0x8E, 5}}), U'\u00E9'},
        {CmapOf({{3, 0, 0xF041, 5}}), U'A'},
        {CmapOf({{0, 3, 0xF041, 5}, {3, 0, 0xF041, 5}}), U'A'},
        {Words({0, 1, 3, 10, 0, 12, 12, 0, 0, 28, 0, 0, 0, 1, 1, 0xF600, 1, 0xF600, 0, 5}), U'\U0001F600'},
    };
    for (const auto& row : rows) {
        TrueTypeFontInfo info;
        ASSERT_TRUE(ParseTrueTypeFont(WithTable(font, "cmap", row.cmap), info));
        EXPECT_EQ(info.GlyphForCharacter(row.character), 5) << uint32_t{row.character};
    }
}

TEST(TrueTypeFontInfo, ReadsTheFirstHorizontalKerning) {
    // Each subtable is 10 words, 20 bytes. The third word is the coverage, where bit 0 means
    // horizontal; the last three are left glyph, right glyph and value.
    const std::string vertical = Words({0, 20, 0, 1, 0, 0, 0, 1, 2, 3}),
                      across = Words({0, 20, 1, 1, 0, 0, 0, 4, 5, -60});
    TrueTypeFontInfo info;
    ASSERT_TRUE(
        ParseTrueTypeFont(WithTable(Fixture("instructed.ttf"), "kern", Words({0, 2}) + vertical + across), info));
    ASSERT_EQ(info.kernPairs.size(), 1u);
    EXPECT_EQ(info.kernPairs[0].right, 5);
    EXPECT_EQ(info.kernPairs[0].value, -60);
}

TEST(TrueTypeFontInfo, RefusesWhatCannotSetText) {
    std::string data(LoadBuiltinFont("Arial", 0));
    TrueTypeFontInfo info;
    for (const char* needed : {"head", "hhea", "maxp", "hmtx", "cmap"}) {
        std::string without = data;
        // The first match is the tag in the table directory, which comes before the table data.
        // The table's bytes stay, but it can't be found by name.
        without.replace(without.find(needed), 4, "none");
        EXPECT_FALSE(ParseTrueTypeFont(without, info)) << needed;
        EXPECT_FALSE(info.valid);
    }
    // 100 bytes end inside the directory: 12 for the header, then five entries of 16 and half of a
    // sixth.
    EXPECT_FALSE(ParseTrueTypeFont(data.substr(0, 100), info));
    EXPECT_FALSE(ParseTrueTypeFont("", info));
}

}  // namespace
