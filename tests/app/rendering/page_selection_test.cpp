#include <gtest/gtest.h>

#include "app/rendering/page_objects.h"
#include "app/rendering/page_text.h"
#include "opened_pdf.h"
#include "small_pdf.h"

namespace rireriredor {
namespace {

// Two pages with the same two columns of two lines; the second one is turned, with its text running upwards.
std::string Columns() {
    const std::string text =
        "BT /F1 10 Tf 20 70 Td (left one) Tj 0 -20 Td (left two) Tj ET BT /F1 10 Tf 120 70 Td (right one) Tj "
        "0 -20 Td (right two) Tj ET";
    const std::string page = "<</Type/Page/Parent 2 0 R/Resources<</Font<</F1 5 0 R>>>>";
    return SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2>>",
                     page + "/MediaBox[0 0 200 100]/Contents 6 0 R>>",
                     page + "/MediaBox[0 0 100 200]/Rotate 90/Contents 7 0 R>>",
                     "<</Type/Font/Subtype/Type1/BaseFont/Courier>>", PdfStreamText(text),
                     PdfStreamText("0 1 -1 0 100 0 cm " + text)});
}

struct Text {
    explicit Text(const std::string& file) : pdf(file) { ForgetPageText(); }
    ~Text() { ForgetPageText(); }
    OpenedPdf pdf;
};

TEST(PageSelection, FollowsTheTextAndNotThePage) {
    const Text text(Columns());
    std::vector<SelectionRect> rects;
    // From behind "left" on the first line to behind "left" on the second: the column on the right is left alone.
    ASSERT_TRUE(SelectionRects(text.pdf.document, {1, 44, 73}, {1, 44, 53}, &rects));
    ASSERT_EQ(rects.size(), 2u);
    EXPECT_NEAR(rects[0].minX, 44, 0.1);
    EXPECT_NEAR(rects[0].maxX, 68, 0.1);
    EXPECT_LT(rects[0].minY, 70);
    EXPECT_GT(rects[0].maxY, 75);
    EXPECT_NEAR(rects[1].minX, 20, 0.1);
    EXPECT_NEAR(rects[1].maxX, 44, 0.1);

    rects.clear();
    ASSERT_TRUE(SelectionRects(text.pdf.document, {2, 27, 44}, {2, 47, 44}, &rects));  // the same, on its side
    ASSERT_EQ(rects.size(), 2u);
    EXPECT_NEAR(rects[0].minY, 44, 0.1);
    EXPECT_NEAR(rects[0].maxY, 68, 0.1);
    EXPECT_NEAR(rects[1].maxY, 44, 0.1);
}

TEST(PageText, BlocksStandApart) {
    const auto blocks = [](const std::string& content) {
        const std::string page =
            "<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 800]/Contents 5 0 R"
            "/Resources<</Font<</F1 4 0 R>>>>>>";
        const Text text(SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>", page,
                                  "<</Type/Font/Subtype/Type1/BaseFont/Courier>>",
                                  PdfStreamText("BT /F1 10 Tf 20 700 Td " + content + " ET")}));
        return PageText(text.pdf.document, 1).Blocks();
    };
    // In single and in double spacing.
    EXPECT_EQ(blocks("(1 Rivers) Tj 0 -24 Td (one) Tj 0 -12 Td (two) Tj 0 -12 Td (three) Tj 0 -12 Td (four) Tj"),
              u"1 Rivers\n\none\ntwo\nthree\nfour");
    EXPECT_EQ(blocks("(one) Tj 0 -24 Td (two) Tj 0 -24 Td (three) Tj 0 -40 Td (1 a note) Tj"),
              u"one\ntwo\nthree\n\n1 a note");
    EXPECT_EQ(blocks(""), u"");
}

TEST(PageSelection, GoesOnOverPages) {
    const Text text(Columns());
    std::vector<SelectionRect> rects;
    ASSERT_TRUE(SelectionRects(text.pdf.document, {1, 157, 53}, {2, 1e9f, -1e9f}, &rects));
    ASSERT_FALSE(rects.empty());
    EXPECT_EQ(rects[0].page, 1);  // "two" of the last line
    EXPECT_NEAR(rects[0].minX, 156, 0.1);
    EXPECT_EQ(rects.size() - 1, PageLineBoxes(text.pdf.document, 2).size());
    EXPECT_FALSE(SelectionRects(text.pdf.document, {2, 0, 0}, {1, 0, 0}, &rects));
    EXPECT_FALSE(SelectionRects(text.pdf.document, {3, 0, 0}, {3, 9, 9}, &rects));
}

TEST(PageObjects, AFormHasTheBoxOfWhatItPaints) {
    const struct {
        const char *content, *entries, *box;
    } cases[] = {
        {"10 20 30 40 re f 0 0 900 900 re n", "/BBox[0 0 999 999]", "120 140 180 220"},
        {"0 0 m 900 900 l S", "/BBox[50 40 0 10]/Matrix[0 1 -1 0 50 0]", "120 100 180 200"},
        {"q 5 5 10 10 re W n /S sh Q 20 5 m 30 5 l S", "/BBox[0 0 999 999]", "110 110 160 130"},
        {"q 10 0 0 5 5 0 cm /I Do Q 1 0 0 1 0 50 cm /Inner Do", "/BBox[0 0 999 999]", "100 100 130 220"},
        {"BT /F1 10 Tf 0 10 Td (abc) Tj ET", "/BBox[0 0 999 999]", "100 117 136 133"},
        {"", "/BBox[0 0 999 999]", "not listed"},
    };
    for (const auto& c : cases) {
        const OpenedPdf pdf(
            SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                      "<</Type/Page/Parent 2 0 R/MediaBox[0 0 500 500]/Contents 4 0 R/Resources<</Font<</F1 5 0 R>>"
                      "/XObject<</I 6 0 R/Form 7 0 R/Inner 8 0 R>>>>>>",
                      PdfStreamText("2 0 0 2 100 100 cm /Form Do"), "<</Type/Font/Subtype/Type1/BaseFont/Courier>>",
                      PdfStreamText("x", "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray"),
                      PdfStreamText(c.content, std::string("/Subtype/Form") + c.entries),
                      PdfStreamText("-9 -9 99 99 re f", "/Subtype/Form/BBox[0 0 10 10]")}));
        PageObjectList list;
        ASSERT_TRUE(LoadPageObjects(pdf.document, list, 1, 0));
        char box[100] = "not listed";
        for (const PageObject& o : list.objects) {
            std::snprintf(box, sizeof box, "%.0f %.0f %.0f %.0f", o.minX, o.minY, o.maxX, o.maxY);
        }
        EXPECT_STREQ(box, c.box) << c.content;
    }
}

TEST(PageObjects, AreListedWithTheirPlacesAndMoved) {
    const std::string file =
        SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                  "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Resources<</Font<</F1 5 0 R>>/XObject<</I 6 0 R>>>>"
                  "/Contents 4 0 R>>",
                  PdfStreamText("q 2 0 0 2 10 20 cm 0 0 10 5 re f Q q 0 30 -40 0 100 50 cm /I Do Q "
                                "BT /F1 10 Tf 20 150 Td (abc) Tj [-500] TJ ET 0 0 m f"),
                  "<</Type/Font/Subtype/Type1/BaseFont/Courier>>",
                  PdfStreamText("x", "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray")});
    const OpenedPdf pdf(file);
    PageObjectList list;
    ASSERT_TRUE(LoadPageObjects(pdf.document, list, 1, 0));
    ASSERT_EQ(list.objects.size(), 3u);
    const auto box = [&](size_t i) {
        const PageObject& o = list.objects[i];
        return std::vector<int>{static_cast<int>(o.minX), static_cast<int>(o.minY), static_cast<int>(o.maxX),
                                static_cast<int>(o.maxY)};
    };
    EXPECT_EQ(box(0), (std::vector<int>{10, 20, 30, 30}));
    EXPECT_EQ(box(1), (std::vector<int>{60, 50, 100, 80}));
    EXPECT_NEAR(list.objects[1].angle, 90, 0.01);
    EXPECT_EQ(list.objects[2].kind, PageObjectKind::Text);
    EXPECT_NEAR(list.objects[2].maxX, 38, 0.1);

    ASSERT_TRUE(MovePageObject(pdf.document, list, PageObjectKind::Path, 1, 5, -10, 0));
    EXPECT_EQ(box(0), (std::vector<int>{15, 10, 35, 20}));
    EXPECT_EQ(box(1), (std::vector<int>{60, 50, 100, 80}));
    EXPECT_FALSE(MovePageObject(pdf.document, list, PageObjectKind::Image, 2, 1, 1, 0));
    ASSERT_TRUE(LoadPageObjects(pdf.document, list, 1, 2));
    EXPECT_EQ(list.objects.size(), 1u);
    EXPECT_FALSE(LoadPageObjects(pdf.document, list, 2, 0));
}

}  // namespace
}  // namespace rireriredor
