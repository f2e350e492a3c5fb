/*
 * Checks the strip of thumbnails: how pages and their numbers are stacked, what is painted where,
 * and how the scroll position is limited and kept. Each test opens a small PDF with a page cache,
 * sets the view's size there, and then asks the layout functions or paints a frame and reads
 * single pixels. Painting needs a frame size first and fails without one.
 */
#include "app/rendering/thumb_view.h"

#include <gtest/gtest.h>

#include "sample_document.h"

namespace rireriredor {
namespace {

struct Strip : OpenedPdf {
    explicit Strip(const std::string& file)
        : OpenedPdf(file), cache(tavro::CreatePageCache(document, 2, kThumbMarginX, kThumbMarginY, 0x808080)) {}
    ~Strip() { tavro::DeletePageCache(&cache); }
    tavro::Handle cache;
};

TEST(ThumbView, StacksPagesWithRoomForTheirNumbers) {
    Strip strip(ColouredPages(5));  // 60 x 80
    ThumbSetViewSize(strip.cache, 72, 200);
    const auto view = ThumbView::Create(strip.cache, ThumbPixels::Bgra, 0x102030);
    ThumbFrame frame;
    int32_t x = 0, y = 90;
    EXPECT_FALSE(view->Paint(&x, &y, &frame));
    ASSERT_TRUE(view->SetFrameSize(72, 200));
    ASSERT_TRUE(view->Paint(&x, &y, &frame));
    const auto pixel = [&](int32_t column, int32_t row) {
        const uint8_t* p = frame.pixels + row * frame.stride + column * 4;
        return std::vector<int>{p[2], p[1], p[0], p[3]};
    };
    // Rows count from the scroll position 90. Row 5 is at 95, in page 1, which runs from 24 to
    // 104; row 20 is at 110, in the 24 rows for its number; row 50 is at 140, in page 2, and
    // column 50 lies in its blue right half.
    EXPECT_EQ(pixel(10, 5), (std::vector<int>{1, 0, 0, 255}));            // page 1 ends at 104
    EXPECT_EQ(pixel(10, 20), (std::vector<int>{0x30, 0x20, 0x10, 255}));  // its number
    EXPECT_EQ(pixel(50, 50), (std::vector<int>{2, 0, 255, 255}));

    y = 100'000;
    view->Paint(&x, &y, &frame);
    EXPECT_EQ(y, 24 + 5 * 104 - 200);
    EXPECT_EQ(ThumbScrollInfo(strip.cache, 100'000).position, y + 1);
    EXPECT_EQ(ThumbPageAtY(strip.cache, 5, 0), 1);
    EXPECT_EQ(ThumbPageAtY(strip.cache, 5, 127), 1);
    // The row of the number belongs to the page above it: 104 + 24 = 128 is where page 2 begins.
    EXPECT_EQ(ThumbPageAtY(strip.cache, 5, 128), 2);
    const std::vector<ThumbLabel> labels = ThumbLabelRects(strip.cache, 5, 100, 72, 200);
    ASSERT_EQ(labels.size(), 5u);
    EXPECT_EQ(labels[0].bottom, 28);
    EXPECT_EQ(labels[4].bottom, 24 + 5 * 104 - 100);
    EXPECT_TRUE(labels[1].visible);
    EXPECT_FALSE(labels[4].visible);
}

TEST(ThumbView, AGiantPageLeavesTheOthersTheirSize) {
    Strip strip(SmallPdf({"<</Type/Catalog/Pages 2 0 R>>",
                          "<</Type/Pages/Count 3/Kids[3 0 R 4 0 R 5 0 R]/MediaBox[0 0 612 792]>>",
                          "<</Type/Page/Parent 2 0 R>>", "<</Type/Page/Parent 2 0 R/MediaBox[0 0 4961 7016]>>",
                          "<</Type/Page/Parent 2 0 R/Rotate 90>>"}));
    ThumbSetViewSize(strip.cache, 132, 400);
    tavro::TPageInfo info{};
    // Each page is fitted to the width of 120 by itself, so the giant one does not shrink the
    // rest: 792 * 120 / 612 = 155, and turned by 90 degrees, 612 * 120 / 792 = 93.
    for (const auto& [page, height] : {std::pair(1, 155), {2, 170}, {3, 93}}) {
        ASSERT_TRUE(tavro::PageCacheGetPageInfo(strip.cache, page, &info));
        EXPECT_EQ(info.width, 120) << page;
        EXPECT_NEAR(info.height, height, 1) << page;
    }
}

TEST(ThumbView, LeavesOutAPageThatWouldTakeGigabytes) {
    // Widened from 3 to 600 pixels, the page would be 2,880,000 high and take over 5 GB. Painting
    // still succeeds and shows the background in its place.
    Strip strip(ColouredPages(1, 3, 14400));
    ThumbSetViewSize(strip.cache, 612, 100);
    const auto view = ThumbView::Create(strip.cache, ThumbPixels::Rgb, 0x102030);
    ThumbFrame frame;
    ASSERT_TRUE(view->SetFrameSize(612, 100) && view->Paint(nullptr, nullptr, &frame));
    EXPECT_EQ(frame.pixels[60 * frame.stride + 100 * 3], 0x30);
}

TEST(ThumbView, KeepsThePlaceWhenTheViewIsResized) {
    Strip strip(ColouredPages(5));
    tavro::PageCacheSetViewSize(strip.cache, 72, 100);
    int32_t y = 2 * 104 + 40;                             // within page 3
    ResizeKeepingPosition(strip.cache, 132, 100, 0, &y);  // twice the zoom
    // The share of the page scrolled past is kept, its margin included: 40 of 104 rows become 40 *
    // 184 / 104 = 71 of 184.
    EXPECT_EQ(y, 2 * 184 + 71);
    tavro::PageCacheSetZoom(strip.cache, 1);
    tavro::PageCacheSetViewSize(strip.cache, 72, 100);
    y = 300;
    ResizeKeepingPosition(strip.cache, 500, 130, 0, &y);  // a fixed zoom
    EXPECT_EQ(y, 300);
}

}  // namespace
}  // namespace rireriredor
