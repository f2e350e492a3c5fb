/*
 * Checks how pages are laid out in a page cache and drawn from it, and how a rasterizer draws a
 * page straight into a bitmap. Opened holds a document with its cache; Render gives the cache a
 * target, draws under its lock and takes the target away again. The resulting Picture is judged
 * mostly by the letters of its four corners, since each corner of page 1 has its own colour. The
 * calls under test answer -1 for success and 0 for failure.
 */
#include "engine/api/annotations.h"
#include "engine/api/render.h"

#include <gtest/gtest.h>

#include <string>
#include <thread>
#include <vector>

#include "engine/api/contents.h"
#include "engine/api/rasterizer.h"
#include "opened_pdf.h"
#include "small_pdf.h"

namespace tavro {
namespace {

// Page 1: crop box 40 x 20 off the origin, turned by 90 degrees, so 20 wide and 40 high. Its left half (as the content
// stands) is red and, on layer 1, its right half green. A blue square annotation lies in the lower left corner, a
// note's icon (black) in the lower right one. Page 2: 30 x 30, grey.
const std::string kFile = SmallPdf(
    {"<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[9 0 R 10 0 R]/D<</OFF[10 0 R]>>>>>>",
     "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2>>",
     "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/CropBox[100 50 140 70]/Rotate 90/Contents 5 0 R"
     "/Resources<</Properties<</L1 9 0 R/L2 10 0 R>>>>/Annots[7 0 R 8 0 R]>>",
     "<</Type/Page/Parent 2 0 R/MediaBox[0 0 30 30]/Contents 6 0 R>>",
     PdfStreamText("1 0 0 rg 100 50 20 20 re f /OC /L1 BDC 0 1 0 rg 120 50 20 20 re f EMC "
                   "/OC /L2 BDC 0 g 0 0 200 200 re f EMC"),
     PdfStreamText("0.5 g 0 0 30 30 re f"), "<</Type/Annot/Subtype/Square/Rect[100 50 110 60]/IC[0 0 1]/BS<</W 0>>>>",
     "<</Type/Annot/Subtype/Text/Rect[130 50 140 60]/AP<</N 11 0 R>>>>", "<</Type/OCG/Name(Shown)>>",
     "<</Type/OCG/Name(Off)>>", PdfStreamText("0 g 0 0 10 10 re f", "/Subtype/Form/BBox[0 0 10 10]")});

// The 5 and 8 are the gaps beside and between pages that the layout tests count with. The
// destructor's body runs before that of OpenedPdf, so the cache goes first.
struct Opened : OpenedPdf {
    explicit Opened(const std::string& file) : OpenedPdf(file), cache(CreatePageCache(document, 2, 5, 8, 0)) {}
    ~Opened() { DeletePageCache(&cache); }
    Handle cache;
};

struct Picture {
    int32_t width, height;
    std::vector<uint8_t> pixels;  // red, green, blue

    // Packs the three parts into a string of bits and names the pure colours. Black, the grey of
    // page 2 and mixtures all become '-'.
    char At(int32_t x, int32_t y) const {
        const uint8_t* p = &pixels[static_cast<size_t>((y * width + x) * 3)];
        const std::string bits = {p[0] > 200 ? '1' : '0', p[1] > 200 ? '1' : '0', p[2] > 200 ? '1' : '0'};
        return bits == "100" ? 'r' : bits == "010" ? 'g' : bits == "001" ? 'b' : bits == "111" ? 'w' : '-';
    }
    // Looks one pixel inside the edges, where a blended border pixel can't disturb the result.
    std::string Corners() const {  // in reading order
        const int32_t x = width - 2, y = height - 2;
        return {At(1, 1), At(x, 1), At(1, y), At(x, y)};
    }
};

// The cache draws into memory that the picture owns, so the target is set back to null before the
// picture is handed out.
Picture Render(Handle cache, int32_t page, int32_t width, int32_t height, TPageRenderInfo info) {
    Picture picture{width, height, std::vector<uint8_t>(static_cast<size_t>(width * height * 3))};
    EXPECT_EQ(PageCacheSetTarget(cache, picture.pixels.data(), width, height, width * 3, kPixelsRgb), -1);
    PageCacheLock(cache);
    EXPECT_EQ(pdfRenderCachedPage(cache, page, width, height, 1, 1, &info), -1);
    PageCacheUnlock(cache);
    PageCacheSetTarget(cache, nullptr, 0, 0, 0, kPixelsRgb);
    return picture;
}

// Fields that aren't set stay 0, so the part to draw starts at the page's lower left corner and
// nothing can cancel it.
TPageRenderInfo AtZoom(float zoom, int32_t rotation = 0, uint32_t flags = 0) {
    TPageRenderInfo info{};
    info.structSize = sizeof info;
    info.zoom = zoom;
    info.rotation = rotation;
    info.flags = flags;
    return info;
}

TEST(PageCache, LaysPagesOutAsTheyAreShown) {
    const Opened opened(kFile);
    TPageInfo info;
    ASSERT_EQ(PageCacheGetPageInfo(opened.cache, 1, &info), -1);
    EXPECT_EQ(info.width, 20);
    EXPECT_EQ(info.height, 40);
    EXPECT_EQ(PageCacheGetPageInfo(opened.cache, 3, &info), 0);

    // First case: the gap of 8, page 1 with 40 and another 8 put page 2 at 56, and 30 + 8 more end
    // at 94. The width is that of the widest page plus 5 on each side. The gaps don't grow with
    // the zoom: at 2 it is 8 + 80 + 8 = 96. When not continuous, page 2 starts at 8 and the height
    // is that of page 1 with its gaps, but the width still counts both pages.
    struct {
        int32_t rotation, continuous;
        float zoom;
        int32_t top2, end, width;
    } const cases[] = {{0, 1, 1, 56, 94, 40},
                       {90, 1, 1, 36, 74, 50},
                       {-90, 1, 1, 36, 74, 50},
                       {0, 1, 2, 96, 164, 70},
                       {0, 0, 1, 8, 56, 40}};
    for (const auto& c : cases) {
        PageCacheSetZoom(opened.cache, c.zoom);
        PageCacheSetRotation(opened.cache, c.rotation);
        PageCacheSetContinuous(opened.cache, c.continuous);
        int32_t height, width, line, page;
        // 1 asks for the vertical extent and 0 for the horizontal one.
        PageCacheGetExtent(opened.cache, 1, &height, &line, &page);
        PageCacheGetExtent(opened.cache, 0, &width, &line, &page);
        EXPECT_EQ(PageCacheGetPageOffset(opened.cache, 1, 2), c.top2) << c.rotation << " " << c.zoom;
        EXPECT_EQ(height, c.end) << c.rotation << " " << c.zoom;
        EXPECT_EQ(width, c.width) << c.rotation << " " << c.zoom;
    }
}

TEST(PageCache, LayoutFollowsAPageThatIsTurned) {
    const Opened opened(kFile);
    PageCacheSetZoom(opened.cache, 1);
    PageCacheSetContinuous(opened.cache, 1);
    EXPECT_EQ(PageCacheGetPageOffset(opened.cache, 1, 2), 56);
    // The cache isn't told of the change. Without its own rotation page 1 is 20 high, so page 2
    // must move up to 8 + 20 + 8 = 36.
    pdfSetPageRotation(GetPageHandle(opened.document, 1), 0);
    EXPECT_EQ(PageCacheGetPageOffset(opened.cache, 1, 2), 36);
}

TEST(PageCache, FitsAndScrolls) {
    const Opened opened(kFile);
    // The gaps come off the view first: 100 - 10 leaves 90 for the widest page of 30, and 200 - 16
    // leaves 184 for the tallest of 40. The last mode takes the smaller zoom, so that both sides
    // fit.
    const float fits[] = {90.0f / 30, 184.0f / 40, 90.0f / 30};
    for (int32_t mode = 0; mode < 3; ++mode) {
        PageCacheSetFitMode(opened.cache, mode);
        PageCacheSetViewSize(opened.cache, 100, 200);
        EXPECT_FLOAT_EQ(PageCacheGetZoom(opened.cache), fits[mode]) << mode;
    }
    PageCacheSetZoom(opened.cache, 3);  // 234 pixels high
    PageCacheSetViewSize(opened.cache, 100, 200);
    int32_t x = 0, y = 500;
    // The target of 500 lies beyond the end, so it is cut to what the view leaves over, and the
    // place reached is written back to y.
    PageCacheScroll(opened.cache, 1, kScrollTo, &x, &y);
    EXPECT_EQ(y, 234 - 200);
    PageCacheScroll(opened.cache, 1, kScrollLineBack, &x, &y);
    EXPECT_EQ(y, 0);
    int32_t left, top;
    // Both positions may be null. Page 2 starts at 8 + 120 + 8 in the layout, and its place in the
    // view is 34 less.
    PageCacheScroll(opened.cache, 1, kScrollToEnd, nullptr, nullptr);
    PageCacheGetPageRect(opened.cache, 2, &left, &top);
    EXPECT_EQ(top, 8 + 120 + 8 - 34);
}

// The crop box, the page's own rotation and the view's all count.
TEST(CachedRender, ShowsThePageUpright) {
    const Opened opened(kFile);
    // Each step turns the picture clockwise: the lower left corner moves to the upper left, so
    // "br-g" becomes "-bgr".
    const char* const corners[] = {"br-g", "-bgr", "g-rb", "rgb-"};
    for (int32_t turns = 0; turns < 4; ++turns) {
        const int32_t width = turns % 2 ? 160 : 80, height = turns % 2 ? 80 : 160;
        const Picture whole = Render(opened.cache, 1, width, height, AtZoom(4, turns * 90));
        EXPECT_EQ(whole.Corners(), corners[turns]) << turns;

        // The same pixels when they are drawn as a part of the page.
        TPageRenderInfo part = AtZoom(4, turns * 90);
        // The part is placed in points from the lower left of the page as shown, while pixels
        // count from the top. A tile 31 high that starts at row 9 of 160 has 120 rows below it,
        // which is 30 points at zoom 4.
        part.left = 17 / 4.0f;
        part.bottom = static_cast<float>(height - 9 - 31) / 4;
        const Picture tile = Render(opened.cache, 1, 23, 31, part);
        for (int32_t y = 0; y < 31; ++y) {
            for (int32_t x = 0; x < 23; ++x)
                ASSERT_EQ(tile.At(x, y), whole.At(17 + x, 9 + y)) << turns << x << " " << y;
        }
    }
    // With a grid of 2 x 2 and no size or zoom, column 1 of row 0 is the upper right quarter. The
    // blue square ends at the middle of the page, so the quarter is red throughout.
    TPageRenderInfo cell = AtZoom(0);
    cell.tileColumn = 1;
    Picture picture{8, 8, std::vector<uint8_t>(8 * 8 * 3)};
    PageCacheSetTarget(opened.cache, picture.pixels.data(), 8, 8, 24, kPixelsRgb);
    EXPECT_EQ(pdfRenderCachedPage(opened.cache, 1, 0, 0, 2, 2, &cell), -1);
    EXPECT_EQ(picture.Corners(), "rrrr");
}

// Follows one cache through changes to its own layer states and to the document. What is hidden
// uncovers what lies below: without the note the green shows, and without layer 1 the white paper.
TEST(CachedRender, ShowsWhatTheDocumentHolds) {
    const Opened opened(kFile);
    const auto corners = [&](uint32_t flags = 0) {
        return Render(opened.cache, 1, 80, 160, AtZoom(4, 0, flags)).Corners();
    };
    EXPECT_EQ(corners(kRenderWithoutNotes), "brgg");
    PageCacheSetLayer(opened.cache, 1, 0);
    EXPECT_EQ(corners(), "br-w");
    PageCacheSetLayer(opened.cache, 1, 1);

    // Again with annotations that were brought into the document.
    EXPECT_EQ(pdfAnnotCount(opened.document), 2);
    EXPECT_EQ(corners(), "br-g");
    EXPECT_EQ(corners(kRenderWithoutNotes), "brgg");
    // Annotations count from 1 here; the first is the blue square, which leaves red behind.
    pdfDeleteAnnot(opened.document, 1);
    EXPECT_EQ(corners(), "rr-g");

    // The document's layer state reaches the cache at once, but a state set on the cache itself
    // goes before it, as the next call shows.
    SetLayerState(opened.document, 2, 1);  // black over the whole page
    EXPECT_EQ(corners(), "----");
    PageCacheSetLayer(opened.cache, 2, 0);
    EXPECT_EQ(corners(), "rr-g");
}

TEST(CachedRender, WritesEveryPixelFormat) {
    const Opened opened(kFile);
    // Strides of 7 and 9 leave a spare byte after each row. A negative one stores the rows bottom
    // up, so the top row is the last in memory.
    const struct {
        int32_t format, stride;
        std::vector<uint8_t> bytes;  // of the top left corner, which is blue
    } cases[] = {{kPixelsRgb, 6, {0, 0, 255}},       {kPixelsBgr, 7, {255, 0, 0}},
                 {kPixelsRgba, 8, {0, 0, 255, 255}}, {kPixelsBgra, 9, {255, 0, 0, 255}},
                 {kPixelsArgb, 8, {255, 0, 0, 255}}, {kPixelsAbgr, -8, {255, 255, 0, 0}}};
    for (const auto& c : cases) {
        std::vector<uint8_t> pixels(64, 7);
        ASSERT_EQ(PageCacheSetTarget(opened.cache, pixels.data(), 2, 4, c.stride, c.format), -1);
        // At a tenth of its size the page is 2 x 4 pixels, and the blue square of 10 points fills
        // exactly the first.
        TPageRenderInfo info = AtZoom(0.1f);
        EXPECT_EQ(pdfRenderCachedPage(opened.cache, 1, 2, 4, 1, 1, &info), -1);
        const uint8_t* top = pixels.data() + (c.stride < 0 ? -3 * c.stride : 0);
        EXPECT_EQ(std::vector<uint8_t>(top, top + c.bytes.size()), c.bytes) << c.format;
        // The byte right after the fourth row must keep its 7, or the drawing has run past the
        // target.
        EXPECT_EQ(pixels[static_cast<size_t>(4 * std::abs(c.stride))], 7) << c.format;
    }
    std::vector<uint8_t> pixels(64);
    // Refused in turn: 11 bytes for a row that needs 12, 15 for one that needs 16, a negative
    // width and an unknown format.
    EXPECT_EQ(PageCacheSetTarget(opened.cache, pixels.data(), 4, 4, 11, kPixelsRgb), 0);
    EXPECT_EQ(PageCacheSetTarget(opened.cache, pixels.data(), 4, 4, 15, kPixelsRgba), 0);
    EXPECT_EQ(PageCacheSetTarget(opened.cache, pixels.data(), -4, 4, 16, kPixelsRgba), 0);
    EXPECT_EQ(PageCacheSetTarget(opened.cache, pixels.data(), 4, 4, 16, 8), 0);
}

// The order matters: each failure is tried while the same cache lives on, and the success after
// the cancelled call shows that the failures did no lasting harm.
TEST(CachedRender, FailsCleanly) {
    Opened opened(kFile);
    TPageRenderInfo info = AtZoom(1);
    EXPECT_EQ(pdfRenderCachedPage(opened.cache, 1, 8, 8, 1, 1, &info), 0);  // no target
    std::vector<uint8_t> pixels(8 * 8 * 3);
    PageCacheSetTarget(opened.cache, pixels.data(), 8, 8, 24, kPixelsRgb);
    EXPECT_EQ(pdfRenderCachedPage(opened.cache, 3, 8, 8, 1, 1, &info), 0);
    EXPECT_EQ(pdfRenderCachedPage(opened.cache, 1, 8, 8, 1, 1, nullptr), 0);
    std::atomic<bool> cancel{true};
    info.cancel = &cancel;
    EXPECT_EQ(pdfRenderCachedPage(opened.cache, 1, 8, 8, 1, 1, &info), 0);
    info.cancel = nullptr;
    EXPECT_EQ(pdfRenderCachedPage(opened.cache, 1, 8, 8, 1, 1, &info), -1);
    // The cache outlives the document's end here. It has nothing left to draw but still answers
    // for its layout, which is just one gap of 8.
    pdfDeleteDocument(opened.document);
    EXPECT_EQ(pdfRenderCachedPage(opened.cache, 1, 8, 8, 1, 1, &info), 0);
    int32_t height, line, page;
    EXPECT_EQ(PageCacheGetExtent(opened.cache, 1, &height, &line, &page), -1);
    EXPECT_EQ(height, 8);
}

TEST(PageRaster, StretchesAPageOverABitmap) {
    const Opened opened(kFile);
    Picture picture{16, 16, std::vector<uint8_t>(16 * 16 * 3)};
    // A row of 16 pixels needs 48 bytes, so 47 are refused.
    EXPECT_EQ(CreateRasterizer(opened.document, nullptr, picture.pixels.data(), 16, 16, 47, kPixelsRgb), nullptr);
    Handle raster = CreateRasterizer(opened.document, nullptr, picture.pixels.data(), 16, 16, 48, kPixelsRgb);
    ASSERT_TRUE(raster);
    EXPECT_EQ(picture.Corners(), "br-g");

    TRasterRenderInfo info{};
    // A structSize of 0 is refused, so it has to be set before the call that counts.
    EXPECT_EQ(pdfRenderPage(opened.document, nullptr, raster, &info), 0);
    info.structSize = sizeof info;
    // The rectangle limits what is painted but not the scale: the 30 points of page 2 are still
    // stretched over all 16 pixels, as pageToPixels shows.
    info.right = info.bottom = 8;  // only the upper left quarter changes
    EXPECT_EQ(pdfRenderPage(opened.document, GetPageHandle(opened.document, 2), raster, &info), -1);
    EXPECT_EQ(picture.Corners(), "-r-g");
    EXPECT_DOUBLE_EQ(info.pageToPixels.a, 16.0 / 30);
    EXPECT_EQ(info.paths, 1);
    DeleteRasterizer(&raster);
    EXPECT_EQ(raster, nullptr);
}

// Pictures are made while annotations come in, layers are switched and annotations go.
TEST(CachedRender, GoesOnBesideEdits) {
    const Opened opened(kFile);
    std::atomic<bool> done{false};
    std::vector<std::thread> threads;
    for (int i = 0; i < 3; ++i) {
        threads.emplace_back([&] {
            Handle cache = CreatePageCache(opened.document, 2, 8, 8, 0);
            while (!done) EXPECT_EQ(Render(cache, 1, 80, 160, AtZoom(4)).Corners()[1], 'r');
            DeletePageCache(&cache);
        });
    }
    EXPECT_EQ(pdfAnnotCount(opened.document), 2);
    for (int32_t i = 0; i < 200; ++i) SetLayerState(opened.document, 1, i & 1);
    pdfDeleteAnnot(opened.document, 1);
    // Ends the loops. The threads must be joined before opened goes, as they draw from its
    // document and delete their caches last.
    done = true;
    for (std::thread& thread : threads) thread.join();
}

}  // namespace
}  // namespace tavro
