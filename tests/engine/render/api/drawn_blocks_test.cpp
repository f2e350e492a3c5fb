/*
 * Reads one-page PDFs that are built in memory and checks what a page yields beside its words:
 * pictures, comments, grounds and rules. Opened makes the document from a content stream and
 * further entries of the page, SheetOf reads its only page into a PageSheet, and WordsOf joins the
 * words of that sheet to compare them. A sheet shows the document as it was when it was read, so a
 * test that changes the document has to read it again.
 */
#include <gtest/gtest.h>

#include "engine/api/loose_annotations.h"
#include "engine/api/page_blocks.h"
#include "opened_pdf.h"
#include "small_pdf.h"

// What a page draws beside its text, and what becomes of it in a document to work in.
namespace tavro {
namespace {

std::string Text(double x, double y, const std::string& text, int size = 10) {
    return "BT /F " + std::to_string(size) + " Tf " + std::to_string(x) + ' ' + std::to_string(y) + " Td (" + text +
           ") Tj ET\n";
}

// The calls of the API return -1 when they succeed. The check is an EXPECT because ASSERT can't be
// used in a function that returns a value: after a failed read the test goes on with whatever the
// sheet holds.
PageSheet SheetOf(const OpenedPdf& opened) {
    PageSheet sheet;
    EXPECT_EQ(pdfReadSheet(opened.document, 1, &sheet), -1);
    return sheet;
}

// The objects are referred to by their places in this list: 3 is the page, 4 its font and 5 its
// content, so a new one belongs at the end. The entries go into the dictionary of the page itself,
// which is how a test adds annotations.
OpenedPdf Opened(const std::string& content, const std::string& entries = {}) {
    return OpenedPdf(SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                               "<</Type/Page/Parent 2 0 R/MediaBox[0 0 500 700]/Contents 5 0 R/Resources<</Font<</F 4 "
                               "0 R>>>>" +
                                   entries + ">>",
                               "<</Type/Font/Subtype/Type1/BaseFont/Courier>>", PdfStreamText(content)}));
}

std::u16string WordsOf(const PageSheet& sheet) {
    std::u16string text;
    for (const SheetWord& word : sheet.words)
        text += (text.empty() ? u"" : u" ") + sheet.text.substr(word.start, word.end - word.start);
    return text;
}

}  // namespace

TEST(DrawnBlocks, CommentsMayReachAnywhere) {
    // The first right edge is beyond 32 bits, the second box beyond what a float holds, and the
    // third close to the largest number of 64 bits. Turned into whole numbers too early, they
    // would overflow.
    for (const char* box : {"100 100 20000000000 200", "-1e300 -1e300 1e300 1e300", "9e18 9e18 9.1e18 9.1e18"}) {
        const OpenedPdf opened =
            Opened(Text(72, 600, "Words"), "/Annots[<</Subtype/Square/C[1 0 0]/Rect[" + std::string(box) + "]>>]");
        for (const SheetPicture& picture : SheetOf(opened).pictures) {
            EXPECT_GE(picture.box.x0, 0) << box;
            EXPECT_LE(picture.box.x1, 500) << box;
        }
    }
}

TEST(DrawnBlocks, HiddenCommentsStayHidden) {
    const OpenedPdf opened = Opened(Text(72, 600, "Words"),
                                    "/Annots[<</Subtype/FreeText/DA(/Helv 12 Tf 0 g)/Contents(PRIVATE)/Rect[72 300 200 "
                                    "330]>><</Subtype/Square/C[1 0 0]/Contents(a remark)/Rect[72 100 200 130]>>]");
    EXPECT_EQ(WordsOf(SheetOf(opened)), u"Words PRIVATE");
    EXPECT_EQ(SheetOf(opened).comments.size(), 1u);
    ASSERT_EQ(pdfHideComments(opened.document, 1), -1);
    // Hiding changes the open document, so the page has to be read a second time; the checks above
    // need the comments that are gone now.
    const PageSheet sheet = SheetOf(opened);
    EXPECT_EQ(WordsOf(sheet), u"Words");
    EXPECT_TRUE(sheet.comments.empty() && sheet.pictures.empty());
}

// A scan, a letterhead: what is typed on it stays text, and the picture is behind that.
TEST(DrawnBlocks, APictureOfThePageStaysBehindItsWords) {
    const std::string picture = "q 500 0 0 700 0 0 cm BI /W 1 /H 1 /CS /G /BPC 8 ID x EI Q\n";
    const OpenedPdf typed = Opened(picture + Text(72, 600, "Typed"));
    std::vector<PageSheet> sheets{SheetOf(typed)};
    ASSERT_EQ(sheets[0].grounds.size(), 1u);
    EXPECT_TRUE(sheets[0].grounds[0].isPage && sheets[0].pictures.empty());
    std::string file;
    EXPECT_EQ(pdfWriteSheetGround(typed.document, sheets[0], sheets[0].grounds[0], {}, &file), -1);
    EXPECT_FALSE(file.empty());
    const DocumentBlocks blocks = ArrangeSheets(std::move(sheets));
    const auto& text = std::get<ParagraphBlock>(blocks.sections.at(0).blocks.at(0));
    EXPECT_EQ(text.pieces.at(0).text, u"Typed");
    EXPECT_TRUE(text.grounds.size() == 1 && text.grounds[0].isOnPaper);

    // A stamp is a picture itself.
    const OpenedPdf stamped = Opened(picture, "/Annots[<</Subtype/Stamp/Name/Draft/Rect[72 100 200 130]>>]");
    EXPECT_EQ(SheetOf(stamped).look, PageSheet::Look::Scan);
}

TEST(DrawnBlocks, AWatermarkIsInNoSentence) {
    std::string lines;
    for (int i = 0; i < 12; ++i) lines += Text(72, 600 - 14 * i, "some words of a line that goes on");
    const std::string mark = "BT /F 60 Tf 0.8 0.6 -0.6 0.8 120 400 Tm (DRAFT) Tj ET\n";
    for (const bool isTagged : {false, true}) {
        const OpenedPdf opened =
            Opened(lines + (isTagged ? "/Artifact <</Subtype/Watermark>> BDC " + mark + " EMC" : mark));
        const PageSheet sheet = SheetOf(opened);
        EXPECT_EQ(WordsOf(sheet).find(u"DRAFT"), std::u16string::npos);
        ASSERT_EQ(sheet.grounds.size(), 1u);
        EXPECT_EQ(sheet.grounds[0].watermark.text, u"DRAFT");
        // The matrix turns the word by atan(0.6 / 0.8), 36.9 degrees upwards, which is negative
        // here. The width is that along the word: 5 letters of 0.6 times 60 are 180 points,
        // however the word is turned.
        EXPECT_NEAR(sheet.grounds[0].watermark.angle, -36.9, 0.1);
        EXPECT_NEAR(sheet.grounds[0].box.Width(), 5 * 36, 1);
    }
}

TEST(DrawnBlocks, InkThatNobodySeesIsNone) {
    const std::string text = Text(72, 600, "Words");
    const struct {
        const char *what, *content;
        size_t rules;
    } cases[] = {{"white on paper", "1 g 72 590 200 0.5 re f", 0},
                 {"a white stroke", "1 G 72 590 m 272 590 l S", 0},
                 {"white on blue", "0 0 1 rg 50 500 300 200 re f 1 g 72 590 200 0.5 re f", 1},
                 {"blue on blue", "0 0 1 rg 50 500 300 200 re f 72 590 200 0.5 re f", 0},
                 {"black", "72 590 200 0.5 re f", 1}};
    for (const auto& c : cases) {
        // Black is set again behind each drawing, or the words would be written in its last colour
        // and could be unseen themselves.
        const OpenedPdf opened = Opened(c.content + std::string(" 0 g\n") + text);
        EXPECT_EQ(SheetOf(opened).rules.size(), c.rules) << c.what;
    }
}

}  // namespace tavro
