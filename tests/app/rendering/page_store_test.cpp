/*
 * Checks page rendering from the inside out. The cache is fed made-up pictures, and the planner is
 * asked in a single thread what it would hand out next, with a clock that moves only when a test
 * says so. These planner tests first say what is in view, since the expected order follows from
 * that. The store then renders generated PDFs with worker threads of its own; its tests wait for
 * the pictures and compare them or the memory counts, or scroll on without waiting.
 */
#include "app/rendering/page_store.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "app/rendering/render_planner.h"
#include "sample_document.h"

namespace rireriredor {
namespace {

using namespace std::chrono_literals;

// Three bytes for each pixel make the size follow from the side alone, which the tests on budgets
// count on: a side of 10 takes 300 bytes.
std::shared_ptr<const PageBitmap> Picture(int32_t page, int32_t zoomPercent, int32_t side, bool preview = false) {
    PageBitmap bitmap;
    bitmap.page = page;
    bitmap.zoomPercent = zoomPercent;
    bitmap.width = bitmap.height = side;
    bitmap.preview = preview;
    bitmap.pixels.resize(static_cast<size_t>(side * side * 3));
    return std::make_shared<const PageBitmap>(std::move(bitmap));
}

TEST(BitmapCache, GivesTheNearestPicture) {
    BitmapCache cache;
    EXPECT_EQ(cache.Lookup(1, 100, 0), nullptr);
    const auto preview = Picture(1, 100, 2, true), at100 = Picture(1, 100, 8), at150 = Picture(1, 150, 12);
    for (const auto& picture : {preview, at100, at150}) EXPECT_TRUE(cache.Insert(picture));
    EXPECT_FALSE(cache.Insert(Picture(1, 150, 12)));
    EXPECT_EQ(cache.Lookup(1, 150, 0), at150);
    EXPECT_EQ(cache.Lookup(1, 125, 0), at100);  // the older one of two as near
    EXPECT_EQ(cache.Lookup(1, 100, 90), nullptr);
    // The budget is just the 12 bytes of the preview, so the other two, with 192 and 432 bytes,
    // have to go although their page is the one in view.
    cache.Evict(2 * 2 * 3, {1});
    EXPECT_EQ(cache.Lookup(1, 100, 0), preview);
    EXPECT_TRUE(cache.Insert(Picture(1, 50, 3, true)));
    EXPECT_EQ(cache.Count(), 1u);
    EXPECT_EQ(cache.Bytes(), 27u);
}

TEST(BitmapCache, DropsWhatIsFarAndForgotten) {
    BitmapCache cache;
    for (int32_t page = 1; page <= 5; ++page) cache.Insert(Picture(page, 100, 10));
    // Makes page 1 the last one used; otherwise it would be the oldest and also among the farthest
    // from page 3. Five pages take 1500 bytes and 1200 are allowed, so one must go. It is page 2,
    // although 1 and 5 are farther away: distance alone does not decide.
    cache.Lookup(1, 100, 0);
    EXPECT_EQ(cache.Evict(4 * 300, {3}), 1u);
    EXPECT_EQ(cache.Lookup(2, 100, 0), nullptr);  // as far as page 4, and older
    EXPECT_EQ(cache.Evict(0, {3}), 3u);           // the last one stays
    EXPECT_EQ(cache.Count(), 1u);
}

// The planner with a clock of its own, and with pages of 100 x 100 pixels at 100 %.
struct Plan {
    explicit Plan(int32_t pageCount, int32_t side = 100) {
        planner.Start(std::vector<tavro::PageGeometry>(static_cast<size_t>(pageCount),
                                                       tavro::PageGeometry({0, 0, 1.0 * side, 1.0 * side}, {}, 0)));
    }
    // What is rendered next, one worker taking it all: the page, and behind a point the tile's row.
    std::string Order(size_t count) {
        std::string order;
        for (size_t i = 0; i < count; ++i) {
            const auto request = planner.Take(std::make_shared<std::atomic<bool>>(false), now);
            if (!request) break;
            planner.Finished(*request);
            // The planner works with this same cache and finds the picture there. At 1 x 1 pixels
            // it adds only 3 bytes, however large the page.
            cache.Insert(Picture(request->page, request->zoomPercent, 1, request->previewOnly));
            order += std::to_string(request->page) +
                     (request->wholePage ? "" : "." + std::to_string(request->tileRow)) +
                     (request->previewOnly ? "p " : " ");
        }
        return order;
    }

    PageStoreConfig config;
    BitmapCache cache;
    PageStoreStats stats;
    // Stands after the three members it is built from, since members are made in the order of
    // their declaration. Tests change config later and expect the planner to go by the new values,
    // so it must not work on a copy.
    RenderPlanner planner{config, cache, stats};
    PlanClock::time_point now = PlanClock::now();
};

TEST(RenderPlanner, BeginsWithWhatOneSees) {
    Plan plan(30);
    plan.planner.RequestView(10, 100, 0, plan.now);
    // Page 10 shows only its last 10 rows, page 11 all of itself. Both come first, then the next
    // page, one behind, and three more ahead; the four ahead are counted from page 11.
    plan.planner.SetVisiblePages(100, 0, {{10, 0, 90, 100, 100}, {11, 0, 0, 100, 100}}, plan.now);
    EXPECT_EQ(plan.Order(7), "10 11 12 9 13 14 15 ");

    // Going from page 10 to 9 turns the direction round: now 8 to 5 lie ahead, and 10 is the one
    // behind.
    Plan back(30);
    back.planner.RequestView(10, 100, 0, back.now);
    back.planner.RequestView(9, 100, 0, back.now);
    EXPECT_EQ(back.Order(6), "9 8 10 7 6 5 ");
}

TEST(RenderPlanner, LooksAheadAsFarAsItPays) {
    const struct {
        double renderTime;
        int32_t workers, pagesASecond;
        int32_t ahead, behind;
    } cases[] = {{0, 2, 0, 4, 1}, {50, 2, 5, 7, 1}, {900, 1, 0, 1, 1}, {2000, 1, 0, 0, 0}};
    for (const auto& c : cases) {
        Plan plan(100);
        for (int32_t i = 0; i < c.workers; ++i) plan.planner.WorkerStarted();
        plan.planner.RenderTook(c.renderTime);
        // The speed comes from two views one second apart: at 5 pages a second, page 1 and then
        // page 6. At 0 it is page 1 twice.
        for (int32_t i = 0; i <= 1; ++i) plan.planner.RequestView(1 + i * c.pagesASecond, 100, 0, plan.now + i * 1s);
        PageStoreStats stats;
        plan.planner.FillStats(stats);
        EXPECT_EQ(stats.prefetchAhead, c.ahead) << c.renderTime;
        EXPECT_EQ(stats.prefetchBehind, c.behind) << c.renderTime;
    }
}

TEST(RenderPlanner, CutsLargePagesIntoStrips) {
    Plan plan(3, 2000);
    // A page takes 2000 * 2000 * 3 bytes, four times this limit, which makes four strips of 500
    // rows. Rows 1100 to 1600 touch strips 2 and 3, so these come first, then their neighbour 1,
    // then a preview of page 2.
    plan.config.maxUntiled = 2000 * 500 * 3;
    plan.planner.SetVisiblePages(100, 0, {{1, 0, 1100, 1500, 1600}}, plan.now);
    EXPECT_EQ(plan.Order(4), "1.2 1.3 1.1 2p ");
    const TilePlan wide = PlanTiles(plan.config, 40000, 50000);
    EXPECT_LT(wide.tileWidth * wide.tileHeight, 4 << 20);
}

TEST(RenderPlanner, GivesUpWhatScrolledAway) {
    Plan plan(100);
    plan.planner.RequestView(1, 100, 0, plan.now);
    const auto first = std::make_shared<std::atomic<bool>>(false), second = std::make_shared<std::atomic<bool>>(false);
    plan.planner.Take(first, plan.now);
    plan.planner.Take(second, plan.now);
    plan.planner.RequestView(2, 100, 0, plan.now);
    EXPECT_FALSE(*first || *second);  // still near
    plan.planner.RequestView(50, 100, 0, plan.now);
    EXPECT_TRUE(*first && *second);
    plan.planner.RequestView(1, 100, 0, plan.now);  // what was given up has to be done again
    EXPECT_EQ(plan.Order(1), "1 ");
}

TEST(RenderPlanner, TriesAPageThatCannotBeDrawnOnceForEachZoom) {
    // With a single page there are no neighbours to hand out, so an empty answer below is about
    // page 1 itself.
    Plan plan(1);
    const auto take = [&] { return plan.planner.Take(std::make_shared<std::atomic<bool>>(false), plan.now); };
    for (const int32_t zoom : {100, 200}) {
        plan.planner.RequestView(1, zoom, 0, plan.now);
        const auto request = take();
        ASSERT_TRUE(request) << zoom;
        plan.planner.Finished(*request);
        plan.planner.GiveUp(*request);
        plan.planner.RequestView(1, zoom, 0, plan.now);
        EXPECT_FALSE(take()) << zoom;
        EXPECT_TRUE(plan.planner.IsGivenUp(1, zoom));
    }
    plan.planner.ChangePage(1, tavro::PageGeometry({0, 0, 100, 100}, {}, 0));
    plan.planner.PlanAnew(plan.now);
    EXPECT_TRUE(take());
}

TEST(RenderPlanner, MakesPreviewsWhenIdle) {
    Plan plan(9);
    plan.config.idlePrefetch = 1;
    // Page 9 is named twice, and 0 and 12 do not exist; one preview of page 9 comes of it, ahead
    // of the nearer pages 2 and 1. Of the 20 asked for below only 9 come, one for each page.
    plan.planner.SetPriorityPages({9, 0, 9, 12});
    plan.planner.RequestView(4, 100, 0, plan.now);
    EXPECT_EQ(plan.Order(20), "4 5 3 6 7 8 9p 2p 1p ");
    plan.planner.RequestView(4, 200, 0, plan.now);
    EXPECT_EQ(plan.Order(20), "4 ");  // while one zooms, nothing else
    EXPECT_TRUE(plan.planner.IsSettling(plan.now));
}

TEST(PageStore, StartsOnlyWithWhatItCanUse) {
    const OpenedPdf pdf(ColouredPages(2));
    PageStore store;
    PageStoreConfig rgba, small, idle;
    rgba.pixelFormat = tavro::kPixelsRgba;
    small.maxRender = 0xFFFFF;
    // Two workers that both fail leave none to render, so the start is refused. With only one
    // failing, further down, the same store starts and renders with the other.
    idle.workers = idle.failingWorkers = 2;
    EXPECT_FALSE(store.Start(nullptr, 2));
    EXPECT_FALSE(store.Start(pdf.document, 0));
    for (const PageStoreConfig& config : {rgba, small, idle}) EXPECT_FALSE(store.Start(pdf.document, 2, config));
    EXPECT_FALSE(store.RenderNow(1, 1, 0, 0, -1));
    idle.failingWorkers = 1;
    EXPECT_TRUE(store.Start(pdf.document, 2, idle));
    EXPECT_TRUE(store.RenderNow(2, 1, 0, 0, -1, 20000));
    EXPECT_FALSE(store.RenderNow(3, 1, 0, 0, -1));
    EXPECT_EQ(store.GetStats().workersStarted, 1);
}

TEST(PageStore, StaysWithinItsBudget) {
    PageStoreConfig config;
    config.budget = 400'000;  // some 20 pages
    config.workers = 3;
    ShownDocument doc(ColouredPages(60), 100, 200, config);
    std::atomic<int> notified{0};
    doc.store.SetNotify([&](int32_t) { ++notified; });
    // The first round runs whatever ScrollMax says, so the test cannot pass by checking nothing.
    for (int32_t scroll = 0; scroll < doc.view.ScrollMax() || !scroll; scroll += 150) {
        EXPECT_EQ(doc.Settled(scroll, 1).pagesMissing, 0);
        const PageStoreStats stats = doc.store.GetStats();
        EXPECT_LE(stats.bytesUsed + stats.reservedBytes, config.budget);
    }
    EXPECT_GE(notified, 60);
    // 60 pages of 60 x 80 pixels take 864,000 bytes, more than twice the budget, so some had to be
    // dropped on the way.
    EXPECT_GT(doc.store.GetStats().evictions, 0u);
}

// So many pages that their previews alone would fill the store.
TEST(PageStore, PreviewsLeaveRoomForThePagesInView) {
    PageStoreConfig config;
    config.budget = 200'000;  // 13 pages, or 220 previews
    ShownDocument doc(ColouredPages(400), 100, 250, config);
    // A page of 80 and a margin of 14 make 94, so each step moves on by two pages, through the
    // first 300.
    for (int32_t scroll = 0; scroll < 300 * 94; scroll += 188) {
        const ComposedFrame frame = doc.Settled(scroll, 1);
        ASSERT_EQ(frame.pagesExact, frame.pagesDrawn) << scroll;
    }
}

TEST(PageStore, StartsAnewWhenPagesLookDifferent) {
    ShownDocument doc(ColouredPages(2), 100, 200);
    EXPECT_EQ(doc.Settled(0, 1).pagesExact, 2);
    doc.store.SetRenderFlags(0);
    EXPECT_TRUE(doc.store.Lookup(1, 1, 0).exact);
    doc.store.SetRenderFlags(tavro::kRenderThinLines);
    // The old picture is still handed out, marked as stale, so that there is something to show
    // until the new one is rendered.
    EXPECT_TRUE(doc.store.Lookup(1, 1, 0).stale);
    EXPECT_EQ(doc.Settled(0, 1).pagesExact, 2);
}

// Open, scroll, zoom, turn, look at thumbnails of, and close a document while it is rendered.
TEST(PageStore, WorksWhileOneScrolls) {
    for (int round = 0; round < 3; ++round) {
        ShownDocument doc(ColouredPages(40, 300, 400), 500, 400);
        // Calls back into the store from its own notification, which would hang if the store held
        // a plain lock while notifying.
        doc.store.SetNotify([&](int32_t page) { doc.store.Lookup(page, 1, 0); });
        doc.store.SetPriorityPages({30, 20});
        ComposedFrame frame;
        for (int step = 0; step < 60; ++step) {
            const float zoom = step % 20 < 15 ? 1.0f : 1.5f;
            const int32_t rotation = step / 30 * 90;
            doc.store.RequestView(doc.view.PageAt(step * 200), zoom, rotation);
            ASSERT_TRUE(doc.view.Compose(step * 200, zoom, rotation, &frame));
            EXPECT_GT(frame.pagesDrawn, 0);
            if (step == 40) doc.store.SetRenderFlags(tavro::kRenderThinLines);
            std::this_thread::sleep_for(1ms);
        }
        doc.store.RequestStop();
    }
}

}  // namespace
}  // namespace rireriredor
