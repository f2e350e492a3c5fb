/*
 * Tests how a document view lays out pages in rows, steps by screens, maps points between page and
 * frame, and redraws. A test opens a small generated PDF in a window of given size, has Compose or
 * Settled draw it at a scroll position, scale and rotation, and then reads positions or pixels
 * back. Positions depend on the scale last laid out, so they are read after a Compose or Relayout.
 * Expected numbers are pixels, built from a 14 pixel gap and the page height at that scale.
 */
#include "app/rendering/document_view.h"

#include <gtest/gtest.h>

#include <utility>

#include "app/rendering/frame_drawing.h"
#include "sample_document.h"

namespace rireriredor {
namespace {

// Pixels are three bytes in the order blue, green, red, and rows lie stride bytes apart. Nothing
// checks the range, so x and y must be inside the frame.
uint32_t PixelAt(const ComposedFrame& frame, int32_t x, int32_t y) {  // 0xRRGGBB
    const uint8_t* p = frame.pixels + y * frame.stride + x * 3;
    return static_cast<uint32_t>(p[2] << 16 | p[1] << 8 | p[0]);
}

TEST(DocumentView, PutsPagesIntoRows) {
    // Pages are 80 pixels high at scale 1, so a row with its gap takes 94 and the first one begins
    // at 14. In a single column page 3 starts at 14 + 2 * 94 = 202, though scrolling ends at 14 +
    // 3 * 94 - 100 = 196: a target is not clamped to ScrollMax.
    ShownDocument doc(ColouredPages(3), 300, 100);
    using Row = std::pair<int32_t, int32_t>;
    const struct {
        LayoutMode mode;
        bool reverse;
        std::vector<Row> rows;
        int32_t scrollMax, top3;
    } cases[] = {{LayoutMode::Continuous, false, {{1, 0}, {2, 0}, {3, 0}}, 14 + 3 * 94 - 100, 14 + 2 * 94},
                 {LayoutMode::Continuous, true, {{3, 0}, {2, 0}, {1, 0}}, 14 + 3 * 94 - 100, 14},
                 {LayoutMode::ContinuousFacing, false, {{1, 2}, {3, 0}}, 14 + 95 + 94 - 100, 14 + 95},
                 {LayoutMode::ContinuousFacingCover, false, {{0, 1}, {2, 3}}, 14 + 94 + 95 - 100, 14 + 94 + 1},
                 // A pair that fits alone has nothing to scroll.
                 {LayoutMode::FacingCover, true, {{0, 3}, {2, 1}}, 100, 0},
                 {LayoutMode::Facing, false, {{1, 2}, {3, 0}}, 99, 99}};
    for (const auto& c : cases) {
        doc.view.SetLayoutMode(c.mode);
        doc.view.SetReverse(c.reverse);
        ComposedFrame frame;
        ASSERT_TRUE(doc.view.Compose(0, 1, 0, &frame));
        std::vector<Row> rows;
        LayoutRow row;
        // A page number of 0 marks the empty side of a row. GetRow returns false past the last
        // row, which ends the loop.
        for (int32_t i = 0; doc.view.GetRow(i, &row); ++i) rows.emplace_back(row.leftPage, row.rightPage);
        const int32_t mode = static_cast<int32_t>(c.mode);
        EXPECT_EQ(rows, c.rows) << mode;
        EXPECT_EQ(doc.view.ScrollMax(), c.scrollMax) << mode;
        int32_t target;
        ASSERT_TRUE(doc.view.PageScrollTarget(3, &target));
        EXPECT_EQ(target, c.top3) << mode;
        // Going to a page and asking for the page there must agree. Two pages in one row therefore
        // need different targets, which is why page 3 beside page 2 is expected at 14 + 94 + 1 and
        // not at the row's top.
        for (int32_t page = 1; page <= 3; ++page) {
            doc.view.PageScrollTarget(page, &target);
            EXPECT_EQ(doc.view.PageAt(target), page) << mode;
        }
    }
}

TEST(DocumentView, PageKeysShowPagesWholeAndLoseNoLine) {
    ShownDocument doc(ColouredPages(8), 300, 120);  // 80 points high
    ComposedFrame frame;
    const auto turn = [&](bool down, int times) {
        std::vector<int32_t> positions;
        // The position is stored after the step, so the list leaves out the starting point, which
        // is the top going down and ScrollMax going up.
        for (int32_t at = down ? 0 : doc.view.ScrollMax(); times-- > 0; positions.push_back(at))
            at = std::clamp(at + doc.view.ScreenStep(at, down), 0, doc.view.ScrollMax());
        return positions;
    };
    doc.view.Compose(0, 1, 0, &frame);
    // At 0 the window shows page 1 whole and only 12 lines of page 2, which begins at 108, so the
    // next screen starts there.
    EXPECT_EQ(turn(true, 4), (std::vector<int32_t>{108, 202, 296, 390}));
    EXPECT_EQ(turn(false, 7).back(), 0);
    // Page 3 covers 202 to 282 and is whole in a window from 193 to 313. Page 4 at 296 is cut, so
    // the step leads to its top.
    EXPECT_EQ(doc.view.ScreenStep(202 - 9, true), 296 - 193);  // its margin is cut
    // At 211 the first 9 lines of page 3 are hidden. From 108 the window reaches 228, so it shows
    // them along with all of page 2.
    EXPECT_EQ(doc.view.ScreenStep(202 + 9, false), 108 - 211);
    doc.view.Compose(0, 0.5f, 0, &frame);  // two and a half to a screen
    EXPECT_EQ(turn(true, 2), (std::vector<int32_t>{122, 230}));
    // Pages are now 320 high and don't fit. A step is 110 of the window's 120 pixels, so 10 lines
    // stay in sight.
    doc.view.Compose(0, 4, 0, &frame);
    EXPECT_EQ(turn(true, 3), (std::vector<int32_t>{110, 220, 330}));
    EXPECT_EQ(doc.view.ScreenStep(330, false), -110);
}

TEST(DocumentView, ScrollsSidewaysWhereAPageIsWide) {
    ShownDocument doc(ColouredPages(2, 200, 50), 100, 100);
    ComposedFrame frame;
    doc.view.Compose(0, 1, 0, &frame);
    EXPECT_EQ(doc.view.ScrollXMax(), 14 + 200 + 14 - 100);
    EXPECT_EQ(doc.view.SetScrollX(1000), 128);
    EXPECT_EQ(doc.view.SetScrollX(-5), 0);
    // Turned by 90 degrees the page is 50 wide, and 14 + 50 + 14 = 78 fits into 100.
    doc.view.Compose(0, 1, 90, &frame);
    EXPECT_EQ(doc.view.ScrollXMax(), 0);
}

// A page of 40 x 20 points off the origin, turned by itself and by the view: what stands at a point of the page has its
// colour there in the frame.
TEST(DocumentView, MapsBetweenPageAndFrame) {
    const std::string file =
        SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                  "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/CropBox[100 50 140 70]/Rotate 90/Contents 4 0 R>>",
                  PdfStreamText("1 0 0 rg 100 50 20 10 re f 0 1 0 rg 120 50 20 10 re f 0 0 1 rg 100 60 20 10 re f")});
    ShownDocument doc(file, 200, 200);
    // The spots are the centres of the four quarters of the crop box. Three quarters are painted
    // and the last stays white, so a wrong turn or a mirrored mapping meets another colour.
    const struct {
        tavro::Point user;
        uint32_t color;
    } spots[] = {{{110, 55}, 0xFF0000}, {{130, 55}, 0x00FF00}, {{110, 65}, 0x0000FF}, {{130, 65}, 0xFFFFFF}};
    for (int32_t rotation = 0; rotation < 360; rotation += 90) {
        const ComposedFrame frame = doc.Settled(0, 3, rotation);
        EXPECT_EQ(frame.pagesExact, 1);
        const auto mapping = doc.view.Mapping(1, 0);
        ASSERT_TRUE(mapping);
        for (const auto& spot : spots) {
            const tavro::Point p = mapping->ToView(spot.user);
            EXPECT_EQ(PixelAt(frame, static_cast<int32_t>(p.x), static_cast<int32_t>(p.y)), spot.color) << rotation;
            float x, y;
            EXPECT_TRUE(doc.view.ViewToPage(1, p.x, p.y, 0, &x, &y));
            EXPECT_NEAR(x, spot.user.x, 0.01);
            EXPECT_NEAR(y, spot.user.y, 0.01);
        }
        // The crop box given in page coordinates must land on the page's own rectangle, whichever
        // way it is turned.
        RECT rect;
        doc.view.PageToView(1, {100, 50, 140, 70}, 0, &rect);
        RECT page;
        doc.view.PageRect(1, 0, &page);
        EXPECT_EQ(rect.left, page.left);
        EXPECT_EQ(rect.bottom, page.bottom);
    }
}

TEST(DocumentView, DrawsOnlyWhatIsDirty) {
    ShownDocument doc(ColouredPages(2), 100, 100);
    ComposedFrame frame = doc.Settled(0, 1);
    const uint32_t left = PixelAt(frame, 30, 50), right = PixelAt(frame, 70, 50);
    EXPECT_EQ(left, 0x010000u);
    EXPECT_EQ(right, 0x0100FFu);
    // Inverting changes the drawn pixels themselves, so a later Compose shows what it has redrawn
    // by restoring the colour there.
    doc.view.InvertRect({0, 0, 100, 100});
    // The frame's columns are 0 to 99, so the outside rectangle touches none of them and nothing
    // may be redrawn.
    const RECT dirty{0, 0, 50, 100}, outside{100, 0, 120, 100};
    doc.view.Compose(0, 1, 0, &frame, &outside);
    EXPECT_EQ(PixelAt(frame, 30, 50), left ^ 0xFFFFFF);
    doc.view.Compose(0, 1, 0, &frame, &dirty);
    EXPECT_EQ(PixelAt(frame, 30, 50), left);
    EXPECT_EQ(PixelAt(frame, 70, 50), right ^ 0xFFFFFF);
    doc.view.Compose(1, 1, 0, &frame, &dirty);  // scrolled: all of it
    EXPECT_EQ(PixelAt(frame, 70, 50), right);
    doc.view.TintRect({0, 0, 100, 100}, 255, 0, 128);
    EXPECT_EQ(PixelAt(frame, 70, 50), 0x010080u);
}

TEST(DocumentView, APlaceholderIsStretchedSmoothly) {
    const uint8_t source[] = {0, 0, 0, 200, 0, 0, 0, 200, 0, 200, 200, 0, 0, 0, 200, 200, 0, 200};  // 2 x 3
    std::vector<uint8_t> pixels(20 * 30 * 3);
    DrawBitmapBilinear(source, 2, 3, {pixels.data(), 60, {0, 0, 20, 30}}, {0, 0, 20, 30});
    const auto at = [&](size_t x, size_t y, size_t channel) { return pixels[y * 60 + x * 3 + channel]; };
    for (size_t i = 5; i < 15; ++i) {
        // Each source pixel covers 10 target pixels, with the first centre at 4.5 in target
        // indexes. At 5 the share of the next pixel is 0.05, which gives 10 of 200, and at 14 it
        // is 0.95, which gives 190.
        const double part = (static_cast<double>(i) - 4.5) / 10;
        EXPECT_NEAR(at(i, 22, 0), 200 * part, 2) << i;
        EXPECT_NEAR(at(19, i, 1), 200 * part, 2) << i;
        EXPECT_NEAR(at(3, i + 10, 2), 200 * part, 2) << i;
    }
}

TEST(DocumentView, ALayoutLongerThanItsNumbersStaysInOrder) {
    ShownDocument doc(ColouredPages(30, 100, 14400), 300, 100);
    // One page is 14400 * 9000 = 129,600,000 high, and 17 of them already pass the largest
    // int32_t. Later tops may therefore be equal, but must not wrap round and fall.
    doc.view.Relayout(0, 9000);
    int32_t before = 0, top = 0;
    for (int32_t page = 1; page <= 30; ++page, before = top) {
        ASSERT_TRUE(doc.view.PageScrollTarget(page, &top));
        EXPECT_GE(top, before);
    }
    EXPECT_GT(doc.view.ScrollMax(), 0);
}

// The parts of a large page fit together, and what is missing shows a smaller picture until it comes.
TEST(DocumentView, ShowsTilesLikeTheWholePage) {
    PageStoreConfig tiled, whole;
    tiled.tileSize = 64;
    // The limit is 12288 bytes, while the page at scale 1.37 is 289 by 215 pixels and needs
    // 186405, so it has to be tiled.
    tiled.maxUntiled = 64 * 64 * 3;
    tiled.previews = false;
    const std::string file = ColouredPages(1, 211, 157, "/Rotate 90");
    ShownDocument inTiles(file, 500, 400, tiled), atOnce(file, 500, 400, whole);
    for (int32_t rotation = 0; rotation < 360; rotation += 90) {
        const ComposedFrame a = inTiles.Settled(0, 1.37f, rotation), b = atOnce.Settled(0, 1.37f, rotation);
        ASSERT_EQ(a.pagesExact, 1);
        ASSERT_TRUE(inTiles.store.PlanTiles(289, 215).tiled);
        EXPECT_EQ(std::vector<uint8_t>(a.pixels, a.pixels + a.stride * a.height),
                  std::vector<uint8_t>(b.pixels, b.pixels + b.stride * b.height))
            << rotation;
    }
    ComposedFrame frame;
    // The scale changes and a single Compose follows, without Settled. The page must not count as
    // missing and must already have its colour.
    atOnce.view.Compose(0, 1.0f, 0, &frame);
    EXPECT_EQ(frame.pagesMissing, 0);
    EXPECT_EQ(PixelAt(frame, 250, 20), 0x010000u);
}

}  // namespace
}  // namespace rireriredor
