/*
 * Reads one page from a small file in memory and checks its content, its geometry and what it
 * inherits from its parent node.
 */
#include "engine/document/pages/page_content.h"

#include <gtest/gtest.h>

namespace tavro {
namespace {

TEST(PageContent, ReadsAPageAsItIsShown) {
    const std::string bytes =
        "%PDF-1.6\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj 2 0 obj<</Type/Pages/Count 1/Kids[3 0 R]/Rotate -90"
        "/CropBox[10 10 110 5000]/Resources<</A 1>>>>endobj 3 0 obj<</Type/Page/MediaBox[0 0 200 5 0 R]/UserUnit 2"
        "/Contents 4 0 R>>endobj 4 0 obj<</Length 1>>stream\nq\nendstream endobj 5 0 obj 210.0 endobj";
    PdfParserContext file(NewMemoryPdfStreamFromString(bytes), "", 0);
    PageContent page;
    ASSERT_TRUE(ReadPageContent(file, 0, page));
    EXPECT_EQ(page.content, "q");
    EXPECT_TRUE(page.resources->Has("A"));
    EXPECT_EQ(page.geometry.Rotate(), 270);
    // The crop box is cut to the media box, whose top is the 210.0 of object 5. That leaves 100 by
    // 200, turned to 200 by 100 and doubled by UserUnit 2.
    EXPECT_EQ(page.geometry.VisibleBox(), (Rect{10, 10, 110, 210}));
    EXPECT_EQ(page.geometry.Width(), 400);
    EXPECT_EQ(page.geometry.Height(), 200);
    EXPECT_FALSE(ReadPageContent(file, 1, page));
}

}  // namespace
}  // namespace tavro
