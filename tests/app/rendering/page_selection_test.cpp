/*
 * Tests text selection, the splitting of page text into blocks, and the listing, moving and
 * clicking of page objects. Small PDFs are put together from strings, opened, and queried through
 * the functions under test, with results compared in page coordinates. SmallPdf is given the
 * objects in the order of their numbers, so a reference such as 5 0 R means the fifth string, and
 * inserting one shifts those behind it. Expected text widths rest on Courier, whose characters are
 * all 0.6 of the font size wide: 6 points at size 10.
 */
#include <gtest/gtest.h>

#include "app/rendering/page_objects.h"
#include "app/rendering/page_text.h"
#include "engine/api/page_objects.h"
#include "engine/api/text.h"
#include "opened_pdf.h"
#include "small_pdf.h"

namespace rireriredor {
namespace {

// Two pages with the same two columns of two lines; the second one is turned, with its text running upwards.
std::string Columns() {
    // The lines of a column have their baselines at 70 and 50, and the columns start at 20 and
    // 120. The text is drawn column by column, so "left two" comes before "right one" in the
    // content.
    const std::string text =
        "BT /F1 10 Tf 20 70 Td (left one) Tj 0 -20 Td (left two) Tj ET BT /F1 10 Tf 120 70 Td (right one) Tj "
        "0 -20 Td (right two) Tj ET";
    // Left open on purpose: the two pages add their own box, rotation and contents before closing
    // the dictionary.
    const std::string page = "<</Type/Page/Parent 2 0 R/Resources<</Font<</F1 5 0 R>>>>";
    return SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2>>",
                     page + "/MediaBox[0 0 200 100]/Contents 6 0 R>>",
                     page + "/MediaBox[0 0 100 200]/Rotate 90/Contents 7 0 R>>",
                     "<</Type/Font/Subtype/Type1/BaseFont/Courier>>", PdfStreamText(text),
                     PdfStreamText("0 1 -1 0 100 0 cm " + text)});
}

// Opens a document with no page text kept from an earlier test. The destructor's body runs before
// pdf is destroyed, so the text is dropped while the document is still open.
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
    // This has to be an ASSERT, since the lines below index into the vector.
    ASSERT_EQ(rects.size(), 2u);
    // The word "left" ends at 20 + 4 * 6 = 44 and the whole line at 20 + 8 * 6 = 68. The second
    // line is taken from its start at 20 up to 44.
    EXPECT_NEAR(rects[0].minX, 44, 0.1);
    EXPECT_NEAR(rects[0].maxX, 68, 0.1);
    EXPECT_LT(rects[0].minY, 70);
    EXPECT_GT(rects[0].maxY, 75);
    EXPECT_NEAR(rects[1].minX, 20, 0.1);
    EXPECT_NEAR(rects[1].maxX, 44, 0.1);

    rects.clear();
    // The second page's matrix sends (x, y) to (100 - y, x), so the points (44, 73) and (44, 53)
    // become (27, 44) and (47, 44). Extents along the line are now found in y.
    ASSERT_TRUE(SelectionRects(text.pdf.document, {2, 27, 44}, {2, 47, 44}, &rects));  // the same, on its side
    ASSERT_EQ(rects.size(), 2u);
    EXPECT_NEAR(rects[0].minY, 44, 0.1);
    EXPECT_NEAR(rects[0].maxY, 68, 0.1);
    EXPECT_NEAR(rects[1].maxY, 44, 0.1);
}

TEST(PageText, BlocksStandApart) {
    // Sets the content as one Courier text starting at 20 700 and returns the blocks of the page.
    // The Td steps in the content are the distances between baselines.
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
    // In "right two" the last word begins at 120 + 6 * 6 = 156, and 157 is still in the left half
    // of its first letter. The end point lies far outside page 2, so that all of its lines are
    // taken.
    ASSERT_TRUE(SelectionRects(text.pdf.document, {1, 157, 53}, {2, 1e9f, -1e9f}, &rects));
    ASSERT_FALSE(rects.empty());
    EXPECT_EQ(rects[0].page, 1);  // "two" of the last line
    EXPECT_NEAR(rects[0].minX, 156, 0.1);
    EXPECT_EQ(rects.size() - 1, PageLineBoxes(text.pdf.document, 2).size());
    // A range that ends on an earlier page than it starts is refused, and so is a page the
    // document does not have.
    EXPECT_FALSE(SelectionRects(text.pdf.document, {2, 0, 0}, {1, 0, 0}, &rects));
    EXPECT_FALSE(SelectionRects(text.pdf.document, {3, 0, 0}, {3, 9, 9}, &rects));
}

TEST(PageObjects, AFormHasTheBoxOfWhatItPaints) {
    // The box is what the form paints, cut by its BBox, in page coordinates. In the first case the
    // rectangle spans 10 to 40 and 20 to 60, and the matrix 2 0 0 2 100 100 makes that 120 to 180
    // and 140 to 220; the larger rectangle ended by n paints nothing. In the second the BBox has
    // its corners swapped and is turned by the form's Matrix before it cuts the line.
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
        // Keeps this text if the list is empty, as expected for a form that paints nothing.
        char box[100] = "not listed";
        for (const PageObject& o : list.objects) {
            std::snprintf(box, sizeof box, "%.0f %.0f %.0f %.0f", o.minX, o.minY, o.maxX, o.maxY);
        }
        EXPECT_STREQ(box, c.box) << c.content;
    }
}

TEST(PageObjects, AreListedWithTheirPlacesAndMoved) {
    // Holds a path, an image and a text. The lone TJ adjustment and the path of a single point
    // show nothing and must not be listed, which leaves 3 objects.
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
    // The matrix sends the image's unit square (x, y) to (100 - 40y, 50 + 30x): 60 to 100 across
    // and 50 to 80 up, turned by 90 degrees.
    EXPECT_EQ(box(1), (std::vector<int>{60, 50, 100, 80}));
    EXPECT_NEAR(list.objects[1].angle, 90, 0.01);
    EXPECT_EQ(list.objects[2].kind, PageObjectKind::Text);
    EXPECT_NEAR(list.objects[2].maxX, 38, 0.1);

    // The shift is in page coordinates although the path is drawn under a doubling matrix: its
    // left edge goes from 10 to 15 and not to 20. The list is loaded again before the new boxes
    // are read.
    ASSERT_TRUE(TransformPageObject(pdf.document, list, list.objects[0], tavro::Matrix::Translate(5, -10)));
    ASSERT_TRUE(LoadPageObjects(pdf.document, list, 1, 0));
    EXPECT_EQ(box(0), (std::vector<int>{15, 10, 35, 20}));
    EXPECT_EQ(box(1), (std::vector<int>{60, 50, 100, 80}));
    // The last argument selects kinds of objects, and 0 asks for all of them.
    ASSERT_TRUE(LoadPageObjects(pdf.document, list, 1, 2));
    EXPECT_EQ(list.objects.size(), 1u);
    EXPECT_FALSE(LoadPageObjects(pdf.document, list, 2, 0));
}

// Which object a click at 50 50 takes, by the order of drawing, of all objects and of texts alone; 0 for none.
TEST(PageObjects, AClickTakesWhatIsSeenAtThePoint) {
    // At size 20 a letter is 12 wide, so the word spans 30 to 90 and the click at 50 falls on its
    // second letter.
    constexpr const char* kWords = "BT /F1 20 Tf 30 44 Td (below) Tj ET ";
    // Used by two forms that set the Normal blend mode inside. Only the one with a Group entry is
    // blended as a whole with the mode set outside it.
    const std::string normal = "/Subtype/Form/BBox[0 0 90 90]/Resources<</ExtGState<</N<</BM/Normal>>>>>>";
    // Objects are numbered from 1 in drawing order. In the last case the second sign starts at 36
    // + 6 + 24 = 66, so the click lies in the gap of that row and on the letter "a", which covers
    // 46 to 52.
    const struct {
        std::string content;
        int ofAll, ofTexts;
    } cases[] = {
        {"0 0 90 90 re f 40 40 20 20 re f", 2, 0},
        {"40 40 20 20 re f 0 0 90 90 re f", 2, 0},                       // covered
        {"40 40 20 20 re f /Half gs 0 0 90 90 re f", 1, 0},              // and still seen
        {"40 40 20 20 re f 0 0 90 90 re 30 30 40 40 re f*", 1, 0},       // through a hole
        {"40 40 20 20 re f q 0 0 9 9 re W n 0 0 90 90 re f Q", 1, 0},    // a clip has cut the cover away
        {"40 40 20 20 re f 0 40 50 50 0 40 100 40 c f", 1, 0},           // beside a curve
        {"q 0 0 9 9 re W n 0 0 90 90 re f Q", 0, 0},                     // clipped itself
        {"q 0 0 9 9 re W n 0 0 90 90 re W n 40 40 20 20 re f Q", 0, 0},  // by the outer one
        {"/OC /Off BDC 40 40 20 20 re f EMC", 0, 0},
        {"/OC /On BDC 40 40 20 20 re f EMC", 1, 0},
        {"/None gs 40 40 20 20 re f", 0, 0},
        {"0 0 m 0 90 l 90 90 l 90 0 l s 1 w 48 0 m 48 90 l S", 2, 0},  // the line beside, not the frame
        {"0 0 m 0 90 l 90 90 l 90 0 l s", 1, 0},
        {"0 0 m 90 70 l S", 0, 0},  // in the line's box, and far from it
        {std::string(kWords) + "0 0 90 90 re f", 2, 0},
        {std::string(kWords) + "/Box Do", 2, 0},                     // a form that is a white box
        {std::string(kWords) + "/Marker gs /Group Do", 1, 1},        // a marker, though it sets a mode inside
        {std::string(kWords) + "/Marker gs /Full Do", 2, 0},         // which counts where it is no group
        {std::string(kWords) + "q 90 0 0 90 0 0 cm /I Do Q", 2, 1},  // as some scans have their text
        {"q 90 0 0 90 0 0 cm /I Do Q 3 Tr " + std::string(kWords), 1, 2},
        {"q 90 0 0 90 0 0 cm /I Do Q /None gs " + std::string(kWords), 1, 2},
        {"3 Tr " + std::string(kWords) + "0 Tr BT /F1 21 Tf 30 44 Td (other) Tj ET", 2, 2},
        // A row of signs whose gaps have letters in them, as equation editors write
        {"BT /F1 10 Tf 46 46 Td (ab) Tj ET BT /F1 10 Tf 36 46 Td [(=) -2400 (=)] TJ ET", 1, 1},
    };
    for (const auto& c : cases) {
        const OpenedPdf pdf(
            SmallPdf({"<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[8 0 R 9 0 R]/D<</OFF[8 0 R]>>>>>>",
                      "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                      "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Contents 4 0 R/Resources<</Font<</F1 5 0 R>>"
                      "/XObject<</I 6 0 R/Box 7 0 R/Full 10 0 R/Group 11 0 R>>"
                      "/ExtGState<</Half<</ca .5>>/None<</ca 0/CA 0>>/Marker<</BM/Multiply>>>>"
                      "/Properties<</Off 8 0 R/On 9 0 R>>>>>>",
                      PdfStreamText(c.content), "<</Type/Font/Subtype/Type1/BaseFont/Courier>>",
                      PdfStreamText("x", "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray"),
                      PdfStreamText("1 g 0 0 90 90 re f", "/Subtype/Form/BBox[0 0 90 90]"), "<</Type/OCG/Name(Off)>>",
                      "<</Type/OCG/Name(On)>>", PdfStreamText("/N gs 0 0 90 90 re f", normal),
                      PdfStreamText("/N gs 0 0 90 90 re f", normal + "/Group<</S/Transparency>>")}));
        // Returns the number of the object taken by a click at 50 50, where kinds is 0 for all and
        // 1 for texts. The 3 passed to PageObjectAt is the reach for thin things: a line at x = 48
        // is 2 away and is hit.
        const auto taken = [&](uint32_t kinds) {
            PageObjectList all, list;
            // An ASSERT can't stand here, because it returns without a value and this lambda
            // returns an int.
            EXPECT_TRUE(LoadPageObjects(pdf.document, list, 1, kinds));
            const PageObject* object = PageObjectAt(list, {50, 50}, 3);
            if (!object) return 0;
            // Objects that can't be seen are not listed, and count here all the same.
            tavro::PsrCommandList commands{};
            all.context = tavro::pdfCreatePSRContext(pdf.document, 0, 0);
            tavro::pdfPSRLoadPage(pdf.document, all.context, 0, nullptr, 1, 0, 0, &commands);
            int number = 0;
            // The record is an index into all commands of the page, so counting the painting ones
            // up to and including it gives the number. Commands of other kinds are passed over.
            for (int32_t i = 0; i <= object->record; ++i) {
                const int kind = commands.commands[i].kind;
                number += kind == tavro::kPsrPath || kind == tavro::kPsrText || kind == tavro::kPsrXObject;
            }
            return number;
        };
        EXPECT_EQ(taken(0), c.ofAll) << c.content;
        // Texts alone can give an object where the first search gives another: unseen words drawn
        // over a scanned image are 2 here, while the image is 1 above.
        EXPECT_EQ(taken(1), c.ofTexts) << c.content;
    }
}

}  // namespace
}  // namespace rireriredor
