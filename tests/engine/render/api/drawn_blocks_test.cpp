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

PageSheet SheetOf(const OpenedPdf& opened) {
    PageSheet sheet;
    EXPECT_EQ(pdfReadSheet(opened.document, 1, &sheet), -1);
    return sheet;
}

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
    const PageSheet sheet = SheetOf(opened);
    EXPECT_EQ(WordsOf(sheet), u"Words");
    EXPECT_TRUE(sheet.comments.empty() && sheet.pictures.empty());
}

}  // namespace tavro
