/*
 * Tests how PageFont turns the bytes of a PDF text string into text, widths and outlines, and text
 * back into bytes. Load builds each font from the source of a PDF dictionary plus streams it can
 * refer to. Decode or DecodeGlyphs splits a byte string into TextCode entries, from which TextOf,
 * WidthsOf and OutlineOf take what a test compares. Where a test needs certain glyphs or encodings
 * inside a program, it exchanges tables of the built-in Arial. The tracing test changes
 * process-wide settings and has to put them back.
 */
#include "engine/fonts/page_font.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>

#include "engine/cos/lexer.h"
#include "engine/cos/object_parser.h"
#include "engine/data/builtin_fonts.h"
#include "engine/fonts/font_family.h"
#include "engine/fonts/font_program.h"
#include "engine/fonts/letter_shapes.h"
#include "engine/fonts/sfnt/sfnt_font.h"
#include "font_samples.h"
#include "platform/base/files.h"
#include "platform/base/text.h"

namespace {

using namespace tavro;
using namespace std::string_literals;

// A font from the text of its dictionary; "10 0 R" is a stream with the first data given, "11 0 R" with the second.
std::shared_ptr<const PageFont> Load(const std::string& text, const std::vector<std::string>& streams = {}) {
    // Kept until the program ends, so that a font held by a test does not outlive its table.
    static std::vector<std::unique_ptr<ObjectTable>> tables;
    ObjectTable& table = *tables.emplace_back(std::make_unique<ObjectTable>());
    // Nine nulls take the numbers 1 to 9, which makes the first stream object 10.
    for (int i = 1; i < 10; ++i) table.Append(NewPdfNull());
    for (const std::string& data : streams) {
        const IPtr<IPdfStreamObj> stream = NewPdfStreamObj();
        stream->SetData(data.data(), data.size());
        table.Append(stream);
    }
    CosLexer lexer(NewMemoryPdfStreamFromBytes(text.data(), text.size()));
    return PageFont::Load(ObjectSource(&table), AsDict(ParseCosObject(lexer)));
}

std::string TextOf(const PageFont& font, std::string_view bytes) {
    std::vector<TextCode> codes;
    font.Decode(bytes, codes);
    std::u16string text;
    for (const TextCode& code : codes) text += code.text;
    return base::EncodeUtf8(text);
}

std::vector<double> WidthsOf(const PageFont& font, std::string_view bytes) {
    std::vector<TextCode> codes;
    font.Decode(bytes, codes);
    std::vector<double> widths;
    // Widths are in parts of the em; rounding to whole thousandths lets the tests compare vectors
    // exactly, as 0.6 becomes 600.
    for (const TextCode& code : codes) widths.push_back(std::round(code.width * 1000));
    return widths;
}

TEST(PageFont, TextOfSimpleFonts) {
    // The row with CDE expects glyph names to win over U+21B5 at <43> and U+0000 at <44>, while
    // the no-break space at <45> stays although its glyph is named ff.
    const std::string toUnicode =
        "5 beginbfchar <41> <00660069> <43> <21B5> <44> <0000> <45> <00A0> <DE> <0037> endbfchar";
    // Names such as a27 carry only a code. The two rows that use this expect fi at 28 in one and
    // at 12 in the other.
    const auto tex = [](const std::string& further) {
        return "<</Subtype/Type3/CharProcs<<>>/Encoding<</Differences[46/a46 97/a97/a98/a99/a100/a101 " + further +
               "]>>>>";
    };
    // Byte 0x27 is a curved quote in the standard encoding and a straight one in WinAnsi. G4B
    // holds its code in hexadecimal and C75 in decimal, and both are K. An unknown name falls back
    // to the code, so 65 gives A, but .notdef gives no text. Some literals are cut in two because
    // a C right after \x03 would count as another hexadecimal digit.
    const struct {
        std::string what, dictionary, bytes, text;
    } rows[] = {
        {"standard", "<</Subtype/Type1/BaseFont/Helvetica>>", "A\x27\xE9", "A\u2019\u00D8"},
        {"Windows", "<</Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>", "\x27\xE9\x80", "'\u00E9\u20AC"},
        {"Mac", "<</Subtype/TrueType/BaseFont/Arial/Encoding/MacRomanEncoding>>", "\x8E", "\u00E9"},
        {"differences", "<</Subtype/Type1/BaseFont/Arial/Encoding<</Differences[65/Euro/f_i 3/alpha]>>>>",
         "AB\x03"
         "C",
         "\u20ACfi\u03B1"
         "C"},
        {"hexadecimal names", "<</Subtype/Type1/BaseFont/X/Encoding<</Differences[1/G4B/G61/GE9]>>>>", "\1\2\3",
         "Ka\u00E9"},
        {"decimal names", "<</Subtype/Type1/BaseFont/X/Encoding<</Differences[1/C75/C97]>>>>", "\1\2", "Ka"},
        {"a bitmap font of TeX", tex("27/a27/a28 255/a255"), "a\x1B\x1C\xFF.", "afffiß."},
        {"an older one", tex("12/a12 25/a25 123/a123"), "a\x0C\x19{.", "afiß–."},
        {"nothing known", "<</Subtype/Type1/BaseFont/X/Encoding<</Differences[65/mark 66/.notdef]>>>>", "AB", "A"},
        {"symbols", "<</Subtype/Type1/BaseFont/Symbol>>", "ab", "\u03B1\u03B2"},
        {"dingbats", "<</Subtype/Type1/BaseFont/ZapfDingbats>>", "4", "\u2714"},
        {"bullets", "<</Subtype/TrueType/BaseFont/Wingdings/Encoding/WinAnsiEncoding>>", "n\xFC", "\u25A0\u2713"},
        {"a map goes first", "<</Subtype/Type1/BaseFont/Arial/ToUnicode 10 0 R>>", "AB", "fiB"},
        {"ligatures that were saved again on a Mac, and one that is hidden",
         "<</Subtype/Type1/BaseFont/Arial/Encoding<</Differences[67/ff/f_f_i/ff]>>/ToUnicode 10 0 R>>", "CDE",
         "\uFB00ffi\u00A0"},
        {"a digit at the code of a ligature", "<</Subtype/TrueType/Encoding/MacRomanEncoding/ToUnicode 10 0 R>>",
         "\xDE", "7"},
        {"a minus without a name, and what is none",
         "<</Subtype/Type1/BaseFont/X/Encoding<</Differences[1/C0/C1/C2/C3/C4/C5/C6/C7]>>"
         "/FontDescriptor<</FontFile3 11 0 R>>>>",
         "\1\2\3\4\5\6\7\x08", "\u2212"},
    };
    // Eight glyphs of this program are shown in the last row, and one minus is the whole text
    // expected, so the other seven must add nothing.
    const std::string signs = Fixture("formula_signs.cff");
    for (const auto& row : rows)
        EXPECT_EQ(TextOf(*Load(row.dictionary, {toUnicode, signs}), row.bytes), row.text) << row.what;
}

TEST(PageFont, WidthsOfSimpleFonts) {
    // A width of 0 in the array is taken as it is. MissingWidth serves C, since the array covers
    // just 65 and 66.
    const auto given =
        Load("<</Subtype/TrueType/BaseFont/X/FirstChar 65/Widths[700 0]/FontDescriptor<</MissingWidth 333>>>>");
    EXPECT_EQ(WidthsOf(*given, "ABC"), (std::vector<double>{700, 0, 333}));
    EXPECT_EQ(WidthsOf(*Load("<</Subtype/Type1/BaseFont/Helvetica-Bold>>"), "Wi"), (std::vector<double>{944, 278}));
    EXPECT_EQ(WidthsOf(*Load("<</Subtype/Type1/BaseFont/Symbol>>"), "a"), (std::vector<double>{631}));
    // A .notdef at code 32 still gets the width of a space in Times, 250, while at code 1 the same
    // name gives 0.
    const auto blank = Load("<</Subtype/Type1/BaseFont/Times-Roman/Encoding<</Differences[1/.notdef 32/.notdef]>>>>");
    EXPECT_EQ(WidthsOf(*blank, "\1 A"), (std::vector<double>{0, 250, 722}));
    // Glyph space is what the font's matrix says.
    const auto drawn = Load(
        "<</Subtype/Type3/FontMatrix[.01 0 0 .01 0 0]/FirstChar 65/Widths[50]"
        "/Encoding<</Differences[65/box]>>/CharProcs<</box 10 0 R>>>>",
        {"0 0 10 10 re f"});
    // 50 units at .01 each make 0.5 em, so 500 thousandths.
    EXPECT_EQ(WidthsOf(*drawn, "A"), (std::vector<double>{500}));
    ASSERT_TRUE(drawn->AsType3());
    EXPECT_TRUE(drawn->AsType3()->glyphProcedures['A']);
    EXPECT_FALSE(drawn->AsType3()->glyphProcedures['B']);
}

TEST(PageFont, CompositeFonts) {
    // W has both of its forms: 1[600 700] gives CIDs 1 and 2 a width each, and 10 12 250 gives one
    // width to a range. DW2 sets the default vertical origin 900 and advance -800, which W2
    // overrides for CID 2. Stream 11 maps CIDs to glyphs in two-byte entries, so CID 1 is glyph
    // 0x24 and CID 2 is 0x25.
    const std::string cid =
        "<</Subtype/CIDFontType2/BaseFont/ABCDEF+X/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)>>"
        "/DW 500/W[1[600 700]10 12 250 5[-1]]/DW2[900 -800]/W2[2[-700 350 850]]/CIDToGIDMap 11 0 R"
        "/FontDescriptor<</FontFile2 10 0 R>>>>";
    const std::string program(LoadBuiltinFont("Arial", 0));
    const auto font =
        Load("<</Subtype/Type0/Encoding/Identity-V/DescendantFonts[" + cid + "]>>", {program, "\0\0\0\x24\0\x25"s});
    EXPECT_EQ(font->BaseName(), "X");
    // CID 3 is in no entry and takes DW, 11 lies in the range, and the negative width of CID 5
    // counts as 0.
    EXPECT_EQ(WidthsOf(*font, "\0\1\0\2\0\3\0\x0B\0\5"s), (std::vector<double>{600, 700, 500, 250, 0}));
    std::vector<TextCode> codes;
    font->Decode("\0\1\0\2"s, codes);
    ASSERT_EQ(codes.size(), 2u);
    EXPECT_EQ(codes[0].glyph, 0x24u);
    EXPECT_EQ(codes[1].glyph, 0x25u);
    EXPECT_TRUE(font->IsVertical());
    EXPECT_DOUBLE_EQ(codes[0].verticalAdvance, -0.8);
    // CID 1 has no W2 entry, so its origin lies at half its width: 600 / 2 = 300 thousandths.
    EXPECT_NEAR(codes[0].originX, 0.3, 1e-6);
    EXPECT_DOUBLE_EQ(codes[0].originY, 0.9);
    EXPECT_DOUBLE_EQ(codes[1].verticalAdvance, -0.7);
    EXPECT_DOUBLE_EQ(codes[1].originY, 0.85);
    // Without any other word on it, the program's own encoding tells the text.
    EXPECT_EQ(TextOf(*font, "\0\1\0\2"s), "AB");

    const auto japanese = Load(
        "<</Subtype/Type0/Encoding/90ms-RKSJ-H/DescendantFonts[<</Subtype/CIDFontType0/BaseFont/Ryumin"
        "/CIDSystemInfo<</Registry(Adobe)/Ordering(Japan1)>>>>]>>");
    // The encoding mixes lengths: A takes one byte, the kana the two bytes 82 A0.
    EXPECT_EQ(TextOf(*japanese, "A\x82\xA0"), "A\u3042");
}

// Describes a composite font without an embedded program, so PageFont needs a substitute. The text
// in more goes into the outer dictionary, next to Encoding, not into the descendant.
std::string Composite(const std::string& name, const std::string& encoding, const std::string& ordering,
                      const std::string& more = "") {
    return "<</Subtype/Type0/Encoding/" + encoding + more + "/DescendantFonts[<</Subtype/CIDFontType2/BaseFont/" +
           name + "/CIDSystemInfo<</Ordering(" + ordering + ")>>>>]>>";
}

// Draws the first code only. The result of Outline is dropped, so a code without a glyph shows up
// as an empty outline, but bytes that decode to nothing make at(0) throw.
base::GlyphOutline OutlineOf(const PageFont& font, std::string_view bytes) {
    std::vector<TextCode> codes;
    font.DecodeGlyphs(bytes, codes);
    base::GlyphOutline outline;
    font.Outline(codes.at(0), outline);
    return outline;
}

TEST(PageFont, GlyphNumbersOfFontsThatAreNotThere) {
    // With Identity-H and no program, codes are glyph numbers of the font that is named, and each
    // font has its own: the opening quote is 0xB3 in ArialMT and 0xB4 in Verdana. One glyph may
    // stand for two letters, as 415 does for ti in Calibri. In the last row ToUnicode is
    // Identity-H, so the codes are themselves the characters.
    const struct {
        std::string name, more, bytes, text;
    } rows[] = {
        {"ArialMT", "", Words({0x24, 0xB3, 0xCB, 0xE3, 0x124, 0x25A}), "A“Íšůа"},
        {"Verdana", "", Words({0x24, 0xB4, 0xCC, 0xE5}), "A“Íš"},
        {"Calibri-Bold", "", Words({4, 0x3AC, 0x3ED, 0x182, 415}), "A£1öti"},
        {"SymbolMT", "", Words({0x44, 0x78}), "α•"},
        {"ArialMT", "/ToUnicode/Identity-H", Words({0x41, 0x416}), "AЖ"},
    };
    for (const auto& row : rows) {
        EXPECT_EQ(TextOf(*Load(Composite(row.name, "Identity-H", "Identity", row.more)), row.bytes), row.text);
    }
    // Both letters of a ligature are drawn.
    const auto calibri = Load(Composite("Calibri", "Identity-H", "Identity"));
    // The substitute draws 415 as two letters, so it must have as many verbs as glyphs 410 and 349
    // together.
    EXPECT_EQ(OutlineOf(*calibri, Words({415})).verbs.size(),
              OutlineOf(*calibri, Words({410})).verbs.size() + OutlineOf(*calibri, Words({349})).verbs.size());
}

TEST(PageFont, SubstitutesGetVerticalFormsAndBoldStrokes) {
    // The UCS2 encodings take the character itself as the two-byte code, so one word shows it.
    const auto boxOf = [](const char* name, const char* encoding, int character) {
        return BoxOf(OutlineOf(*Load(Composite(name, encoding, "Japan1")), Words({character})));
    };
    // The long-vowel mark lies flat in horizontal text and stands upright in vertical text, so its
    // height there must match its width here.
    const OutlineBox across = boxOf("X", "UniJIS-UCS2-H", u'ー'), down = boxOf("X", "UniJIS-UCS2-V", u'ー');
    EXPECT_GT(across.right - across.left, 0.6);
    EXPECT_NEAR(down.top - down.bottom, across.right - across.left, 0.05);
    // The ideographic full stop sits low in its cell in horizontal text and high in vertical text;
    // 0.4 em divides the two places.
    EXPECT_LT(boxOf("X", "UniJIS-UCS2-H", u'。').top, 0.4);
    EXPECT_GT(boxOf("X", "UniJIS-UCS2-V", u'。').bottom, 0.4);
    // This character is a single horizontal stroke and is not turned in vertical text. The height
    // of its box is the thickness of the stroke, which must grow by more than 0.02 em in bold.
    const OutlineBox one = boxOf("X", "UniJIS-UCS2-V", u'一'), bold = boxOf("X,Bold", "UniJIS-UCS2-H", u'一');
    EXPECT_GT(one.right - one.left, 0.6);
    EXPECT_GT(bold.top - bold.bottom, one.top - one.bottom + 0.02);
}

TEST(PageFont, SignsComeFromFontsOfSigns) {
    const struct {
        const char *dictionary, *bytes, *family, *name;
    } rows[] = {
        {"<</Subtype/Type1/BaseFont/Symbol>>", "m", "Symbol", "mu"},
        {"<</Subtype/TrueType/BaseFont/SymbolMT/Encoding/WinAnsiEncoding>>", "\xB4", "Symbol", "multiply"},
        {"<</Subtype/Type1/BaseFont/ZapfDingbats>>", "4", "ZapfDingbats", "a20"},
        {"<</Subtype/Type1/BaseFont/ZapfDingbats/Encoding<</Differences[1/a71]>>>>", "\1", "ZapfDingbats", "a71"},
    };
    for (const auto& row : rows) {
        // The expected outline comes straight from the system's font, by glyph name. The test
        // therefore needs fonts that the system finds as Symbol and ZapfDingbats.
        const auto face = base::FontFace::Open(base::FindSystemFont(row.family, false, false).value());
        base::GlyphOutline expected;
        ASSERT_NE(face->GlyphForName(row.name), 0u);
        face->Outline(face->GlyphForName(row.name), expected);
        // Only the verbs are compared, so a glyph scaled to another width would still match.
        EXPECT_EQ(OutlineOf(*Load(row.dictionary), row.bytes).verbs, expected.verbs) << row.name;
    }
    EXPECT_TRUE(OutlineOf(*Load("<</Subtype/Type1/BaseFont/Symbol>>"), "\x90").verbs.empty());
}

TEST(PageFont, SubstitutesByNameAndDescriptor) {
    // The style lists family, bold and italic. A known name goes before the descriptor: flags
    // 262210 are 262144 for forced bold, 64 for italic and 2 for serifs, yet Times-Roman stays
    // regular and upright. For an unknown name the flags count, and 66, or 64 + 2, asks for an
    // italic with serifs.
    const struct {
        const char *name, *descriptor;
        FontFamilyStyle style;
    } rows[] = {
        {"Helvetica-BoldOblique", "", {"Arial", true, true, ""}},
        {"Times-Roman", "/Flags 262210/ItalicAngle -3", {"Times New Roman", false, false, ""}},
        {"ABCDEF+Georgia", "", {"Georgia", false, false, ""}},
        {"DejaVuSansMono", "", {"Courier New", false, false, ""}},
        {"Unknown", "/Flags 66", {"Times New Roman", false, true, ""}},
        {"Unknown-Black", "", {"Arial", true, false, ""}},
        {"SegoeUISymbol", "", {"Arial", false, false, ""}},
    };
    for (const auto& row : rows) {
        const auto font =
            Load("<</Subtype/Type1/BaseFont/"s + row.name + "/FontDescriptor<<" + row.descriptor + ">>>>");
        EXPECT_EQ(font->Description().substituteStyle, row.style) << row.name;
    }
}

TEST(PageFont, HeightsAreThoseOfLetters) {
    // Ascent and descent are judged separately: 750 is kept beside a descent of -2960, which gives
    // way to -0.35. An ascent of 1160 is still believed and 1809 is not. Missing values get the
    // same defaults.
    const struct {
        const char* descriptor;
        double ascent, descent;
    } rows[] = {
        {"/Ascent 1160/Descent -288", 1.16, -0.288},
        {"/Ascent 1809/Descent -1049", 0.95, -0.35},  // of the largest sign
        {"/Ascent 750/Descent -2960", 0.75, -0.35},
        {"", 0.95, -0.35},
    };
    for (const auto& row : rows) {
        const auto font = Load("<</Subtype/Type1/BaseFont/Unknown/FontDescriptor<<"s + row.descriptor + ">>>>");
        EXPECT_NEAR(font->Ascent(), row.ascent, 1e-6) << row.descriptor;
        EXPECT_NEAR(font->Descent(), row.descent, 1e-6) << row.descriptor;
    }
}

TEST(PageFont, LettersTellWhatAFontLooksLike) {
    const struct {
        const char* name;
        bool hasSerifs, isBold;
    } kFonts[] = {{"Times-Roman", true, false},           {"Times-Italic", true, false},
                  {"Times-BoldItalic", true, true},       {"Helvetica", false, false},
                  {"Helvetica-BoldOblique", false, true}, {"Calibri", false, false},
                  {"Calibri-Bold", false, true}};
    for (const auto& [name, hasSerifs, isBold] : kFonts) {
        const auto font = Load("<</Type/Font/Subtype/Type1/BaseFont/"s + name + ">>");
        const PageFont::LetterLook& letters = font->LookOfLetters();
        EXPECT_EQ(letters.hasSerifs, hasSerifs) << name;
        EXPECT_EQ(letters.isBold, isBold) << name;
        EXPECT_FALSE(letters.isFixedPitch) << name;
    }
    EXPECT_TRUE(Load("<</Type/Font/Subtype/Type1/BaseFont/Courier-Oblique>>")->LookOfLetters().isFixedPitch);
    const auto signs = Load("<</Type/Font/Subtype/Type1/BaseFont/ZapfDingbats>>");
    // Both answers have to be no for a font that holds signs instead of letters.
    EXPECT_FALSE(signs->LookOfLetters().hasSerifs || signs->LookOfLetters().isBold);

    // Its small letters are lower than those of Arial, and its digits nearly as high.
    const auto times = Load("<</Type/Font/Subtype/Type1/BaseFont/Times-Roman/Encoding/WinAnsiEncoding>>");
    const auto arial = SubstituteFont::For({"Arial", false, false, ""});
    // The result is the factor for the second font: 0.87 brings the small letters of Arial down to
    // those of Times. The character given chooses whether small letters or digits are compared.
    EXPECT_NEAR(ScaleToMatch(*times, *arial, u'k'), 0.87, 0.03);
    EXPECT_NEAR(ScaleToMatch(*times, *arial, u'7'), 0.95, 0.04);
    EXPECT_EQ(ScaleToMatch(*signs, *arial, u'k'), 1);
}

// An embedded program whose glyphs are all the same: rectangles, each with left, bottom, right and top.
std::string ProgramOf(std::initializer_list<std::array<int, 4>> rectangles) {
    const std::string_view arial = LoadBuiltinFont("Arial", 0);
    const auto count = static_cast<int>(rectangles.size());
    // Flag 1 marks a point on the curve whose coordinates are both stored as 16-bit steps, so each
    // rectangle has four flags and four steps each in x and y.
    std::string ends, flags(4 * rectangles.size(), 1), x, y;
    int lastX = 0, lastY = 0;
    for (const auto& [left, bottom, right, top] : rectangles) {
        // The index of the contour's last point: ends grows by two bytes a rectangle, which gives
        // 3, 7, 11.
        ends += Words({static_cast<int>(2 * ends.size()) + 3});
        // Coordinates are steps from the point before: up the left side, across the top, down the
        // right side. The last point is at right and bottom, and the next rectangle counts from
        // there.
        x += Words({left - lastX, 0, right - left, 0});
        y += Words({bottom - lastY, top - bottom, 0, bottom - top});
        lastX = right;
        lastY = bottom;
    }
    // Without instructions this makes 12 bytes plus 22 for each rectangle, so 56 for two.
    const std::string glyph = Words({count, 0, 0, 2000, 2000}) + ends + Words({0}) + flags + x + y;
    // The table has one entry more than there are glyphs, as the last one marks the end. The loop
    // below therefore writes one more place than outlines.
    const size_t glyphs = SfntTables(arial).Table("loca").size() / 4;
    std::string places, outlines;
    for (size_t i = 0; i < glyphs; ++i) {
        places += Words({static_cast<int>(outlines.size() >> 16), static_cast<int>(outlines.size() & 0xFFFF)});
        if (i + 1 < glyphs) outlines += glyph;
    }
    return WithTable(WithTable(arial, "loca", places), "glyf", outlines);
}

TEST(PageFont, LettersMayBeCodes) {
    const auto areBars = [](const std::string& program) {
        return AreBars(
            *Load("<</Subtype/TrueType/BaseFont/X/Encoding/WinAnsiEncoding/FontDescriptor<</FontFile2 10 0 R>>>>",
                  {program}));
    };
    // Bars side by side are taken for a bar code. A frame around a smaller rectangle has two
    // contours as well but must not count as one.
    EXPECT_TRUE(areBars(ProgramOf({{0, 0, 100, 1500}, {300, 0, 600, 1500}})));
    EXPECT_FALSE(areBars(ProgramOf({{0, 0, 900, 1500}, {100, 100, 800, 1400}}))) << "frames of missing letters";
    EXPECT_FALSE(areBars(std::string(LoadBuiltinFont("Arial", 0))));
}

TEST(PageFont, BoldIsWhatItsNameOrItsLettersSay) {
    // Flags 262176 are 262144 for forced bold and 32 for nonsymbolic. All three fonts carry them,
    // and the first must still come out regular, so the flag alone does not decide. The second is
    // bold by its letters, the third only by its name.
    const auto isBold = [](const char* name, int face) {
        return FamilyOfFont(*Load("<</Subtype/TrueType/BaseFont/"s + name +
                                      "/Encoding/WinAnsiEncoding/FontDescriptor<</Flags 262176/FontFile2 10 0 R>>>>",
                                  {std::string(LoadBuiltinFont("Arial", face))}))
            .isBold;
    };
    EXPECT_FALSE(isBold("Harbour", 0));
    EXPECT_TRUE(isBold("Harbour", 1));
    EXPECT_TRUE(isBold("Harbour-Bold", 0));
}

TEST(PageFont, FamiliesAreAsWideAsTheFont) {
    // Condensed or Narrow in a Helvetica name leads to Arial Narrow, but DejaVuSansCondensed gets
    // plain Arial and Times-Condensed stays Times New Roman.
    for (const auto& [name, family] : {std::pair{"Helvetica-Bold", u"Arial"},
                                       {"Helvetica-Condensed-Bold", u"Arial Narrow"},
                                       {"Helvetica-Narrow", u"Arial Narrow"},
                                       {"MPDFAA+DejaVuSansCondensed", u"Arial"},
                                       {"Times-Condensed", u"Times New Roman"},
                                       // not installed, so that each word processor would take another one
                                       {"SegoeUI", u"Arial"},
                                       {"Garamond-Bold", u"Times New Roman"},
                                       {"SegoeScript", u"ITC Zapf Chancery"}})
        EXPECT_EQ(FamilyOfFont(*Load("<</Subtype/Type1/BaseFont/"s + name + ">>")).family, family) << name;

    // One whose letters are others than its codes say keeps its name: in any other its text would be nonsense.
    constexpr int kFirst = 'A', kLast = 'z', kGlyphBefore = 29;
    for (const bool isLatin : {true, false}) {
        // One format 6 subtable at offset 12. It covers the 58 codes from A to z, so its length is
        // 10 + 2 * 58 = 126 bytes.
        std::string cmap = Words({0, 1, 3, 1, 0, 12, 6, 10 + 2 * (kLast - kFirst + 1), 0, kFirst, kLast - kFirst + 1});
        // A letter's glyph in Arial is its code less 29, so A, 65, has glyph 36. In the second
        // round each code shows the letter four places on, A drawing E; the last four codes would
        // leave the range and keep their own.
        for (int code = kFirst; code <= kLast; ++code)
            cmap += Words({(isLatin || code + 4 > kLast ? code : code + 4) - kGlyphBefore});
        const auto font = Load(
            "<</Subtype/TrueType/BaseFont/DevSundar-Bold/Encoding/WinAnsiEncoding/FontDescriptor<</Flags 32/FontFile2 "
            "10 0 R>>>>",
            {WithTable(LoadBuiltinFont("Arial", 0), "cmap", cmap)});
        EXPECT_EQ(FamilyOfFont(*font).family, isLatin ? u"Arial" : u"DevSundar");
    }
}

// As variable fonts have them: a stroke of two parts is one.
TEST(PageFont, PartsOfLettersMayOverlap) {
    constexpr int kFirst = 'A', kLast = 'z', kGlyph = 4, kOn = 0x0101;
    std::string cmap = Words({0, 1, 3, 1, 0, 12, 6, 10 + 2 * (kLast - kFirst + 1), 0, kFirst, kLast - kFirst + 1});
    // The twelve letters in the list share glyph 4; the other codes go to glyph 0, which is empty.
    for (int code = kFirst; code <= kLast; ++code)
        cmap += Words({"cfilrtFILPTY"s.find(static_cast<char>(code)) != std::string::npos ? kGlyph : 0});
    // Two bars of height 1500, one from 0 to 200 and one from 100 to 300. The second begins at 200
    // - 100, as its steps go on from the last point of the first. Together they make one stroke
    // 300 wide.
    const std::string glyph = Words({2,   0, 0,    300, 1500, 3, 7, 0,    kOn, kOn,   kOn, kOn,  0, 0,
                                     200, 0, -100, 0,   200,  0, 0, 1500, 0,   -1500, 0,   1500, 0, -1500});
    std::string font = WithTable(WithTable(LoadBuiltinFont("Arial", 0), "cmap", cmap), "glyf", glyph);
    font = WithTable(font, "maxp", Words({1, 0, kGlyph + 1}));
    // Entries 0 to 4 are zero and entry 5 is 56, so glyphs 0 to 3 are empty and glyph 4 takes all
    // 56 bytes.
    font = WithTable(font, "loca", std::string(4 * kGlyph, '\0') + Words({0, 0, 0, 56}));
    EXPECT_TRUE(AreLatin(*Load("<</Subtype/TrueType/BaseFont/X/FontDescriptor<</FontFile2 10 0 R>>>>", {font})));
}

TEST(PageFont, TracesEachFontOnce) {
    const IPtr<IPdfDict> fonts = NewPdfDict();
    // The place in this dictionary becomes idx in the trace: F2 is 1 and F3 is 2.
    for (const char* alias : {"F1", "F2", "F3"}) fonts->Set(alias, NewPdfNull());
    const char* helvetica = "<</Subtype/Type1/BaseFont/Helvetica/Widths[1 2]>>";
    testing::internal::CaptureStderr();
    // The variable is not set yet, so F1 must be missing from the expected text.
    TraceFont(fonts, "F1", *Load(helvetica));
    setenv("TAVRO_DBG_FONTS", "", 1);
    // F2 is passed twice but may appear only once; F9 is not in the dictionary.
    for (const char* alias : {"F2", "F2", "F9"}) TraceFont(fonts, alias, *Load(helvetica));
    TraceFont(fonts, "F3", *Load("<</Subtype/Type1/FontDescriptor<</FontFile 10 0 R>>>>", {Fixture("steps.pfa")}));
    // With the built-in programs off, the last line has ttf, glyf and soft at 0, where the line of
    // F2 has the program's size, 1 and 1.
    SubstituteFont::UseBuiltinPrograms(false);
    TraceFont(fonts, "F3", *Load(helvetica));
    // Both settings hold for the whole process and would change the tests that follow.
    SubstituteFont::UseBuiltinPrograms(true);
    unsetenv("TAVRO_DBG_FONTS");
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "[font] alias=F2 idx=1 fam=Arial simpleTT=1 embTT=0 t1=0 t3=0 cjk=0 ttf=" +
                  std::to_string(LoadBuiltinFont("Arial", 0).size()) +
                  " glyf=1 widths=2 soft=1\n"
                  "[font] alias=- idx=-1 fam=- simpleTT=-1 embTT=-1 t1=-1 t3=-1 cjk=-1 ttf=0 glyf=-1 widths=0 soft=0\n"
                  "[font] alias=F3 idx=2 fam=Arial simpleTT=1 embTT=0 t1=0 t3=0 cjk=0 ttf=0 glyf=0 widths=2 soft=0\n");
}

// Codes of an embedded TrueType program go through its own encodings, in an order that depends on the font's flags.
TEST(PageFont, GlyphsOfTrueTypePrograms) {
    const std::string_view whole = LoadBuiltinFont("Arial", 0);
    // Without this table the glyphs have no names, so only the cmap can lead to them.
    const std::string nameless = WithTable(whole, "post", {});
    // Each encoding gives another glyph for the same letter, so the number that comes back tells
    // which one was used. 0x8E is é in Mac Roman, and 0xF0E9 is 0xF000 + 0xE9, as symbol fonts
    // place their codes.
    const OneCode unicode{3, 1, 0xE9, 11}, macintosh{1, 0, 0x8E, 12}, symbol{3, 0, 0xF0E9, 13};
    const char* windows = "/Encoding/WinAnsiEncoding";
    // Flag 32 means nonsymbolic and 4 symbolic. With the encodings unicode and symbol both
    // present, 32 chooses the first, glyph 11, and 4 the second, glyph 13. With no encodings the
    // code is the glyph number, 17 for 17. A missing letter gives glyph 0, but a line end or a
    // missing blank gives kNoGlyph.
    const struct {
        const char* what;
        std::vector<OneCode> cmap;
        const char* encoding;
        int flags, code;
        uint32_t glyph;
    } rows[] = {
        {"by character", {macintosh, symbol, unicode}, windows, 32, 0xE9, 11},
        {"by the Macintosh code of the name", {macintosh}, windows, 32, 0xE9, 12},
        {"symbolic, with codes of its own", {symbol, unicode}, windows, 4, 0xE9, 13},
        {"symbolic, without them", {unicode}, "/Encoding<</Differences[1/eacute]>>", 4, 1, 11},
        {"only codes of its own", {symbol}, windows, 32, 0xE9, 13},
        {"those labelled as Unicode", {{3, 1, 0xF0E9, 14}}, "", 4, 0xE9, 14},
        {"differences from nothing", {unicode, {3, 10, 0xE9, 15}}, "/Encoding<</Differences[1/A]>>", 32, 0xE9, 15},
        {"a sign with the same glyph", {{3, 1, 0x3BC, 16}}, "/Encoding<</Differences[1/mu]>>", 32, 1, 16},
        {"no encodings", {}, windows, 32, 17, 17},
        {"a missing letter", {unicode}, windows, 32, 'A', 0},
        {"a line end", {unicode}, windows, 32, '\n', kNoGlyph},
        {"a missing blank", {unicode}, windows, 32, ' ', kNoGlyph},
    };
    const auto glyphOf = [](const std::string& program, const char* encoding, int flags, int code) {
        const auto font = Load("<</Subtype/TrueType/BaseFont/X"s + encoding +
                                   "/FontDescriptor<</FontFile2 10 0 R/Flags " + std::to_string(flags) + ">>>>",
                               {program});
        std::vector<TextCode> codes;
        font->Decode(std::string(1, static_cast<char>(code)), codes);
        return codes[0].glyph;
    };
    for (const auto& row : rows) {
        const std::string program = WithTable(nameless, "cmap", CmapOf(row.cmap));
        EXPECT_EQ(glyphOf(program, row.encoding, row.flags, row.code), row.glyph) << row.what;
    }
    EXPECT_EQ(glyphOf(WithTable(whole, "cmap", {}), windows, 32, 'A'), 36u);  // by the name in the program
}

TEST(PageFont, SubstitutesAreFittedToTheirWidths) {
    // Measures the right edge of M. Scaling from the origin changes it by the same factor as the
    // width.
    const auto widthOfM = [](const std::string& widths) {
        const auto font = Load("<</Subtype/TrueType/BaseFont/ArialNarrow/FirstChar 77" + widths + ">>");
        std::vector<TextCode> codes;
        font->Decode("M", codes);
        base::GlyphOutline outline;
        EXPECT_TRUE(font->Outline(codes[0], outline));
        double right = 0;
        for (size_t i = 0; i < outline.points.size(); i += 2) right = std::max(right, outline.points[i]);
        return right;
    };
    // The M of Arial is 833 wide, and 683 / 833 is 0.82. A width of 3000 must not stretch the
    // letter.
    EXPECT_NEAR(widthOfM("/Widths[683]") / widthOfM(""), 0.82, 0.01);
    EXPECT_NEAR(widthOfM("/Widths[3000]") / widthOfM(""), 1, 0.01);
}

TEST(PageFont, EncodesWhatItCanShow) {
    const std::string cff = *base::ReadWholeFile(TEST_DATA "/operators.cff");
    const auto subset =
        Load("<</Subtype/Type1/BaseFont/X/Encoding/WinAnsiEncoding/FontDescriptor<</FontFile3 10 0 R>>>>", {cff});
    // Its program has codes of its own for "A" and "B".
    const auto named = Load(
        "<</Subtype/Type1/BaseFont/X/Encoding<</Differences[200/B]>>/FontDescriptor<</FontFile3 10 0 R>>>>", {cff});
    // "B" has another name there.
    const auto renamed =
        Load("<</Subtype/Type1/BaseFont/X/Encoding<</Differences[66/uni0042]>>/FontDescriptor<</FontFile3 10 0 R>>>>",
             {cff});
    // The map reads codes 5 to 7 as a, b and c, but the program has no glyph for CID 7, so c is
    // refused.
    const auto composite = Load(
        "<</Subtype/Type0/Encoding/Identity-H/ToUnicode 11 0 R/DescendantFonts[<</Subtype/CIDFontType0"
        "/FontDescriptor<</FontFile3 10 0 R>>>>]>>",
        {*base::ReadWholeFile(TEST_DATA "/cids.cff"), "1 beginbfrange <0005> <0007> <0061> endbfrange"});
    const auto standard = Load("<</Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>");
    // The width 0 counts as a sign that b is not in the font, so only a and c can be written.
    const auto fewWidths =
        Load("<</Subtype/TrueType/BaseFont/Arial/Encoding/WinAnsiEncoding/FirstChar 97/Widths[556 0 500]>>");
    // The glyph at the code of "B" is not said to be one.
    const auto type3 = Load(
        "<</Subtype/Type3/FirstChar 65/Widths[9 9]/Encoding<</Differences[65/own/other]>>"
        "/CharProcs<</own 10 0 R/other 10 0 R>>/ToUnicode 11 0 R>>",
        {"9 0 d0", "1 beginbfchar <41> <0078> endbfchar"});
    // Its program draws a box for every letter but one.
    const auto boxes =
        Load("<</Subtype/TrueType/BaseFont/X/Encoding/WinAnsiEncoding/FontDescriptor<</FontFile2 10 0 R/Flags 32>>>>",
             {WithTable(WithTable(LoadBuiltinFont("Arial", 0), "post", {}), "cmap", CmapOf({{3, 1, 'A', 36}}))});
    const auto japanese = Load(Composite("X", "EUC-H", "Japan1")),
               numbered = Load(Composite("Arial", "Identity-H", ""));
    // The first glyph is a letter where only one character leads to it.
    const auto firstGlyphs = [](const std::string& map) {
        // ToUnicode reads codes 1 and 2 as a and b, and the map given decides which glyphs they
        // lead to.
        return Load(
            "<</Subtype/Type0/Encoding/Identity-H/ToUnicode 11 0 R/DescendantFonts[<</Subtype/CIDFontType2"
            "/CIDToGIDMap 12 0 R/FontDescriptor<</FontFile2 10 0 R>>>>]>>",
            {std::string(LoadBuiltinFont("Arial", 0)), "1 beginbfrange <0001> <0002> <0061> endbfrange", map});
    };
    // In the first font only a leads to glyph 0, so it can be written. In the second both a and b
    // do, and the glyph then counts as the one for missing letters.
    const auto first = firstGlyphs("\0\x24\0\0\0\x25"s), missing = firstGlyphs("\0\x24\0\0\0\0"s);
    // Named by the euro's place in a code page; the program leads from both to the glyph.
    const auto placed = Load(
        "<</Subtype/Type0/Encoding/Identity-H/ToUnicode 11 0 R/DescendantFonts[<</Subtype/CIDFontType2"
        "/FontDescriptor<</FontFile2 10 0 R>>>>]>>",
        {WithTable(LoadBuiltinFont("Arial", 0), "cmap",
                   Words({0, 1, 3,    10, 0,    12, 12, 0, 0,      40, 0,      0, 0,
                          2, 0, 0x80, 0,  0x80, 0,  36, 0, 0x20AC, 0,  0x20AC, 0, 36})),
         "1 beginbfchar <0024> <0080> endbfchar"});
    // In named, B gets 200, or 0xC8, from Differences, while A goes by the program's own code. In
    // renamed, the program has no glyph called uni0042, so B is refused although A works. In
    // placed, the euro is found although ToUnicode gives U+0080 for it.
    const struct {
        const PageFont& font;
        const char16_t* text;
        bool can;
        std::string bytes;
    } rows[] = {
        {*subset, u"AB C", true, "AB C"},   {*subset, u"AZ", false, ""},
        {*named, u"AB", true, "A\xC8"},     {*composite, u"ab", true, "\0\5\0\6"s},
        {*composite, u"c", false, ""},      {*first, u"ba", true, "\0\2\0\1"s},
        {*missing, u"a", false, ""},        {*standard, u"a\u20AC", true, "a\x80"},
        {*standard, u"\u3042", false, ""},  {*japanese, u"A\u3042", true, "A\xA4\xA2"},
        {*numbered, u"A", true, "\0\x24"s}, {*fewWidths, u"ac", true, "ac"},
        {*fewWidths, u"b", false, ""},      {*boxes, u"A", true, "A"},
        {*boxes, u"B", false, ""},          {*type3, u"x", true, "A"},
        {*type3, u"B", false, ""},          {*placed, u"\u20AC", true, "\0\x24"s},
        {*renamed, u"A", true, "A"},        {*renamed, u"B", false, ""},
    };
    for (const auto& row : rows) {
        std::string bytes;
        EXPECT_EQ(row.font.Encode(row.text, bytes), row.can) << base::EncodeUtf8(row.text);
        // After a refusal the contents of bytes do not matter.
        EXPECT_EQ(row.can ? bytes : "", row.bytes);
    }
}

TEST(PageFont, BrokenDictionariesGiveASubstitute) {
    // Entries that are missing or of the wrong type must not keep a font from loading. What the
    // codes hold is left open; there only have to be some.
    for (const char* text : {"<<>>", "<</Subtype/Type0>>", "<</Subtype/Type3>>",
                             "<</Subtype/Type1/Widths 5/Encoding[1]/FontDescriptor 7>>",
                             "<</Subtype/Type0/DescendantFonts[3]/Encoding 4>>"}) {
        const auto font = Load(text);
        std::vector<TextCode> codes;
        font->Decode("ABC", codes);
        EXPECT_FALSE(codes.empty()) << text;
    }
    EXPECT_EQ(TextOf(*PageFont::Load(ObjectSource(), {}), "A"), "A");
}

}  // namespace
