#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "app/rendering/page_bitmap.h"
#include "engine/api/render.h"

namespace rireriredor {

struct PageStoreConfig {
    uint64_t budget = uint64_t{192} << 20;  // bytes of pixels, running renders included
    int32_t workers = 0;                    // 0: as many as suit the machine, one to three
    int32_t ahead = 4, behind = 1;          // pages rendered before one gets there
    int32_t idleDelay = 0;                  // milliseconds after a page change before idle work begins
    bool adaptive = true;                   // looks less far ahead when rendering is slow
    int32_t idlePrefetch = 256;             // pages
    bool previews = true;                   // of all pages, when there is nothing else to do
    int32_t previewFactor = 4;              // how much smaller they are; 1 for none
    int32_t pixelFormat = tavro::kPixelsBgr;
    uint64_t maxRender = uint64_t{256} << 20;  // the largest picture of one render
    uint64_t maxUntiled = uint64_t{16} << 20;  // the largest page rendered whole
    int32_t tileSize = 0;                      // 0: strips as wide as the page
    int32_t failingWorkers = 0;                // for tests: so many get no page cache

    // What finished pictures may take. The rest is for running renders and for what the engine keeps of them.
    uint64_t KeptBytes() const { return budget / 3 * 2; }
    // The previews' share of KeptBytes. Without it those of a long document would crowd out the pages on screen.
    uint64_t KeptPreviewBytes() const { return budget / 4; }
};

struct PageBitmapLookup {
    std::shared_ptr<const PageBitmap> bitmap;  // null when nothing fits
    bool exact = false;                        // of the size that was asked for
    bool stale = false;                        // from before the last change of the page
};

// What an edit did.
struct PageChanges {
    bool all = false;            // any page may look different
    std::vector<int32_t> pages;  // else these
    // For each page that there is now, the number that it had before, or 0. Empty when no page came, went or moved.
    std::vector<int32_t> formerNumbers;
};

struct TilePlan {
    bool tiled = false;
    int32_t width = 0, height = 0;
    int32_t columns = 1, rows = 1;
    int32_t tileWidth = 0, tileHeight = 0;
};

// A page that a view shows, and which part of it, in pixels of the page.
struct VisiblePage {
    int32_t page = 0;
    int32_t left = 0, top = 0, right = 0, bottom = 0;
};

// For the diagnostics of the window and for tests. Times are milliseconds.
struct PageStoreStats {
    uint64_t exactHits = 0, placeholderHits = 0, misses = 0;
    uint64_t synchronousRenders = 0;
    uint64_t bitmapsInserted = 0;  // previews not counted
    uint64_t evictions = 0, staleDropped = 0, renderFailures = 0, workerStartFailures = 0;
    uint64_t throttledPlans = 0, requestsDropped = 0, duplicatesSkipped = 0, discardedAfterRender = 0;
    uint64_t cancelled = 0;  // renders given up because the view moved on
    uint64_t outOfMemory = 0, tooLarge = 0, noRoom = 0;
    uint64_t notifications = 0, idleTopUps = 0, prefetchSkipped = 0;
    uint64_t previewOnlyPreviews = 0, priorityPreviews = 0, previewsInserted = 0;

    // The present state
    uint64_t bytesUsed = 0, reservedBytes = 0, peakBytes = 0, bitmapsCached = 0, viewVersion = 0;
    double renderTime = 0, queueWait = 0, visibleQueueWait = 0, longestVisibleWait = 0, startTime = 0;
    int32_t prefetchAhead = 0, prefetchBehind = 0;
    int32_t workersStarted = 0, workersConfigured = 0;
    int32_t queueLength = 0, queuedVisible = 0, queuedOther = 0, inFlight = 0;
    int32_t pagesCached = 0;  // percent
};

// Renders the pages of a document in the background and keeps the pictures within a budget.
//
// Some pages take seconds to draw, and the window has to go on living meanwhile. So a paint takes whatever picture
// there is, old, too small or a preview, and the right one comes behind it. Three things always hold: nobody here reads
// the document between Pause and Resume, so an edit never meets a half-drawn page; a picture of a page from before its
// change is shown, but never counts as the page; and running renders are in the budget, so that no document can take
// all memory. The functions for views are for the thread of the window; none of them but RenderNow waits for a render.
class PageStore {
  public:
    PageStore();
    ~PageStore();
    PageStore(const PageStore&) = delete;
    PageStore& operator=(const PageStore&) = delete;

    bool Start(tavro::Handle document, int32_t pageCount, const PageStoreConfig& config = {});
    void RequestStop();  // gives up running renders and does not wait
    void Stop();         // waits; the store can start again
    // Called before and after an edit. Pause gives up running renders and waits for their end; then nothing reads the
    // document until Resume. The pictures of changed pages are shown until their new ones are there, unless the page's
    // size has changed.
    void Pause();
    void Resume(const PageChanges& changes = {});
    // Called on a worker, after a page's picture has come into the store.
    void SetNotify(std::function<void(int32_t page)> notify);

    // Tells where the view goes: its first page. Call it before the frame is composed.
    void RequestView(int32_t page, float zoom, int32_t rotation);
    // Tells all that a view shows. DocumentView::Compose calls it. Views beside the main one say who they are.
    void SetVisiblePages(float zoom, int32_t rotation, const std::vector<VisiblePage>& pages,
                         const void* furtherView = nullptr);
    void ForgetView(const void* furtherView);
    // Pages that one is likely to jump to.
    void SetPriorityPages(const std::vector<int32_t>& pages);

    // The best picture of a whole page.
    PageBitmapLookup Lookup(int32_t page, float zoom, int32_t rotation);
    void CollectTiles(int32_t page, float zoom, int32_t rotation, std::vector<PageBitmapLookup>* tiles);
    TilePlan PlanTiles(int32_t pageWidth, int32_t pageHeight) const;
    // Waits until what these rows of the page need is there; a negative `bandBottom` is the page's end. False when it
    // takes longer than the budget, in milliseconds: it then comes as any other.
    bool RenderNow(int32_t page, float zoom, int32_t rotation, int32_t bandTop, int32_t bandBottom,
                   int32_t budget = 250);

    // Whether what Lookup and CollectTiles give for these rows holds the last change of the page.
    bool IsCurrent(int32_t page, float zoom, int32_t rotation, int32_t bandTop, int32_t bandBottom) const;

    // A page that cannot be drawn, mostly for want of memory, is tried once for each zoom.
    bool IsGivenUp(int32_t page, float zoom) const;

    void SetRenderFlags(uint32_t flags);  // other flags make all pictures stale
    uint32_t RenderFlags() const;

    PageStoreStats GetStats() const;

  private:
    class State;
    const std::unique_ptr<State> state_;
};

}  // namespace rireriredor
