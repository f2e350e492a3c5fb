/*
 * Checks that signs whose glyphs hang below their baseline are read with the text line they reach
 * into. The helpers build a small Type 1 font, encrypt it and embed it in a form on a page. The
 * tests then compare the page's joined text, and once the quads around it, with what a reader
 * sees.
 */
#include <gtest/gtest.h>

#include "engine/content/finding/text_selection.h"
#include "text_page.h"

namespace tavro {
namespace {

// Each byte is XORed with the high byte of the key, and the result feeds the next key, so the
// bytes depend on their order. The four zeros in front are filler that a font reader drops.
std::string Encrypted(const std::string& text, uint16_t key) {
    std::string result;
    for (const char c : "0000" + text) {
        const auto cipher = static_cast<uint8_t>(static_cast<uint8_t>(c) ^ key >> 8);
        key = static_cast<uint16_t>((cipher + key) * 52845 + 22719);
        result += static_cast<char>(cipher);
    }
    return result;
}

// A font program whose signs are boxes below the baseline, as deep as given, named as those of TeX are.
std::string FontOfSigns(const std::vector<std::pair<std::string, int>>& signs) {
    // A charstring number as 0xFF and four bytes, highest first: -1160 becomes FF FF FF FB 78.
    const auto number = [](int value) {
        std::string bytes = "\xFF";
        for (int shift = 24; shift >= 0; shift -= 8) bytes += static_cast<char>(value >> shift);
        return bytes;
    };
    std::string encoding, glyphs;
    for (size_t i = 0; i < signs.size(); ++i) {
        const auto& [name, depth] = signs[i];
        encoding += "dup " + std::to_string(65 + i) + " /" + name + " put\n";
        // Sets the width to 500, then draws a box from x 100 to 400 and from the baseline down to
        // -depth.
        const std::string drawing = Encrypted(number(0) + number(500) + "\x0D" + number(100) + "\x16" + number(300) +
                                                  "\x06" + number(-depth) + "\x07" + number(-300) + "\x06\x09\x0E",
                                              4330);
        // The length counts the encrypted bytes with their filler, since RD reads binary data by
        // count.
        glyphs += "/" + name + " " + std::to_string(drawing.size()) + " RD " + drawing + " ND\n";
    }
    // The glyphs, already encrypted one by one, are encrypted again with all that follows eexec;
    // the encoding stays readable.
    return "%!PS-AdobeFont-1.0: Signs\n/FontMatrix [0.001 0 0 0.001 0 0] def\n/Encoding 256 array\n" + encoding +
           "readonly def\ncurrentfile eexec\n" +
           Encrypted("dup /Private 8 dict dup begin\n/lenIV 4 def\n/CharStrings " + std::to_string(signs.size()) +
                         " dict dup begin\n" + glyphs + "end\nend\n",
                     55665);
}

// Its font /S has high brackets at A and B, a part of a high stroke at C, and no character at D.
TextPage PageWithSigns(const std::string& content) {
    const std::string program = FontOfSigns({{"parenleftbig", 1160}, {"parenrightbig", 1160}, {"vextendsingle", 600}});
    // The objects are numbered from 9 in this order, which the references to 10, 11 and 12 rely
    // on.
    return TextPage("/Fm Do",
                    {PdfStreamText(content, "/Subtype/Form/BBox[0 0 600 800]/Resources<</Font<</F1 5 0 R/S 10 0 R>>>>"),
                     "<</Type/Font/Subtype/Type1/BaseFont/Signs/FirstChar 65/Widths[500 500 500]/ToUnicode 12 0 R"
                     "/FontDescriptor<</Type/FontDescriptor/FontName/Signs/Flags 4/FontFile 11 0 R>>>>",
                     PdfStreamText(program),
                     PdfStreamText("4 beginbfchar <41> <0028> <42> <0029> <43> <007C> <44> <0000> endbfchar")},
                    "/XObject<</Fm 9 0 R>>");
}

TEST(HangingSigns, BelongToTheLineThatTheyHangIntoWithTheirText) {
    // At 10 points a bracket set at 708.3 hangs 11.6 down to 696.7. The strokes start at 708.5 and
    // 702.5, each 6 deep, so they meet.
    const TextPage page = PageWithSigns(
        "BT /F1 10 Tf 50 712 Td (above) Tj ET "
        "BT /F1 10 Tf 50 700 Td (f) Tj /S 10 Tf 5 8.3 Td (A) Tj /F1 10 Tf 5 -8.3 Td (x) Tj /S 10 Tf 5 8.3 Td (B) Tj "
        "8 0.2 Td (C) Tj 0 -6 Td (C) Tj /F1 10 Tf 5 -2.5 Td (y) Tj ET");
    EXPECT_EQ(page.Flow(), "above\nf(x) |y");  // a high stroke is made of two

    const TextFlow flow = JoinTextRuns(*page.text, ReadableRuns(*page.text));
    // Skips "above" and its line break, six units.
    const std::vector<TextQuad> marks = QuadsOf(*page.text, RunPartsOf(std::span(flow.places).subspan(6)));
    ASSERT_EQ(marks.size(), 1U);
    EXPECT_NEAR(marks[0].topLeft.y, 708, 3);
    EXPECT_NEAR(marks[0].bottomLeft.y, 697, 2);
}

TEST(HangingSigns, PartsOfAStrokeMayHaveFurtherGlyphs) {
    for (const std::string part : {"(CD) Tj", "/Span<</ActualText(|)>> BDC (CC) Tj EMC"}) {
        const TextPage page =
            PageWithSigns("BT /S 10 Tf 50 700 Td " + part + " 0 -6 Td " + part + " /F1 10 Tf 20 -2.5 Td (y) Tj ET");
        EXPECT_EQ(page.Flow(), "| y") << part;
    }
}

TEST(HangingSigns, NegatedSignsAreFoundAsTheyAreTyped) {
    // The slash has no width, so the equals sign is drawn over it, yet the text has the mark
    // behind its base.
    const TextPage page("/Fm Do",
                        {PdfStreamText("BT /F1 10 Tf 50 700 Td (a ) Tj /S 10 Tf (A) Tj /F1 10 Tf (= b) Tj ET",
                                       "/Subtype/Form/BBox[0 0 600 800]/Resources<</Font<</F1 5 0 R/S 10 0 R>>>>"),
                         "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/FirstChar "
                         "65/Widths[0]/Encoding<</Differences[65/negationslash]>>>>"},
                        "/XObject<</Fm 9 0 R>>");
    EXPECT_EQ(page.Flow(), "a =\u0338 b");
}

}  // namespace
}  // namespace tavro
