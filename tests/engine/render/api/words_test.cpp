/*
 * Checks how a page is split into words with their left and right ends, which invisible texts can
 * be deleted, and what is counted on a page. Each test puts a short content stream into the same
 * small PDF and opens it. pdfReadShownPage then serves in two ways: with a callback it hands over
 * the words one by one, with a record it fills in the counts. The calls answer -1 on success and 0
 * if there was nothing to do or no such page.
 */
#include "engine/api/words.h"

#include <gtest/gtest.h>

#include <cmath>

#include "opened_pdf.h"
#include "platform/base/text.h"
#include "small_pdf.h"

namespace tavro {
namespace {

// A page with the font /F1, in which letters are 6 points wide, /F2, which knows no characters, and /F3, in which
// blanks are none.
std::string PageWith(const std::string& content, const std::string& entries = "") {
    // References go by the place in this list, from 1. The forms 10 and 11 have no resources of
    // their own and rely on /F1 and /I of the page. Both show text in mode 3, which is invisible,
    // but 11 also draws a picture.
    return SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Contents 4 0 R/Resources<</Font<</F1 5 0 R/F2 6 0 R/F3 8 0 "
         "R>>/XObject<</I 7 0 R/Hidden 10 0 R/Mixed 11 0 R>>>>" +
             entries + ">>",
         PdfStreamText(content), "<</Type/Font/Subtype/Type1/BaseFont/Courier>>",
         "<</Type/Font/Subtype/TrueType/BaseFont/ABCDEF+Own/FirstChar 1/LastChar 3/Widths[500 500 500]"
         "/FontDescriptor<</Type/FontDescriptor/FontName/ABCDEF+Own/Flags 4>>>>",
         PdfStreamText("\xFF", "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray"),
         "<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode 9 0 R>>",
         PdfStreamText("4 beginbfchar <20> <0000> <21> <0009> <2D> <0000> <61> <0061> endbfchar"),
         PdfStreamText("BT 3 Tr /F1 10 Tf 100 600 Td (form) Tj ET", "/Subtype/Form/BBox[0 0 600 800]"),
         PdfStreamText("BT 3 Tr /F1 10 Tf 100 500 Td (kept) Tj ET /I Do", "/Subtype/Form/BBox[0 0 600 800]")});
}

// "word left-right", rounded; "+" in front of those behind a blank.
std::string Words(const OpenedPdf& opened) {
    std::string words;
    // The lambda captures nothing, so that it can be passed as a plain function; the string it
    // adds to arrives as target.
    const auto add = [](void* target, const TShownWord* word) {
        const auto whole = [](double value) { return std::to_string(std::lround(value)); };
        *static_cast<std::string*>(target) += (word->followsBlank ? "+" : "") +
                                              base::Utf16ToUtf8(word->text, static_cast<uint32_t>(word->length)) + ' ' +
                                              whole(word->startX) + '-' + whole(word->endX) + "; ";
    };
    EXPECT_EQ(pdfReadShownPage(opened.document, 1, nullptr, add, &words), -1);
    return words;
}

std::string Words(const std::string& file) {
    return Words(OpenedPdf(file));
}

std::string Text(const std::string& shown) {
    return "BT /F1 10 Tf 100 700 Td " + shown + " ET ";
}

TEST(ShownWords, StandWhereTheirLettersDo) {
    // Letters are 6 wide from x = 100. With 12 Tc the "a" starts at 100 + 6 + 12 = 118, and the
    // gap counts as a blank though the string has none. With 20 Tw "12.5" starts at 106 + 6 + 20 =
    // 132. A new line alone sets no "+". Five dots make a word of their own, while three stay with
    // "so".
    const struct {
        const char *what, *shown, *words;
    } cases[] = {
        {"blanks", "( one  two ) Tj", "one 106-124; +two 136-154; "},
        {"in pieces", "(o) Tj (ne) Tj", "one 100-118; "},
        {"gaps by character spacing", "12 Tc (ya) Tj", "y 100-106; +a 118-124; "},
        {"gaps within a string, by word spacing", "20 Tw (A 12.5) Tj", "A 100-106; +12.5 132-156; "},
        {"on two lines", "(a) Tj 0 -14 Td (b) Tj", "a 100-106; b 100-106; "},
        {"a leader", "(Tea.....7 and so...) Tj",
         "Tea 100-118; ..... 118-148; 7 148-154; +and 160-178; +so... 184-214; "},
    };
    for (const auto& [what, shown, words] : cases) EXPECT_EQ(Words(PageWith(Text(shown))), words) << what;
}

TEST(ShownWords, ThoseOfAnnotationsAreAmongThem) {
    // The annotation has no appearance stream, so its word comes from /Contents. Just the first 15
    // characters are compared, which end with the word of the page.
    EXPECT_EQ(Words(PageWith(Text("(Name:) Tj"),
                             "/Annots[<</Subtype/FreeText/Rect[200 700 300 720]/DA(/Cour 10 Tf 0 g)/Contents(Ann)>>]"))
                  .substr(0, 15),
              "Name: 100-130; ");
    // The word must start at 200 or a little behind, within the rectangle.
    EXPECT_NE(Words(PageWith("",
                             "/Annots[<</Subtype/FreeText/Rect[200 700 300 720]/DA(/Cour 10 Tf 0 g)"
                             "/Contents(Ann)>>]"))
                  .find("Ann 2"),
              std::string::npos);
}

TEST(ShownWords, OnlyInvisibleOnesAreDeleted) {
    // What is seen stays where it is, also behind such a text and below the same word.
    const OpenedPdf opened(PageWith(Text("(one ) Tj 3 Tr (two ) Tj 0 Tr (three) Tj") + "/Hidden Do /Mixed Do " +
                                    "BT /F1 10 Tf 3 Tr 1 0 0 1 100 700 Tm (one ) Tj ET"));
    EXPECT_EQ(pdfDeleteInvisibleText(opened.document, 1), -1);
    // "two " took up 4 * 6 = 24 points, and "three" still starts at 148. "kept" remains because
    // its form also draws a picture; words are reported even if they are invisible.
    EXPECT_EQ(Words(opened), "one 100-118; +three 148-178; kept 100-124; ");
    EXPECT_EQ(pdfDeleteInvisibleText(opened.document, 1), 0);

    // A picture hides "below", and only the beginning of the next line.
    const OpenedPdf scan(PageWith(Text("(below) Tj 0 -20 Td (partly seen) Tj") + "q 50 0 0 100 90 650 cm /I Do Q"));
    EXPECT_EQ(pdfDeleteInvisibleText(scan.document, 1), -1);
    EXPECT_EQ(Words(scan), "partly 100-136; +seen 142-166; ");
}

TEST(ShownPages, TellWhatTheyHave) {
    const struct {
        std::string content;
        TShownPage facts;
    } cases[] = {
        {Text("(a b) Tj") + "0 0 m 600 0 l S 50 50 200 1 re f 20 20 100 100 re W n", {2, 0, 0}},
        {"20 20 100 100 re f", {0, 0, 1}},
        {"20 20 m 100 100 l S", {0, 0, 1}},
        {"20 20 m 30 30 40 40 50 20 c S", {0, 0, 1}},
        {"/I Do", {0, 0, 1}},
        {Text("(a) Tj /F2 10 Tf (\\1\\2\\3) Tj"), {4, 3, 0}},
        {Text("/F3 10 Tf (a a!a) Tj"), {3, 0, 0}},  // blanks that are U+0000 and a tab
        {Text("/F3 10 Tf (a--a) Tj"), {2, 0, 0}},   // what stretches Arabic words has no character
    };
    for (const auto& [content, expected] : cases) {
        const OpenedPdf opened(PageWith(content));
        TShownPage facts{};
        ASSERT_EQ(pdfReadShownPage(opened.document, 1, &facts, nullptr, nullptr), -1);
        EXPECT_EQ(facts.glyphs, expected.glyphs) << content;
        EXPECT_EQ(facts.unreadable, expected.unreadable) << content;
        EXPECT_EQ(facts.hasGraphics, expected.hasGraphics) << content;
        EXPECT_EQ(pdfReadShownPage(opened.document, 2, &facts, nullptr, nullptr), 0);
    }
}

}  // namespace
}  // namespace tavro
