/*
 * Draws on pages of 40 x 40 points, renders them at one pixel per point and compares the colours
 * at chosen points, written as one letter each. Picture renders when it is constructed and then
 * keeps its pixels, so a test can draw, look, change something and look again with a new Picture.
 * The fixture appends a page and leaves it open, and its tests draw on it through the C interface.
 * The tests outside the fixture start from small PDFs of their own, with annotations or imported
 * content. Calls mostly answer -1 on success and 0 on refusal.
 */
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/api/annotations.h"
#include "engine/api/contents.h"
#include "engine/api/drawing.h"
#include "engine/api/fonts.h"
#include "engine/api/picture_files.h"
#include "engine/api/render.h"
#include "engine/api/svg.h"
#include "engine/api/templates.h"
#include "engine/api/text.h"
#include "opened_pdf.h"
#include "small_pdf.h"

namespace tavro {
namespace {

// A page of 40 x 40 points, a pixel each.
class Picture {
  public:
    explicit Picture(Handle document, int32_t page = 1) {
        Handle cache = CreatePageCache(document, kPixelsRgb, 0, 0, 0);
        // The cache writes straight into pixels_, with rows of 40 * 3 bytes. It is deleted before
        // the constructor ends, so nothing refers to the vector afterwards.
        PageCacheSetTarget(cache, pixels_.data(), kSize, kSize, kSize * 3, kPixelsRgb);
        TPageRenderInfo info{};
        info.structSize = sizeof info;
        info.zoom = 1;
        EXPECT_EQ(pdfRenderCachedPage(cache, page, kSize, kSize, 1, 1, &info), -1);
        DeletePageCache(&cache);
    }
    // The colours at points on a line, y from the bottom: white, red, green, blue or anything else.
    std::string Along(int32_t y, std::initializer_list<int32_t> xs) const {
        std::string colours;
        for (const int32_t x : xs) {
            // Rows are stored from the top, so y = 0 is row 39.
            const uint8_t* p = &pixels_[static_cast<size_t>(((kSize - 1 - y) * kSize + x) * 3)];
            // A channel counts as lit above 200, which gives a number from 0 to 7 with red as 4,
            // green as 2 and blue as 1. Blue alone is 1, "b", and all three are 7, "w"; yellow, 6,
            // and cyan, 3, both read "-".
            const int bits = (p[0] > 200) * 4 + (p[1] > 200) * 2 + (p[2] > 200);
            colours += "-bg-r--w"[bits];
        }
        return colours;
    }

  private:
    static constexpr int32_t kSize = 40;
    // Starts as zeros, which read "-", so a page that was not rendered cannot pass for a white
    // one.
    std::vector<uint8_t> pixels_ = std::vector<uint8_t>(kSize * kSize * 3);
};

// Red is in the lowest byte, unlike in HTML notation.
constexpr int32_t kRed = 0x0000FF, kGreen = 0x00FF00, kBlue = 0xFF0000;

TEST(ChangedAnnotations, ShowTheirNewLook) {
    const OpenedPdf opened(SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                                     "<</Type/Page/Parent 2 0 R/MediaBox[0 0 40 40]/Annots[4 0 R]>>",
                                     "<</Subtype/Square/Rect[5 5 35 35]/IC[0 0 1]/AP<</N 5 0 R>>>>",
                                     PdfStreamText("0 0 1 rg 0 0 1 1 re f", "/BBox[0 0 1 1]")}));
    const Handle document = opened.document;
    // The appearance stream is a blue unit square, stretched over the rectangle from 5 to 35.
    EXPECT_EQ(Picture(document).Along(20, {2, 7, 12, 20}), "wbbb");
    pdfSetAnnotColor(document, 1, 1, 0, kRed);
    pdfSetAnnotColor(document, 1, 0, 0, kGreen);
    pdfSetAnnotBorderWidth(document, 1, 4);
    // The new border is 4 wide and reaches from 5 to 9, so 7 is red, and 12 and 20 show the green
    // inside. The old stream, which is blue throughout, may no longer be used.
    EXPECT_EQ(Picture(document).Along(20, {2, 7, 12, 20}), "wrgg");
    // In PDF, 2 is the flag that hides an annotation.
    pdfSetAnnotFlags(document, 1, 2);
    EXPECT_EQ(Picture(document).Along(20, {2, 7, 12, 20}), "wwww");
}

class DrawnPages : public testing::Test {
  protected:
    void SetUp() override {
        pdfCreateNewPDF(document, nullptr);
        // The size has to be set before the page is appended, as the new page takes it over.
        pdfSetPageWidth(document, 40);
        pdfSetPageHeight(document, 40);
        pdfAppendPage(document);
    }
    ~DrawnPages() override { pdfDeleteDocument(document); }
    void Fill(int32_t color, double x, double y, double width, double height) const {
        EXPECT_EQ(pdfSetFillColor(document, color), -1);
        // The last argument, 0, paints the inside, as the pictures of the tests show.
        EXPECT_EQ(pdfRectangle(document, x, y, width, height, 0), -1);
    }
    const Handle document = pdfNewPDF();
};

TEST_F(DrawnPages, CoordinatesFollowTheOrigin) {
    Fill(kRed, 0, 0, 10, 10);
    // From here y counts down from the top edge, so the same rectangle lands in the upper left
    // corner.
    pdfSetOrigin(document, 1);
    Fill(kGreen, 0, 0, 10, 10);
    // What is drawn at 10, 10 comes to stand 20 further down and to the right, and twice as large.
    pdfSaveGraphicsState(document);
    pdfTranslateCoords(document, 10, 10);
    pdfScaleCoords(document, 2, 2);
    Fill(kBlue, 5, 5, 5, 5);
    pdfRestoreGraphicsState(document);
    const Picture picture(document);
    EXPECT_EQ(picture.Along(2, {2, 12}), "rw");
    EXPECT_EQ(picture.Along(37, {2, 12}), "gw");
    // The square runs from 10 + 2 * 5 = 20 to 30 in both directions. Seen from the bottom that is
    // y from 10 to 20, so 15 meets it and 8 does not.
    EXPECT_EQ(picture.Along(15, {18, 22, 28, 32}), "wbbw");
    EXPECT_EQ(picture.Along(8, {22}), "w");
}

TEST_F(DrawnPages, PathsArePaintedByTheirCode) {
    pdfSetFillColor(document, kRed);
    pdfSetStrokeColor(document, kBlue);
    pdfSetLineWidth(document, 4);
    EXPECT_EQ(pdfLineTo(document, 1, 1), 0);  // no path yet
    pdfMoveTo(document, 10, 10);
    pdfLineTo(document, 30, 10);
    pdfLineTo(document, 30, 30);
    pdfLineTo(document, 10, 30);
    // Code 2 fills and strokes without closing the path. Painting uses the path up, so the same
    // call right after it is refused.
    EXPECT_EQ(pdfPaintPath(document, 2), -1);
    EXPECT_EQ(pdfPaintPath(document, 2), 0);
    // The stroke covers x from 28 to 32 on the right. On the left, at 10, there is just the fill,
    // until the line drawn below adds the missing side.
    EXPECT_EQ(Picture(document).Along(20, {5, 10, 20, 30, 35}), "wrrbw");  // not closed
    pdfMoveTo(document, 10, 30);
    pdfLineTo(document, 10, 10);
    pdfStrokePath(document);
    EXPECT_EQ(Picture(document).Along(20, {5, 10, 20, 30, 35}), "wbrbw");
}

TEST_F(DrawnPages, TemplatesAreDrawnOnceAndPlacedAnywhere) {
    Fill(kGreen, 0, 0, 40, 5);
    const int32_t handle = pdfBeginTemplate(document, 10, 10);
    ASSERT_GT(handle, 0);
    Fill(kRed, 0, 0, 5, 10);
    // The template is still open here; placing it in itself would never come to an end.
    EXPECT_EQ(pdfPlaceTemplate(document, handle, 0, 0, 0, 0), 0);  // in itself
    EXPECT_EQ(pdfEndTemplate(document), -1);
    EXPECT_EQ(pdfEndTemplate(document), 0);
    // A width and height of 0 keep the template's own size of 10 x 10.
    EXPECT_EQ(pdfPlaceTemplate(document, handle, 0, 10, 0, 0), -1);
    EXPECT_EQ(pdfPlaceTemplate(document, handle, 10, 10, 20, 20), -1);
    EXPECT_EQ(pdfPlaceTemplate(document, handle + 1, 0, 0, 0, 0), 0);
    // The first copy is red from 0 to 5, the second, twice as large, from 10 to 20. The other half
    // of each is unpainted.
    EXPECT_EQ(Picture(document).Along(15, {2, 7, 12, 17, 22, 32}), "rwrrww");

    EXPECT_EQ(pdfMarkWatermarkTemplate(document, handle), -1);
    // The document has no page 2, so this -1 is no count. In the next call -1 stands in place of a
    // page number, and the answer is the number of placements removed. The green strip belongs to
    // the page and must stay.
    EXPECT_EQ(pdfRemoveWatermark(document, 2, 0), -1);
    EXPECT_EQ(pdfRemoveWatermark(document, -1, 0), 2);
    EXPECT_EQ(Picture(document).Along(15, {2, 12}), "ww");
    EXPECT_EQ(Picture(document).Along(2, {2}), "g");
}

TEST_F(DrawnPages, GraphicsStatesAndImages) {
    // Two pixels: red and nothing, blue and opaque.
    const std::string png(
        "\211\120\116\107\015\012\032\012\000\000\000\015\111\110\104\122\000\000\000\002\000\000\000\001"
        "\010\006\000\000\000\364\042\177\212\000\000\000\017\111\104\101\124\170\234\143\370\317\000\002"
        "\377\377\003\000\012\376\002\376\137\055\202\065\000\000\000\000\111\105\116\104\256\102\140\202",
        72);
    int32_t width = 0, height = 0, bits = 0, hasColor = 0;
    EXPECT_EQ(GetImageBufferInfo(document, png.data(), static_cast<uint32_t>(png.size()), 0, &width, &height, &bits,
                                 &hasColor),
              -1);
    EXPECT_EQ(width, 2);
    EXPECT_EQ(pdfGetPictureSize(png.substr(0, 45), &width, &height), -1) << "no pixels are needed for it";
    // The sizes are compared before the failing call, which gets the same variables.
    EXPECT_TRUE(width == 2 && height == 1 && !pdfGetPictureSize("no image", &width, &height));
    EXPECT_EQ(PlaceImageBuffer(document, 0, 0, 20, 10, png.data(), static_cast<uint32_t>(png.size())), 1);
    // The same bytes give the same image number again.
    EXPECT_EQ(PlaceImageBuffer(document, 20, 0, 20, 10, png.data(), static_cast<uint32_t>(png.size())), 1);
    EXPECT_EQ(PlaceImageBuffer(document, 0, 0, 20, 10, "no image", 8), 0);
    // Each image is 20 wide, so a pixel takes 10 points: nothing from 0 to 10 and from 20 to 30,
    // blue behind each.
    EXPECT_EQ(Picture(document).Along(5, {4, 16, 24, 36}), "wbwb");

    TExtGStateParams params;
    // Sets up the fields that the test does not touch, so that just the alpha differs.
    pdfInitExtGState(&params);
    params.fillAlpha = 0;
    const int32_t state = pdfCreateExtGState(document, &params);
    EXPECT_EQ(pdfSetExtGState(document, state + 1), 0);
    EXPECT_EQ(pdfSetExtGState(document, state), -1);
    Fill(kRed, 0, 20, 40, 20);
    EXPECT_EQ(Picture(document).Along(30, {20}), "w");
}

// Two rows of two pixels, red and green over blue and white.
std::string TiffHeldIn(int orientation) {
    // Eight bytes of header, two for the number of entries, ten entries of 12 bytes and four for
    // the next directory make 134. This and the other values must stay below 256, as each is
    // written into a single byte.
    constexpr int kPixels = 8 + 2 + 10 * 12 + 4;  // behind the directory
    // TIFF wants the entries in ascending order of their tags. Their number, 10, is also written
    // in the header string below.
    const std::pair<int, int> entries[] = {{256, 2},       {257, 2},           {258, 8}, {259, 1}, {262, 2},
                                           {273, kPixels}, {274, orientation}, {277, 3}, {278, 2}, {279, 12}};
    std::string file("II*\0\x08\0\0\0\x0A\0", 10);
    for (const auto& [tag, value] : entries) {
        // An entry is the tag with its low byte first, type 3 for a 16-bit number, a count of 1
        // and the value padded to four bytes.
        for (const int byte : {tag & 255, tag >> 8, 3, 0, 1, 0, 0, 0, value, 0, 0, 0}) file += static_cast<char>(byte);
    }
    // The length is given because the string contains zeros: four bytes say that no directory
    // follows, then come four pixels of three bytes.
    return file + std::string("\0\0\0\0\xFF\0\0\0\xFF\0\0\0\xFF\xFF\xFF\xFF", 16);
}

TEST_F(DrawnPages, PhotographsStandAsTheCameraWasHeld) {
    // The letters stand for top left, top right, bottom left and bottom right. Orientation 6 is a
    // quarter turn clockwise: blue, below red, comes to the top left and red to the top right,
    // giving "brwg".
    const char* const seen[] = {"rgbw", "grwb", "wbgr", "bwrg", "rbgw", "brwg", "wgbr", "gwrb"};
    for (int orientation = 1; orientation <= 8; ++orientation) {
        const std::string file = TiffHeldIn(orientation);
        // Each image is opaque and covers the page, so the one before does not show through.
        ASSERT_GT(PlaceImageBuffer(document, 0, 0, 40, 40, file.data(), static_cast<uint32_t>(file.size())), 0);
        const Picture picture(document);
        EXPECT_EQ(picture.Along(35, {5, 35}) + picture.Along(5, {5, 35}), seen[orientation - 1]) << orientation;
    }
}

TEST_F(DrawnPages, SvgDrawings) {
    const std::string svg =
        "<svg xmlns='http://www.w3.org/2000/svg' width='100' height='50'><rect width='50' height='50' fill='#f00'/>"
        "<g opacity='0.001'><rect x='50' width='50' height='50' fill='#00f'/><g opacity='0.5'><rect width='9' "
        "height='9'/></g></g></svg>";
    const auto size = static_cast<uint32_t>(svg.size());
    // With a height of 0 the proportions decide: 40 wide makes 20 high, with the red half from 0
    // to 20. The other half is too faint to be told from white.
    EXPECT_EQ(pdfDrawSvgBuffer(document, 0, 0, 40, 0, svg.data(), size), -1);
    pdfSetOrigin(document, 1);
    // Here the width follows from the height: 10 high makes 20 wide. The origin is at the top now,
    // so the red part lies at x from 20 to 30 and y from 30 to 40 above the bottom.
    EXPECT_EQ(pdfDrawSvgBuffer(document, 20, 0, 0, 10, svg.data(), size), -1);
    EXPECT_EQ(pdfDrawSvgBuffer(document, 0, 0, 40, 0, "text", 4), 0);
    const Picture picture(document);
    EXPECT_EQ(picture.Along(18, {2, 18, 22}), "rrw");
    EXPECT_EQ(picture.Along(22, {2}), "w");
    EXPECT_EQ(picture.Along(32, {18, 22, 28, 32}), "wrrw");
}

TEST_F(DrawnPages, SvgDrawingsKeepTheAlphaInForce) {
    const std::string svg =
        "<svg viewBox='0 0 40 40'><rect width='20' height='40' fill='red'/>"
        "<rect x='20' width='20' height='40' fill='red' opacity='.9'/></svg>";
    TExtGStateParams params;
    pdfInitExtGState(&params);
    params.fillAlpha = 0.1f;
    pdfSetExtGState(document, pdfCreateExtGState(document, &params));
    EXPECT_EQ(pdfDrawSvgBuffer(document, 0, 0, 40, 40, svg.data(), static_cast<uint32_t>(svg.size())), -1);
    // An alpha of 0.1 leaves green and blue at about 230, which still reads "w". The .9 of the
    // second shape must be multiplied with it, giving 0.09; in its place it would leave them near
    // 25, and the result would be "r".
    EXPECT_EQ(Picture(document).Along(20, {10, 30}), "ww");
}

TEST_F(DrawnPages, SvgShapesBlendWithThePageThroughTheirMasks) {
    const std::string svg =
        "<svg viewBox='0 0 40 40'><mask id='m'><rect x='10' width='10' height='40' fill='white'/></mask>"
        "<g style='fill: cyan'><rect width='30' height='40' mask='url(#m)' mix-blend-mode='multiply'/>"
        "<rect x='30' width='10' height='40' mix-blend-mode='multiply'/></g></svg>";
    Fill(kRed | kGreen, 0, 0, 40, 40);
    EXPECT_EQ(pdfDrawSvgBuffer(document, 0, 0, 40, 40, svg.data(), static_cast<uint32_t>(svg.size())), -1);
    // The page is yellow, and cyan multiplied with yellow is green. The mask lets the first shape
    // through just from 10 to 20, and the second covers 30 to 40 without a mask.
    EXPECT_EQ(Picture(document).Along(20, {5, 15, 25, 35}), "-g-g");
}

TEST_F(DrawnPages, TextCanBeReadAgain) {
    for (const int32_t embed : {0, 1}) {
        ASSERT_GT(SetFont(document, u"Arial", 0, 5, embed), 0);
        // The euro sign and the Cyrillic letter must survive next to Latin ones, whether or not
        // the font is embedded. The two lines are 15 points apart, so that they are read as
        // separate lines.
        EXPECT_EQ(pdfWriteText(document, 2, 10 + 15 * embed, u"Gr\u00FC\u00DFe \u20AC \u0416"), -1);
        EXPECT_NEAR(pdfTextWidth(document, u"W"), 5 * 0.944, 0.01) << embed;
    }
    const char16_t* text = nullptr;
    uint32_t length = 0;
    ASSERT_EQ(ExtractPageTextArea(document, 1, 0, nullptr, &text, &length), -1);
    EXPECT_EQ(std::u16string(text, length), u"Gr\u00FC\u00DFe \u20AC \u0416\nGr\u00FC\u00DFe \u20AC \u0416");
}

// The content ends with another scale and colour and one "Q" too many; its page begins at 100, 50. Its own Tpl1 is
// green.
TEST(DrawnOn, ImportedContentStaysAsItIs) {
    const std::string content = "q 0 0 1 rg 100 50 10 10 re f Q Q 0.1 0 0 0.1 0 0 cm 0 1 0 rg q /Tpl1 Do";
    OpenedPdf pdf(SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                            "<</Type/Page/Parent 2 0 R/MediaBox[100 50 140 90]/Contents 4 0 R/Resources 5 0 R>>",
                            PdfStreamText(content), "<</XObject 6 0 R>>", "<</Tpl1 7 0 R>>",
                            PdfStreamText("0 1 0 rg 1300 500 100 100 re f", "/Subtype/Form/BBox[0 0 2000 2000]")}));
    const Picture before(pdf.document);
    // Less the page's corner at 100, 50, the blue square is at 0 to 10. The form's square at 1300,
    // 500 is scaled by 0.1 to 130, 50 and so appears at 30 to 40.
    EXPECT_EQ(before.Along(5, {5, 15, 35}), "bwg");

    ASSERT_EQ(EditPage(pdf.document, 1), -1);
    const int32_t handle = pdfBeginTemplate(pdf.document, 10, 10);
    pdfSetFillColor(pdf.document, kRed);
    pdfRectangle(pdf.document, 0, 0, 10, 10, 0);
    pdfEndTemplate(pdf.document);
    // The place counts from the corner of the visible page, and the scale left behind by the old
    // content must not affect it.
    EXPECT_EQ(pdfPlaceTemplate(pdf.document, handle, 10, 0, 0, 0), -1);
    const char* text = nullptr;
    const int32_t length = GetCurrentPageContent(pdf.document, &text);
    EXPECT_NE(std::string(text, static_cast<size_t>(length)).find(content), std::string::npos);
    pdfCloseOpenPage(pdf.document);
    // Red has its full size at 10 to 20. The green square shows that the page's own /Tpl1 was not
    // replaced by the new template.
    EXPECT_EQ(Picture(pdf.document).Along(5, {5, 15, 25, 35}), "brwg");
}

// A page as a template brings its link along, to where it is drawn.
TEST(DrawnOn, PagesAsTemplates) {
    OpenedPdf pdf(SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                            "<</Type/Page/Parent 2 0 R/MediaBox[0 0 40 40]/Contents 4 0 R/Annots[5 0 R]>>",
                            PdfStreamText("1 0 0 rg 0 0 20 40 re f"),
                            "<</Type/Annot/Subtype/Square/Rect[20 0 40 40]/IC[0 0 1]/BS<</W 0>>>>"}));
    pdfSetImportFlags(pdf.document, 0x0FFFFFFE);
    const int32_t handle = pdfImportPage(pdf.document, 1);
    ASSERT_EQ(handle, 1);
    pdfSetPageWidth(pdf.document, 40);
    pdfSetPageHeight(pdf.document, 40);
    ASSERT_EQ(pdfAppendPage(pdf.document), -1);
    // The page is placed at half its size, so its red half lies at 20 to 30 and its blue
    // annotation at 30 to 40.
    EXPECT_EQ(pdfPlaceTemplate(pdf.document, handle, 20, 20, 20, 20), -1);
    const Picture picture(pdf.document, 2);
    EXPECT_EQ(picture.Along(30, {10, 25, 35}), "wrb");
    EXPECT_EQ(picture.Along(10, {10, 25, 35}), "www");
    // The page used as a template keeps its own annotation.
    EXPECT_EQ(Picture(pdf.document).Along(10, {10, 25}), "rb");
}

}  // namespace
}  // namespace tavro
