/*
 * Runs worker threads that render pages, whole, in tiles or as small previews, into a shared cache
 * held to a byte budget. Views tell the planner what they show; a worker takes a request from it,
 * reserves memory, draws with the mutex open, stores the picture and notifies. The mutex guards
 * planner, cache and counters; `work` wakes the workers, `changed` those who wait for them. Start
 * comes first, edits stand between Pause and Resume, and Stop joins the workers before it empties
 * the cache.
 */
#include "app/rendering/page_store.h"

#include <algorithm>
#include <condition_variable>
#include <mutex>
#include <new>
#include <thread>
#include <utility>

#include "app/rendering/render_planner.h"
#include "engine/api/imports.h"
#include "platform/base/memory.h"

namespace rireriredor {

namespace {

constexpr uint64_t kSmallestMaxRender = uint64_t{1} << 20;
constexpr auto kIdleInterval = std::chrono::milliseconds(150);
constexpr int kRendersToTrim = 100;

double MillisecondsSince(PlanClock::time_point start) {
    return std::chrono::duration<double, std::milli>(PlanClock::now() - start).count();
}

// By default a third of the processors, held between one and three: 8 give 2, 16 give 3. Where the
// count is unknown the library reports 0, which gives 1.
int32_t WorkerCount(int32_t configured) {
    return configured > 0 ? configured
                          : std::clamp(static_cast<int32_t>(std::thread::hardware_concurrency()) / 3, 1, 3);
}

// Ties a page cache to the run of its worker, so that none is left once Stop has joined the
// threads.
class PageCacheHandle {
  public:
    explicit PageCacheHandle(tavro::Handle cache) : cache_(cache) {}
    ~PageCacheHandle() { tavro::DeletePageCache(&cache_); }
    PageCacheHandle(const PageCacheHandle&) = delete;
    PageCacheHandle& operator=(const PageCacheHandle&) = delete;
    tavro::Handle Get() const { return cache_; }

  private:
    tavro::Handle cache_;
};

}  // namespace

class PageStore::State {
  public:
    using Lock = std::unique_lock<std::mutex>;
    using Cancel = std::shared_ptr<std::atomic<bool>>;

    void PageStoreWorker(int32_t index);
    // Entered and left with `lock` held but opens it in between, so the caller can't rely on what
    // it read before.
    void Render(Lock& lock, tavro::Handle cache, const RenderRequest& request, const Cancel& cancel);
    bool RenderOne(tavro::Handle cache, const RenderRequest& request, const std::atomic<bool>* cancel,
                   PageBitmap& result, bool& isHopeless);
    void Notify(Lock& lock, int32_t page);
    bool Reserve(uint64_t bytes, bool mayEvict);
    bool Insert(PageBitmap bitmap);
    void StartAnew();

    // Workers also read `document` and `config` without it, so these may change only while no
    // worker runs, as in Start.
    mutable std::mutex mutex;
    std::condition_variable work;     // there may be something to do
    std::condition_variable changed;  // a worker has started, or a render has ended
    std::atomic<bool> stop{false};
    std::vector<std::thread> threads;

    tavro::Handle document = nullptr;
    PageStoreConfig config;
    int32_t starting = 0;
    bool paused = false;
    std::function<void(int32_t)> notify;
    // Atomic because RenderOne and RenderFlags read it without the mutex.
    std::atomic<uint32_t> flags{0};
    std::map<const void*, std::vector<VisiblePage>> views;  // the main one first

    BitmapCache cache;
    PageStoreStats stats;
    // Declared after the three members it is built from. Start and Stop assign to those in place,
    // so the planner goes on working with the same objects.
    RenderPlanner planner{config, cache, stats};
};

PageStore::PageStore() : state_(std::make_unique<State>()) {}

PageStore::~PageStore() {
    Stop();
}

// ---- Workers

bool PageStore::Start(tavro::Handle document, int32_t pageCount, const PageStoreConfig& config) {
    // Comes before the arguments are checked, so even a refused call ends what ran before.
    Stop();
    State& s = *state_;
    const bool isKnownFormat = config.pixelFormat == tavro::kPixelsRgb || config.pixelFormat == tavro::kPixelsBgr;
    if (!document || pageCount < 1 || !isKnownFormat || config.maxRender < kSmallestMaxRender) return false;

    std::vector<tavro::PageGeometry> pages(static_cast<size_t>(pageCount));
    for (int32_t i = 0; i < pageCount; ++i) tavro::GetPageGeometry(document, i + 1, &pages[static_cast<size_t>(i)]);
    const auto begin = PlanClock::now();
    State::Lock lock(s.mutex);
    s.document = document;
    s.config = config;
    s.config.workers = WorkerCount(config.workers);
    s.planner.Start(std::move(pages));
    s.planner.HoldIdleWork(true);
    s.stop = s.paused = false;
    try {
        // The mutex is held here, so no new worker can report before `starting` counts it; the
        // wait below lets them in. A thread that can't be created throws before the count goes up,
        // so nobody waits for it.
        while (static_cast<int32_t>(s.threads.size()) < s.config.workers) {
            const auto index = static_cast<int32_t>(s.threads.size());
            s.threads.emplace_back([&s, index] { s.PageStoreWorker(index); });
            ++s.starting;
        }
    } catch (const std::system_error&) {
        ++s.stats.workerStartFailures;  // the workers that did start have to do
    }
    s.changed.wait(lock, [&] { return s.starting == 0; });
    s.stats.startTime = MillisecondsSince(begin);
    if (s.planner.Workers() > 0) return true;
    // Stop locks the mutex itself, so holding it here would deadlock. It is reached only when not
    // one worker got a page cache.
    lock.unlock();
    Stop();
    return false;
}

void PageStore::RequestStop() {
    State& s = *state_;
    const std::lock_guard lock(s.mutex);
    s.stop = true;
    s.planner.CancelAll();
    // Sleeping workers have to see `stop`, and a RenderNow that waits on `changed` should not sit
    // out its budget.
    s.work.notify_all();
    s.changed.notify_all();
}

void PageStore::Stop() {
    State& s = *state_;
    RequestStop();
    // The mutex is open here because a worker needs it to leave its loop. Called from the notify
    // callback, this would make a worker join itself.
    for (std::thread& thread : s.threads) thread.join();
    s.threads.clear();
    const std::lock_guard lock(s.mutex);
    // With the threads gone, nothing can add a picture any more. The callback, the render flags
    // and the views' pages stay for the next Start.
    s.cache = {};
    s.stats = {};
    s.planner.Start({});
}

void PageStore::Pause() {
    State& s = *state_;
    State::Lock lock(s.mutex);
    // This keeps workers from taking requests, while CancelAll cuts short those that run. A render
    // runs until Finished, which follows its notify callback, so a callback that waits for the
    // pausing thread would block both.
    s.paused = true;
    s.planner.CancelAll();
    s.changed.wait(lock, [&] { return !s.planner.IsAnyRunning(); });
}

void PageStore::Resume(const PageChanges& changes) {
    State& s = *state_;
    const std::lock_guard lock(s.mutex);
    // Goes first, because the page numbers used below are those of the changed document.
    if (!changes.formerNumbers.empty()) s.planner.Renumber(changes.formerNumbers);
    const auto change = [&](int32_t page) {
        tavro::PageGeometry geometry;
        if (tavro::GetPageGeometry(s.document, page, &geometry)) s.planner.ChangePage(page, geometry);
    };
    for (int32_t page = 1; changes.all && page <= s.planner.PageCount(); ++page) change(page);
    for (const int32_t page : changes.pages) change(page);
    s.planner.PlanAnew(PlanClock::now());
    s.paused = false;
    s.work.notify_all();
}

void PageStore::State::PageStoreWorker(int32_t index) {
    // Made before the mutex is taken, so that workers can open theirs side by side, and declared
    // before `lock`, so that it is deleted after the mutex is released.
    const PageCacheHandle page(
        index < config.failingWorkers ? nullptr : tavro::CreatePageCache(document, config.pixelFormat, 0, 0, 0));
    Lock lock(mutex);
    // Counted down even when the page cache failed, or Start would wait forever.
    --starting;
    changed.notify_all();
    if (!page.Get()) {
        ++stats.workerStartFailures;
        return;
    }
    planner.WorkerStarted();

    auto cancel = std::make_shared<std::atomic<bool>>(false);
    int renders = 0;  // since free memory went back to the system
    while (!stop) {
        // Pictures are freed with the mutex open, since giving back large blocks would hold up the
        // window. The loop then begins again, as `stop` or `paused` may have changed meanwhile.
        if (auto dropped = cache.TakeDropped(); !dropped.empty()) {
            lock.unlock();
            dropped.clear();
            lock.lock();
            continue;
        }
        if (paused) {
            work.wait(lock);
            continue;
        }
        // Pages that nobody sees would keep a slow disk from serving the rest of the file.
        if (planner.IsIdleWorkHeld()) {
            lock.unlock();
            const bool isBeingRead = tavro::pdfImportIsBeingRead(document) != 0;
            lock.lock();
            planner.HoldIdleWork(isBeingRead);
            // The mutex was open during the question, so both need another look.
            if (stop || paused) continue;
        }
        const std::optional<RenderRequest> request = planner.Take(cancel, PlanClock::now());
        if (!request) {
            if (planner.IsSettling(PlanClock::now())) {
                // Nobody notifies when a delay merely runs out, so the worker looks again by
                // itself.
                work.wait_for(lock, kIdleInterval);
            } else if (renders >= kRendersToTrim) {
                // Between the pictures that are kept lie the holes of those that were dropped.
                renders = 0;
                // Trimming waits for a moment without work. Another round follows and not a wait,
                // because a request that came while the mutex was open has already sent its
                // signal.
                lock.unlock();
                base::ReleaseFreeMemory();
                lock.lock();
            } else {
                work.wait(lock);
            }
            continue;
        }
        Render(lock, page.Get(), *request, cancel);
        ++renders;
        planner.Finished(*request);
        changed.notify_all();
        work.notify_all();  // what waited for a free worker or for room
        // The old flag may be set, or be set late; the next render must not be stopped by it.
        cancel = std::make_shared<std::atomic<bool>>(false);
    }
}

void PageStore::State::Render(Lock& lock, tavro::Handle page, const RenderRequest& request, const Cancel& cancel) {
    const double waited = MillisecondsSince(request.queuedAt);
    Smooth(stats.queueWait, waited);
    if (request.kind == RequestKind::InView) {
        Smooth(stats.visibleQueueWait, waited);
        stats.longestVisibleWait = std::max(stats.longestVisibleWait, waited);
    }
    lock.unlock();
    const auto begin = PlanClock::now();
    PageBitmap bitmap, preview;
    bool rendered = false, outOfMemory = false, isHopeless = false;
    try {
        rendered = RenderOne(page, request, cancel.get(), bitmap, isHopeless);
        if (rendered && bitmap.wholePage && !bitmap.preview && config.previewFactor > 1) {
            // Scales down pixels that are at hand, which spares the page a second render for its
            // preview.
            preview = MakePreview(bitmap, config.previewFactor);
        }
    } catch (const std::bad_alloc&) {
        // MakePreview can run out of memory too, after `rendered` has become true.
        rendered = false;
        outOfMemory = true;
    }
    lock.lock();

    stats.outOfMemory += outOfMemory;
    // Tested before failure, because a render that was cut short can also come back as hopeless,
    // and its page would be given up for nothing.
    if (cancel->load()) {
        ++stats.cancelled;
        return;
    }
    if (!rendered) {
        ++stats.renderFailures;
        // A lack of room may pass, so such a page is not given up. For one that is, the callback
        // runs as well, so that a view can ask IsGivenUp.
        if (!isHopeless && !outOfMemory) return;
        planner.GiveUp(request);
        return Notify(lock, request.page);
    }
    planner.RenderTook(MillisecondsSince(begin));
    // The mutex was open while the page was drawn, so the planner is asked whether the result is
    // still wanted.
    if (!planner.IsCurrent(request)) {
        ++stats.discardedAfterRender;
        return;
    }
    const bool delivered = Insert(std::move(bitmap));
    if (delivered && request.previewOnly) ++stats.previewOnlyPreviews;
    if (preview.IsValid()) Insert(std::move(preview));
    if (delivered) Notify(lock, request.page);
}

void PageStore::State::Notify(Lock& lock, int32_t page) {
    if (!notify) return;
    ++stats.notifications;
    // A copy, since SetNotify may replace the member once the mutex is open. It must be open,
    // because a callback that calls Lookup would otherwise deadlock.
    const auto callback = notify;
    lock.unlock();
    callback(page);
    lock.lock();
}

bool PageStore::State::Insert(PageBitmap bitmap) {
    const bool isPreview = bitmap.preview;
    if (!cache.Insert(std::make_shared<const PageBitmap>(std::move(bitmap)))) return false;
    ++(isPreview ? stats.previewsInserted : stats.bitmapsInserted);
    // The minimum keeps the unsigned subtraction from wrapping. With the default budget of 192 MiB
    // and 80 reserved, room is 112, below the 128 of KeptBytes, so the cache may keep 112. This
    // picture's own reservation ended with RenderOne and isn't counted twice.
    const uint64_t room = config.budget - std::min(config.budget, planner.ReservedBytes());
    stats.evictions += cache.EvictPreviews(config.KeptPreviewBytes(), planner.Focus());
    stats.evictions += cache.Evict(std::min(room, config.KeptBytes()), planner.Focus());
    return true;
}

// A running render's picture counts against the budget.
bool PageStore::State::Reserve(uint64_t bytes, bool mayEvict) {
    const std::lock_guard lock(mutex);
    // Checked and booked under one lock, so two workers can't take the same room. With a budget of
    // 192 MiB, 120 cached, 40 reserved and 50 asked for, this is 90 and the cache has to shrink to
    // 102. Idle work may not evict and fails instead.
    const uint64_t promised = planner.ReservedBytes() + bytes;
    if (mayEvict) {
        stats.evictions += cache.Evict(config.budget - std::min(config.budget, promised), planner.Focus());
    }
    if (cache.Bytes() + promised > config.budget) {
        ++stats.noRoom;
        return false;
    }
    planner.SetReservedBytes(promised);
    stats.peakBytes = std::max(stats.peakBytes, cache.Bytes() + promised);
    return true;
}

bool PageStore::State::RenderOne(tavro::Handle page, const RenderRequest& request, const std::atomic<bool>* cancel,
                                 PageBitmap& result, bool& isHopeless) {
    float zoom = ZoomFromPercent(request.zoomPercent);
    if (request.previewOnly) zoom /= static_cast<float>(config.previewFactor);
    // Read with the mutex open, although Resume changes page geometry. Resume therefore needs a
    // Pause before it, which waits for running renders.
    if (!planner.MeasurePage(request.page, request.zoomPercent, request.rotation, result.pageWidth,
                             result.pageHeight)) {
        return false;
    }
    result.page = request.page;
    result.zoomPercent = request.zoomPercent;
    result.rotation = request.rotation;
    result.wholePage = request.wholePage;
    result.preview = request.previewOnly;
    result.tileColumn = request.tileColumn;
    result.tileRow = request.tileRow;
    result.width = result.pageWidth;
    result.height = result.pageHeight;
    int32_t wholeHeight = result.pageHeight;
    if (request.previewOnly) {
        // At a factor of 4 a page of 1000 by 1401 pixels becomes 250 by 350. The lower limit keeps
        // very narrow pages from vanishing.
        result.width = std::max(1, result.pageWidth / config.previewFactor);
        result.height = wholeHeight = std::max(1, result.pageHeight / config.previewFactor);
    } else if (!request.wholePage) {
        // Qualified because the plain name would find PageStore's member. Tiles at the far edges
        // are cut: with 1000 rows and tiles of 300, row 3 starts at 900 and is 100 high, while row
        // 4 would be negative and is refused.
        const TilePlan plan = rireriredor::PlanTiles(config, result.pageWidth, result.pageHeight);
        result.tileX = request.tileColumn * plan.tileWidth;
        result.tileY = request.tileRow * plan.tileHeight;
        result.width = std::min(plan.tileWidth, result.pageWidth - result.tileX);
        result.height = std::min(plan.tileHeight, result.pageHeight - result.tileY);
        if (!plan.tiled || result.width <= 0 || result.height <= 0) return false;
    }

    // Three bytes a pixel, widened before multiplying because the product can exceed an int32_t.
    const uint64_t size = static_cast<uint64_t>(result.width) * static_cast<uint64_t>(result.height) * 3;
    const uint64_t bytes = base::BlockBytes(size);
    if (size > config.maxRender) {
        const std::lock_guard lock(mutex);
        ++stats.tooLarge;
        return false;
    }
    if (!Reserve(bytes, request.kind != RequestKind::Idle)) return false;
    // Gives the room back on every way out, also when resize throws. It subtracts from the present
    // sum, which other workers may have changed.
    struct Reservation {
        State& state;
        uint64_t bytes;
        ~Reservation() {
            const std::lock_guard lock(state.mutex);
            state.planner.SetReservedBytes(state.planner.ReservedBytes() - bytes);
        }
    } const reservation{*this, bytes};

    result.pixels.resize(size);
    if (!tavro::PageCacheSetTarget(page, result.pixels.data(), result.width, result.height, result.width * 3,
                                   config.pixelFormat)) {
        return false;
    }
    tavro::TPageRenderInfo info{};
    info.structSize = sizeof info;
    info.flags = flags;
    info.zoom = zoom;
    info.left = static_cast<float>(result.tileX) / zoom;
    // Rows count from the top, but the engine wants the distance from the bottom, in units before
    // zoom. In a page of 1000 rows at zoom 2, a tile of 300 rows that starts at 300 gets (1000 -
    // 300 - 300) / 2 = 200.
    info.bottom = static_cast<float>(wholeHeight - result.tileY - result.height) / zoom;
    info.width = result.width;
    info.height = result.height;
    info.rotation = request.rotation;
    info.cancel = cancel;
    const bool rendered = tavro::pdfRenderCachedPage(page, request.page, info.width, info.height, 1, 1, &info) != 0;
    // The worker's page cache outlives this call, while the pixels move on with the picture, so it
    // must not keep pointing at them.
    tavro::PageCacheSetTarget(page, nullptr, 0, 0, 0, config.pixelFormat);
    // Set only after the engine has tried; the returns above leave it false.
    isHopeless = !rendered;
    return rendered;
}

// ---- For views

void PageStore::SetNotify(std::function<void(int32_t)> notify) {
    const std::lock_guard lock(state_->mutex);
    state_->notify = std::move(notify);
}

void PageStore::RequestView(int32_t page, float zoom, int32_t rotation) {
    State& s = *state_;
    const std::lock_guard lock(s.mutex);
    s.planner.RequestView(page, ZoomPercent(zoom), NormalizeRotation(rotation), PlanClock::now());
    s.work.notify_all();
}

void PageStore::SetVisiblePages(float zoom, int32_t rotation, const std::vector<VisiblePage>& pages,
                                const void* furtherView) {
    State& s = *state_;
    const std::lock_guard lock(s.mutex);
    // A view replaces only its own pages, and the planner gets those of all views joined: 3 and 4
    // from the main one and 9 from another give 3, 4, 9. Zoom and rotation are the caller's and go
    // with the whole list.
    s.views[furtherView] = pages;
    std::vector<VisiblePage> all;
    for (const auto& [view, shown] : s.views) all.insert(all.end(), shown.begin(), shown.end());
    s.planner.SetVisiblePages(ZoomPercent(zoom), NormalizeRotation(rotation), all, PlanClock::now());
    s.work.notify_all();
}

void PageStore::ForgetView(const void* furtherView) {
    const std::lock_guard lock(state_->mutex);
    state_->views.erase(furtherView);
}

void PageStore::SetPriorityPages(const std::vector<int32_t>& pages) {
    State& s = *state_;
    const std::lock_guard lock(s.mutex);
    s.planner.SetPriorityPages(pages);
    s.work.notify_all();
}

PageBitmapLookup PageStore::Lookup(int32_t page, float zoom, int32_t rotation) {
    State& s = *state_;
    const std::lock_guard lock(s.mutex);
    const int32_t percent = ZoomPercent(zoom);
    PageBitmapLookup result;
    result.bitmap = s.cache.Lookup(page, percent, NormalizeRotation(rotation));
    // A preview is not exact even at the right zoom. Exact says nothing of age: such a picture may
    // still be stale.
    result.exact = result.bitmap && !result.bitmap->preview && result.bitmap->zoomPercent == percent;
    result.stale = s.cache.IsStale(page, result.bitmap.get());
    ++(result.exact ? s.stats.exactHits : result.bitmap ? s.stats.placeholderHits : s.stats.misses);
    return result;
}

void PageStore::CollectTiles(int32_t page, float zoom, int32_t rotation, std::vector<PageBitmapLookup>* tiles) {
    if (!tiles) return;
    State& s = *state_;
    const std::lock_guard lock(s.mutex);
    tiles->clear();
    for (auto& tile : s.cache.Tiles(page, ZoomPercent(zoom), NormalizeRotation(rotation))) {
        // Asked before the tile is moved from.
        const bool stale = s.cache.IsStale(page, tile.get());
        tiles->push_back({std::move(tile), true, stale});
    }
}

TilePlan PageStore::PlanTiles(int32_t pageWidth, int32_t pageHeight) const {
    return rireriredor::PlanTiles(state_->config, pageWidth, pageHeight);
}

bool PageStore::RenderNow(int32_t page, float zoom, int32_t rotation, int32_t bandTop, int32_t bandBottom,
                          int32_t budget) {
    State& s = *state_;
    State::Lock lock(s.mutex);
    // Without a worker free to take requests, the wait would only use up the budget.
    if (page < 1 || page > s.planner.PageCount() || s.threads.empty() || s.paused) return false;
    const auto missing = [&] {
        return s.planner.MissingParts(page, ZoomPercent(zoom), NormalizeRotation(rotation), bandTop, bandBottom);
    };
    const std::vector<RenderRequest> wanted = missing();
    if (wanted.empty()) return true;
    ++s.stats.synchronousRenders;
    s.planner.QueueUrgent(wanted, PlanClock::now());
    s.work.notify_all();
    const auto isPending = [&](const RenderRequest& request) { return s.planner.IsPending(request); };
    // The wait ends when no request is pending, which is not the same as success: one may have
    // failed or been dropped. So the missing parts are looked up again afterwards.
    s.changed.wait_for(lock, std::chrono::milliseconds(budget),
                       [&] { return s.stop || std::none_of(wanted.begin(), wanted.end(), isPending); });
    return missing().empty();
}

bool PageStore::IsCurrent(int32_t page, float zoom, int32_t rotation, int32_t bandTop, int32_t bandBottom) const {
    const State& s = *state_;
    const std::lock_guard lock(s.mutex);
    // True at once when nothing is stale, even if the page has no picture yet.
    return !s.cache.HasStale(page) ||
           s.planner.MissingParts(page, ZoomPercent(zoom), NormalizeRotation(rotation), bandTop, bandBottom).empty();
}

bool PageStore::IsGivenUp(int32_t page, float zoom) const {
    const std::lock_guard lock(state_->mutex);
    return state_->planner.IsGivenUp(page, ZoomPercent(zoom));
}

// The caller holds the mutex.
void PageStore::State::StartAnew() {
    planner.StartAnew();
    work.notify_all();
}

void PageStore::SetRenderFlags(uint32_t flags) {
    State& s = *state_;
    const std::lock_guard lock(s.mutex);
    // The flags are in place before the workers wake, so what they draw next uses them. Setting
    // the same flags again leaves the pictures alone.
    if (s.flags.exchange(flags) != flags) s.StartAnew();
}

uint32_t PageStore::RenderFlags() const {
    return state_->flags;
}

PageStoreStats PageStore::GetStats() const {
    const State& s = *state_;
    const std::lock_guard lock(s.mutex);
    // The counters are copied as they stand; the present state is then filled in under the same
    // lock, so the figures belong together.
    PageStoreStats stats = s.stats;
    stats.bytesUsed = s.cache.Bytes();
    stats.bitmapsCached = s.cache.Count();
    stats.workersConfigured = s.config.workers;
    s.planner.FillStats(stats);
    return stats;
}

}  // namespace rireriredor
