/*
 * Pins how font names lead to the standard PDF fonts and how wide the characters of those fonts
 * are. Names are mapped, tested and classified by separate functions that differ in what they
 * accept. Widths are in thousandths of an em, for one code or summed over a string.
 */
#include "engine/fonts/system/standard_fonts.h"

#include <gtest/gtest.h>

namespace {

using namespace tavro;

TEST(StandardFonts, NamesAndClasses) {
    // Style 1 is bold and 3 is bold with italic. Garamond gets its suffix without being a standard
    // font, so the result needn't be a standard name.
    EXPECT_EQ(MapToBase14Name("Courier New", 3), "Courier-BoldOblique");
    EXPECT_EQ(MapToBase14Name("wingdings", 1), "ZapfDingbats");
    EXPECT_EQ(MapToBase14Name("Helvetica-Bold", 0), "Helvetica-Bold");
    EXPECT_EQ(MapToBase14Name("Garamond", 1), "Garamond-Bold");
    EXPECT_TRUE(IsBase14Name("Times-BoldItalic"));
    // The test is exact: neither another case nor an alias counts.
    EXPECT_FALSE(IsBase14Name("helvetica"));
    EXPECT_FALSE(IsBase14Name("Arial"));

    // Aliases, comma styles and a subset prefix are understood here. The slant is dropped for
    // Arial but kept for Times.
    const struct {
        const char* name;
        StandardFace face;
    } rows[] = {
        {"Arial,BoldItalic", StandardFace::HelveticaBold},
        {"TimesNewRomanPS-BoldItalicMT", StandardFace::TimesBoldItalic},
        {"CourierNewPSMT", StandardFace::Courier},
        {"ABCDEF+SymbolMT", StandardFace::Symbol},
        {"Verdana", StandardFace::Other},
    };
    for (const auto& row : rows) EXPECT_EQ(ClassifyStandardFont(row.name), row.face) << row.name;
}

TEST(StandardFonts, Widths) {
    const struct {
        StandardFace face;
        int code, width;
    } rows[] = {
        {StandardFace::Helvetica, 'W', 944},    {StandardFace::Helvetica, 0xE9, 556},
        {StandardFace::Helvetica, 0xFF, 500},   {StandardFace::Helvetica, 0xC6, 1000},
        {StandardFace::Helvetica, 0xD0, 722},   {StandardFace::Helvetica, 0xF1, 556},
        {StandardFace::Helvetica, 0xD8, 778},   {StandardFace::HelveticaBold, 128, 556},
        {StandardFace::TimesRoman, 0x93, 444},  {StandardFace::TimesBoldItalic, '~', 570},
        {StandardFace::Symbol, 160, 750},       {StandardFace::Symbol, 240, 554},
        {StandardFace::ZapfDingbats, 160, 788}, {StandardFace::ZapfDingbats, 254, 918},
        {StandardFace::Helvetica, 0xB1, 584},   {StandardFace::TimesItalic, 0xF7, 675},
        {StandardFace::Courier, 0, 600},        {StandardFace::Other, 'x', 500},
    };
    for (const auto& row : rows) {
        EXPECT_EQ(StandardFontWidth(row.face, static_cast<uint8_t>(row.code)), row.width) << row.code;
    }
    EXPECT_EQ(StandardFontTextWidth(StandardFace::TimesRoman, "W e"), 944u + 250 + 444);
    // The wide call counts 500 for the euro sign and 944 for W.
    EXPECT_EQ(StandardFontTextWidthW(StandardFace::Helvetica, u"\u20ACW"), 500 + 944);
}

}  // namespace
