/*
 * Shapes short Arabic strings with a fixture font and writes each result as "glyph=text" pairs, so
 * a table of cases can pin the joining forms, ligatures and order of marks. The font is parsed
 * first, because the shaper takes its rules from the parsed font. A second test damages the GSUB
 * table byte by byte and asks just that shaping ends with a bounded number of glyphs.
 */
#include "engine/fonts/sfnt/arabic_shaping.h"

#include <gtest/gtest.h>

#include "platform/base/files.h"
#include "platform/base/text.h"

namespace {

using namespace tavro;

constexpr char kFixture[] = TEST_DATA "/arabic.ttf";
// The position in this list is the glyph number in the fixture, so the order must follow the font.
// A number past the end makes at() throw.
const std::vector<std::string> kGlyphNames = {".notdef",  "beh",   "beh.init",  "beh.medi", "beh.fina", "beh.isol",
                                              "beh.tall", "alef",  "alef.fina", "lam",      "lam.init", "lam_alef",
                                              "dot",      "fatha", "shadda",    "tatweel"};

// "glyph=text" for each glyph
std::string Shaped(const TrueTypeFontInfo& font, std::u16string_view text) {
    std::string result;
    for (const RunGlyph& glyph : ApplyArabicShaping(font, text)) {
        result += kGlyphNames.at(glyph.glyph) + "=" + base::EncodeUtf8(glyph.text) + " ";
    }
    return result;
}

TEST(ArabicShaping, JoinsLettersByTheFontsRules) {
    TrueTypeFontInfo font;
    ASSERT_TRUE(ParseTrueTypeFont(base::ReadWholeFile(kFixture).value(), font));
    // A glyph added by a rule has empty text, as in "dot=", so the texts joined together still
    // hold each letter once. A ligature carries the text of both its letters, and a mark that
    // stood between them follows it.
    const struct {
        std::u16string text;
        std::string glyphs;
    } kCases[] = {
        {u"ب", "beh.isol=ب "},
        {u"بب", "beh.init=ب beh.fina=ب dot= "},
        {u"ببب", "beh.init=ب beh.tall=ب beh.fina=ب dot= "},  // by what comes behind it
        {u"بببب", "beh.tall=ب beh.medi=ب beh.tall=ب beh.fina=ب dot= "},
        {u"باب", "beh.init=ب alef.fina=ا beh.isol=ب "},               // alef joins nothing behind it
        {u"ب\u064Eب", "beh.init=ب fatha=\u064E beh.fina=ب dot= "},    // marks don't part letters
        {u"ب\u0640ب", "beh.init=ب tatweel=\u0640 beh.fina=ب dot= "},  // tatweel joins both sides
        {u"ب\u200Cب", "beh.isol=ب .notdef=\u200C beh.isol=ب "},       // written to keep them apart
        {u"لا", "lam_alef=لا "},
        {u"ل\u064Eا", "lam_alef=لا fatha=\u064E "},
        {u"ب\u064E\u0651", "beh.isol=ب shadda=\u0651 fatha=\u064E "},
        {u"abc", ""},
        {u"", ""},
    };
    for (const auto& test : kCases) EXPECT_EQ(Shaped(font, test.text), test.glyphs) << base::EncodeUtf8(test.text);
    EXPECT_TRUE(IsArabicCodePoint(0x0628) && IsArabicCodePoint(0xFEFC));
    EXPECT_FALSE(IsArabicCodePoint('a') || IsArabicCodePoint(0x05D0));
}

TEST(ArabicShaping, EndsCleanlyOnDamagedRules) {
    const std::string data = base::ReadWholeFile(kFixture).value();
    TrueTypeFontInfo font;
    ASSERT_TRUE(ParseTrueTypeFont(data, font));
    const std::string_view rules = SfntTables(font.fontData).Table("GSUB");
    // The view points into font.fontData, so the difference is the table's offset there. Bytes are
    // swapped in place, which keeps the view valid.
    const size_t start = static_cast<size_t>(rules.data() - font.fontData.data());
    for (size_t i = start; i < start + rules.size(); ++i) {
        for (char value : {'\0', '\1', '\x7F', '\xFF'}) {
            const char old = std::exchange(font.fontData[i], value);
            // Eight characters go in; the generous limit catches rules that keep growing the run.
            EXPECT_LE(ApplyArabicShaping(font, u"ببباب لا").size(), 20000u);
            font.fontData[i] = old;
        }
    }
}

}  // namespace
