/*
 * Writes text for annotation appearances into content streams and reads it back as a viewer would,
 * through the fonts in the resources. The font tests build an AppearanceText for a string, let it
 * show that string, then decode the codes and compare text, fonts, widths and outlines. The line
 * tests need no document: they break strings by a made-up measure. The last test turns default
 * appearance strings into their written form.
 */
#include "engine/annots/appearance_text.h"

#include <gtest/gtest.h>

#include "engine/content/operators/content_ops.h"
#include "engine/content/operators/text_state.h"
#include "engine/document/pages/pages.h"
#include "engine/document/records/font_records.h"
#include "engine/document/records/form_records.h"
#include "engine/fonts/page_font.h"
#include "saved_fonts.h"

namespace tavro {
namespace {

class AppearanceTexts : public testing::Test {
  protected:
    void SetUp() override { CreateNewPDF(doc, {}); }

    // Text is gathered in the order of drawing, which for right-to-left scripts is the reverse of
    // the order of writing. The width is for font size 1.
    struct Seen {
        std::u16string text;
        std::string fonts;
        double width = 0;
        bool hasAllGlyphs = true;
    };
    // What a reader makes of the content, with the fonts as they are now.
    Seen Read(const ContentStreamWriter& content, const IPtr<IPdfDict>& resources) const {
        const ObjectSource table(&doc.objects);
        const auto parsed = ParseContentOps(content.text);
        // Holds the font set last, as in a real reader; the content must set one before it shows
        // text.
        std::shared_ptr<const PageFont> font;
        Seen seen;
        for (const PsrOp& op : parsed->ops) {
            if (op.op == PsrOperator::Font) {
                const std::string name(OperandText(op, 0));
                font = PageFont::Load(table, table.ResolveKeyDict(AsDict(resources->Get("Font")), name.c_str()));
                // Base names are joined in the order in which the content sets them, so a test can
                // check the one used first.
                seen.fonts += font->BaseName() + " ";
            }
            if (op.op != PsrOperator::ShowTextArray) continue;
            std::vector<TextCode> codes;
            // Decodes the first item of the array as the whole run.
            font->Decode(op.operands[0].Items()[0].Text(), codes);
            for (const TextCode& code : codes) {
                base::GlyphOutline outline;
                seen.text += code.text;
                seen.width += code.width;
                // A blank has no outline and is let off; any other code needs a glyph that draws
                // something.
                seen.hasAllGlyphs &= code.text == u" " || (font->Outline(code, outline) && !outline.verbs.empty());
            }
        }
        return seen;
    }
    TTavroPdfDoc doc;
};

TEST_F(AppearanceTexts, ShowEveryScriptInAFontThatHasIt) {
    doc.forms->defaults.fonts = NewPdfDict();
    // A font under a name of the form's own, to show that such names are looked up too.
    doc.forms->defaults.fonts->Set("Own", StandardFontDictionary("Courier-Bold"));
    // Helvetica has the euro and the quotes and stays. Courier-Bold lacks the Polish letters, so a
    // bold fixed-width font takes over. The unknown F7 falls back to Helvetica, a tab is shown as
    // a blank, and the Arabic word comes out reversed. An empty firstFont accepts any font.
    const struct {
        const char* font;
        std::u16string_view text, seen;
        std::string_view firstFont;
    } cases[] = {
        {"Helv", u"5 \u20AC \u201Cnet\u201D", u"5 \u20AC \u201Cnet\u201D", "Helvetica "},
        {"Own", u"a\tb", u"a b", "Courier-Bold "},
        {"Own", u"\u0141\u00F3d\u017A", u"\u0141\u00F3d\u017A", "LiberationMono-Bold "},
        {"TiRo", u"\u03A9 \u0416 \u4E2D", u"\u03A9 \u0416 \u4E2D", "LiberationSerif "},
        {"F7", u"plain", u"plain", "Helvetica "},
        {"Helv", u"\u0645\u0631\u062D\u0628\u0627", u"\u0627\u0628\u062D\u0631\u0645", ""},
    };
    for (const auto& c : cases) {
        AppearanceText text(doc, c.font, c.text);
        ContentStreamWriter content;
        text.Show(content, c.text, 10, 0, 0);
        // Checked before and after saving, since the glyphs must be found in both states of the
        // fonts.
        EXPECT_TRUE(Read(content, text.Resources()).hasAllGlyphs);
        const SavedFonts saved(doc);
        const Seen seen = Read(content, text.Resources());
        EXPECT_EQ(seen.text, c.seen);
        EXPECT_TRUE(seen.fonts.starts_with(c.firstFont)) << seen.fonts;
        EXPECT_TRUE(seen.hasAllGlyphs);
        // The width promised for layout has to match what the codes add up to, or lines would be
        // broken in the wrong places.
        EXPECT_NEAR(seen.width * 10, text.Width(c.text, 10), 0.05);
    }
}

TEST_F(AppearanceTexts, ComposeLettersByTheRulesOfTheFont) {
    const std::u16string_view letters = u"\u0915\u094D\u0937\u0924\u094D\u0930\u093F";
    AppearanceText text(doc, "Helv", letters);
    ContentStreamWriter content;
    text.Show(content, letters, 10, 0, 0);
    // Two conjuncts, and the vowel sign that stands between them though it is written last.
    size_t codes = 0;
    const auto parsed = ParseContentOps(content.text);
    for (const PsrOp& op : parsed->ops) {
        // Each code takes two bytes, so half the length of a string is its number of glyphs.
        for (const PsrOperand& item : ShownItems(op)) codes += item.Text().size() / 2;
    }
    EXPECT_EQ(codes, 3u);
    // Three glyphs cannot be turned back into seven characters, so the original text goes along in
    // the order of writing, after the UTF-16 mark FEFF.
    EXPECT_NE(content.text.find("/ActualText <FEFF0915094D09370924094D0930093F>"), content.text.npos);
}

TEST_F(AppearanceTexts, NeedNoDocumentToBeLookedAt) {
    // All Latin, Greek and Cyrillic letters, and Hebrew
    std::u16string many, backwards = u"\u05D1\u05D0";
    // The three loops give 128, 25 and 130 letters, 283 together: more than one-byte codes could
    // tell apart.
    for (char16_t c = 0x100; c < 0x180; ++c) many += c;
    for (char16_t c = 0x3B1; c < 0x3CA; ++c) many += c;
    for (char16_t c = 0x400; c < 0x482; ++c) many += c;
    for (const std::u16string& value : {std::u16string(u"a \u0416\u05D0\u05D1"), many}) {
        // Built from a source of objects instead of the document, which is why the document's own
        // fonts must still be empty at the end.
        AppearanceText text(TextFonts(ObjectSource(&doc.objects)), "Helv", value);
        ContentStreamWriter content;
        text.Show(content, value, 10, 0, 0);
        const Seen seen = Read(content, text.Resources());
        EXPECT_EQ(seen.text, value == many ? many : u"a \u0416" + backwards);
        EXPECT_TRUE(seen.hasAllGlyphs);
    }
    EXPECT_TRUE(doc.fonts->fonts.empty());
}

TEST(LineBreaking, FindsThePlacesOfEveryScript) {
    // The limit is 5 units. "ab cd" just fits, and the blank at the break is dropped. The emoji
    // counts as two units, so it moves down whole instead of being split. The ideographic full
    // stop may not begin a line and takes the character before it along. A word that is too long
    // is cut every 5 units.
    const struct {
        std::u16string_view text, lines;
    } cases[] = {
        {u"ab cd ef", u"ab cd|ef|"},
        {u"a\r\nb\rc\n\nd", u"a|b|c||d|"},
        {u"abcdefgh i", u"abcde|fgh i|"},
        {u"abcd\U0001F600", u"abcd|\U0001F600|"},
        {u"a \u4E00\u4E8C\u4E09\u3002", u"a \u4E00\u4E8C|\u4E09\u3002|"},
        {u"non-discrimination", u"non-|discr|imina|tion|"},
        {u"ab/cd/ef 12:30", u"ab/|cd/ef|12:30|"},
        {u"a b\u00A0c d", u"a b\u00A0c|d|"},
        {u"ab\tcdef", u"ab\t|cdef|"},
        {u"\u3042\u3042\u3042\u3061\u3087\u3063\u3068", u"\u3042\u3042\u3042|\u3061\u3087\u3063\u3068|"},
        // Thai has no blanks between its words.
        {u"\u0E02\u0E2D\u0E07\u0E17\u0E38\u0E01", u"\u0E02\u0E2D\u0E07|\u0E17\u0E38\u0E01|"},
    };
    for (const auto& c : cases) {
        std::u16string lines;
        const auto measure = [](std::u16string_view text) { return static_cast<double>(text.size()); };
        // The bar closes every line, so empty lines show as well.
        for (const TextLine& line : BreakIntoLines(c.text, 5, measure)) lines += line.text + u"|";
        EXPECT_EQ(lines, c.lines);
    }
}

TEST(LineBreaking, AllLinesRunAsTheirParagraphDoes) {
    // The bracket of the second line belongs to the word on the first one.
    const auto measure = [](std::u16string_view text) { return static_cast<double>(text.size()); };
    // The Hebrew part fills the first line with exactly 6 units.
    const std::vector<TextLine> lines = BreakIntoLines(u"\u05D0\u05D1 (\u05D2\u05D3 ab) 1", 6, measure);
    ASSERT_EQ(lines.size(), 2u);
    EXPECT_EQ(lines[1].text, u"ab) 1");
    EXPECT_TRUE(lines[1].rightToLeft);
    // On its own "ab) 1" would run left to right. In its right-to-left paragraph the letters and
    // the digit get level 2, the bracket and the blank level 1.
    EXPECT_EQ(lines[1].levels, (std::vector<uint8_t>{2, 2, 1, 1, 2}));
}

TEST(DefaultAppearances, AreReadAndWritten) {
    // The font is written before the colour, whatever the order was, and the name keeps its #20.
    EXPECT_EQ(ParseDefaultAppearance("1 0 0 rg/My#20Font 9.5 Tf").Text(), "/My#20Font 9.5 Tf 1 0 0 rg");
    // Empty input gives Helv in size 0 and black.
    EXPECT_EQ(ParseDefaultAppearance("").Text(), "/Helv 0 Tf 0 g");
    EXPECT_EQ(ParseDefaultAppearance("0 0 0 1 k").StrokeColor(), "0 0 0 1 K\n");
}

}  // namespace
}  // namespace tavro
