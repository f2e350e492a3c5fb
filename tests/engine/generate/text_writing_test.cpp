/*
 * Checks how text becomes glyphs on a page: their order from left to right, the joining of Arabic
 * letters, the codes written, the fonts saved and the breaking of lines. CutIntoPieces shows the
 * glyphs without writing them, while WriteText and DrawRichText change the page and the set of
 * letters a font has to keep. Results are read back through PageFont, which decodes the codes as a
 * reader would, or from the text of the page's ContentWriter.
 */
#include "engine/generate/text_writing.h"

#include <gtest/gtest.h>

#include "engine/document/pages/pages.h"
#include "engine/document/records/font_records.h"
#include "engine/fonts/page_font.h"
#include "engine/fonts/system/substitute_font.h"
#include "engine/generate/document_fonts.h"
#include "engine/generate/drawing.h"
#include "engine/generate/font_objects.h"
#include "engine/generate/rich_text.h"
#include "engine/generate/text_pieces.h"
#include "right_to_left_lines.h"
#include "saved_fonts.h"

namespace tavro {
namespace {

// Each test gets a new document with one page and Helvetica as its current font. That font takes
// index 0 in doc.fonts->fonts, so a font file loaded by a test comes second, at index 1.
class TextWriting : public testing::Test {
  protected:
    void SetUp() override {
        CreateNewPDF(doc, {});
        AddPage(doc);
        SetFont(doc, "Helvetica", 0, 10, true);
    }
    // Joins the text of the glyphs in the order of the pieces, which is the order on the page from
    // left to right and not the order of typing.
    std::u16string Shown(std::u16string_view text) {
        std::u16string shown;
        for (const TextPiece& piece : CutIntoPieces(doc, text, doc.fonts->current)) {
            for (const TextPiece::Glyph& glyph : piece.glyphs) shown += glyph.text;
        }
        return shown;
    }
    // Loads the font anew from its object at each call, so the result shows the state of the
    // document at that moment, such as inside or outside the life of a SavedFonts.
    std::shared_ptr<const PageFont> Font(size_t index = 0) {
        const ObjectSource source(&doc.objects);
        return PageFont::Load(source, AsDict(source.GetObject(static_cast<uint32_t>(doc.fonts->fonts[index].object))));
    }
    TTavroPdfDoc doc;
};

TEST_F(TextWriting, StandsInTheOrderInWhichItIsSeen) {
    // The text is as typed, and shown is what stands from left to right. Brackets around
    // right-to-left text still open to the left, control characters turn into spaces, the
    // variation selector FE0F disappears, and FFFE is replaced by FFFD.
    const struct {
        std::u16string_view text, shown;
    } cases[] = {
        {u"a (b) c", u"a (b) c"},
        {u"a\tb\u0001", u"a b "},
        {u"\u05D0\u05D1 \u05D2", u"\u05D2 \u05D1\u05D0"},
        {u"say \u05D0\u05D1 \u05D2 now", u"say \u05D2 \u05D1\u05D0 now"},  // the line runs to the right
        {u"\u05D0 (12) \u05D1 abc.", u".abc \u05D1 (12) \u05D0"},          // and here to the left
        {u"a\U0001F600\uFE0Fb", u"a\U0001F600b"},
        {u"a\uFFFE", u"a\uFFFD"},
    };
    for (const auto& c : cases) EXPECT_EQ(Shown(c.text), c.shown);
}

TEST_F(TextWriting, RightToLeftLinesStandAsTheirReadersExpect) {
    const std::vector<MixedLine> lines = RightToLeftLines();
    ASSERT_EQ(lines.size(), 50u);
    for (const MixedLine& line : lines) EXPECT_EQ(Shown(line.typed), line.fromLeft) << base::EncodeUtf8(line.typed);
}

// The font has the forms of a few letters, and rules for each of the cases.
TEST_F(TextWriting, JoinsArabicLettersByTheFontsRules) {
    // A name's place in this list is the glyph's number in the font file, so the order must follow
    // the file; at() throws for a number past the end.
    const std::vector<std::string> names = {".notdef",  "beh",   "beh.init",  "beh.medi", "beh.fina", "beh.isol",
                                            "beh.tall", "alef",  "alef.fina", "lam",      "lam.init", "lam_alef",
                                            "dot",      "fatha", "shadda",    "tatweel"};
    ASSERT_EQ(LoadFontFile(doc, TEST_DATA "/../../fonts/data/arabic.ttf", 10), 2);
    const struct {
        std::u16string text;
        std::string glyphs;  // "glyph=text" from the right
    } cases[] = {
        {u"ب", "beh.isol=ب "},
        {u"بب", "beh.init=ب beh.fina=ب dot= "},
        {u"ببب", "beh.init=ب beh.tall=ب beh.fina=ب dot= "},           // by what comes behind it
        {u"باب", "beh.init=ب alef.fina=ا beh.isol=ب "},               // alef joins nothing behind it
        {u"ب\u064Eب", "beh.init=ب fatha=\u064E beh.fina=ب dot= "},    // marks don't part letters
        {u"ب\u0640ب", "beh.init=ب tatweel=\u0640 beh.fina=ب dot= "},  // tatweel joins both sides
        {u"ب\u200Cب", "beh.isol=ب beh.isol=\u200Cب "},                // written to keep them apart
        {u"لا", "lam_alef=لا "},
        {u"ل\u064Eا", "lam_alef=لا fatha=\u064E "},
        {u"ب\u064E\u0651", "beh.isol=ب fatha=\u064E shadda=\u0651 "},  // stacked the other way
    };
    for (const auto& test : cases) {
        std::string glyphs;
        // Index 1 is the loaded font. The glyphs come from left to right, and inserting each one
        // at the front turns them into the order of reading. A glyph that a rule adds, such as
        // dot, carries no text, while lam_alef carries that of both letters.
        for (const TextPiece& piece : CutIntoPieces(doc, test.text, 1)) {
            for (const TextPiece::Glyph& glyph : piece.glyphs)
                glyphs.insert(0, names.at(glyph.code) + "=" + base::EncodeUtf8(glyph.text) + " ");
        }
        EXPECT_EQ(glyphs, test.glyphs) << base::EncodeUtf8(test.text);
    }
}

TEST_F(TextWriting, SubsetsKnowTheirTextAndGrowAgain) {
    ASSERT_TRUE(WriteText(doc, 0, 0, u"AVA"));
    // Writes the glyph codes as two bytes each, high byte first, and decodes them with the font as
    // it is now. Only codes with a visible outline count, so a letter that was left out of a
    // subset is missing from the result.
    const auto textOf = [&](const std::vector<TextPiece>& pieces) {
        std::string bytes;
        for (const TextPiece::Glyph& glyph : pieces.at(0).glyphs) {
            bytes += {static_cast<char>(glyph.code >> 8), static_cast<char>(glyph.code)};
        }
        const auto font = Font();
        std::vector<TextCode> codes;
        font->Decode(bytes, codes);
        std::u16string text;
        for (const TextCode& code : codes) {
            base::GlyphOutline outline;
            if (font->Outline(code, outline) && !outline.points.empty()) text += code.text;
        }
        return text;
    };
    const auto pieces = CutIntoPieces(doc, u"AVAX", 0);
    EXPECT_EQ(textOf(pieces), u"AVAX");
    {
        // While this object lives, the font holds just the letters written so far. X has been cut
        // into pieces but not written, so it has no outline here.
        const SavedFonts saved(doc);
        EXPECT_EQ(textOf(pieces), u"AVA");
    }
    // Writing X after a save has to bring it into the next subset, although the first one was made
    // without it.
    ASSERT_TRUE(WriteText(doc, 0, 0, u"X"));
    EXPECT_EQ(textOf(pieces), u"AVAX");
    const SavedFonts saved(doc);
    EXPECT_EQ(textOf(pieces), u"AVAX");
}

TEST_F(TextWriting, JoinedLettersReadAsThemselvesBeforeTheyAreSaved) {
    for (const std::u16string_view word : {u"\u0633\u0644\u0627\u0645", u"\u0643\u062A\u0628", u"\u0621"}) {
        ASSERT_TRUE(WriteText(doc, 0, 0, word));
        const TextPiece piece = CutIntoPieces(doc, word, 0).at(0);
        std::string bytes;
        for (const TextPiece::Glyph& glyph : piece.glyphs) {
            // The glyphs stand from left to right, so putting each code at the front restores the
            // typed order. Both bytes go in together, which keeps the high byte first.
            bytes.insert(0, {static_cast<char>(glyph.code >> 8), static_cast<char>(glyph.code)});
        }
        // The piece names the font that it was cut for, which need not be the current one.
        const auto font = Font(static_cast<size_t>(piece.font));
        std::vector<TextCode> codes;
        font->Decode(bytes, codes);
        std::u16string text;
        for (const TextCode& code : codes) text += code.text;
        EXPECT_EQ(text, word);
    }
}

// In this program the glyphs 1 to 3 show "abc" and have the CIDs 5, 6 and 300.
TEST_F(TextWriting, CidKeyedProgramsAreWrittenByCid) {
    ASSERT_EQ(LoadFontFile(doc, TEST_DATA "/cids.otf", 10), 2);
    ASSERT_TRUE(WriteText(doc, 0, 0, u"ca"));
    // The letter c has CID 300, or 012C, and a has CID 5. Codes made from glyph numbers would be
    // 0003 and 0001 instead.
    EXPECT_NE(ContentWriter(*doc.PageAt(0)).text.find("<012C0005>"), std::string::npos);
    const SavedFonts saved(doc);
    const auto font = Font(1);
    std::vector<TextCode> codes;
    font->Decode(std::string_view("\1\x2C\0\5", 4), codes);
    ASSERT_EQ(codes.size(), 2u);
    EXPECT_EQ(codes[0].text, u"c");
    EXPECT_NEAR(codes[0].width, 0.2, 1e-6);
    // The saved program has only the glyphs in use, numbered anew: a stays 1 and c moves from 3 to
    // 2, while the codes remain the CIDs.
    EXPECT_EQ(codes[0].glyph, 2u);
    EXPECT_EQ(codes[1].glyph, 1u);
}

TEST_F(TextWriting, BoxesBreakLinesAndGoOnOnNewPages) {
    // The box is just wide enough for two short words, so a third one has to begin a new line.
    const double width = TextWidth(doc, u"one two");
    const auto lines = [&](std::u16string_view text) {
        return DrawRichText(doc, 0, 100, width, 40, TextAlignment::Justified, text);
    };
    EXPECT_EQ(lines(u"one two three"), 2);
    EXPECT_EQ(lines(u"one\n\ntwo"), 3);
    EXPECT_EQ(doc.PageCount(), 1);
    EXPECT_EQ(lines(u"onetwothreefour"), 3);  // wider than the box by itself
    // Three lines fit into the height of 40, as the page count above shows; the fourth goes on a
    // new page.
    EXPECT_EQ(lines(u"one two one two one two one two"), 4);
    EXPECT_EQ(doc.PageCount(), 2);
    EXPECT_EQ(lines(u""), 0);
    // Each character is wider than this box and still gets a line of its own. Two lines for four
    // UTF-16 units show that no surrogate pair was cut apart.
    EXPECT_EQ(DrawRichText(doc, 0, 100, 1, 40, TextAlignment::Left, u"\U0001F600\U0001F600"), 2);
}

TEST_F(TextWriting, DashPatterns) {
    const struct {
        std::string_view pattern, written;
    } cases[] = {
        {"3 2", "[3 2 ] 0 d\n"}, {"[+1.5,\t2]", "[1.5 2 ] 0 d\n"}, {"[]", "[] 0 d\n"}, {"3 -2", ""}, {"3x", ""}};
    // An empty expectation means a refused pattern: the call returns false, writes nothing to the
    // page and leaves one message. Two of the patterns are refused, hence the count at the end.
    for (const auto& c : cases) {
        ContentWriter(*doc.PageAt(0)).text.clear();
        EXPECT_EQ(SetLineDashPattern(doc, c.pattern, 0), !c.written.empty());
        EXPECT_EQ(ContentWriter(*doc.PageAt(0)).text, c.written);
    }
    EXPECT_EQ(doc.messages.Count(), 2);
}

}  // namespace
}  // namespace tavro
