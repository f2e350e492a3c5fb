/*
 * Decides which pages or tiles are rendered next and in which order. A change of view leads to a
 * new plan: the wanted requests are compared with the cache, the running renders and the queue,
 * what is no longer wanted leaves the queue, and renders may be told to stop. Workers call Take,
 * which moves the most urgent request to the running ones, and Finished, which removes it there.
 * When the queue is empty, Take fills it with idle work as far as the byte budgets allow. The
 * methods take no lock, so calls from several threads have to be kept apart by the caller.
 */
#include "app/rendering/render_planner.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <tuple>
#include <utility>

#include "platform/base/memory.h"

namespace rireriredor {

namespace {

using namespace std::chrono_literals;

constexpr auto kZoomSettles = 80ms;  // while one turns the wheel, only what is seen is worth rendering
constexpr int32_t kPreviewZoom = 100;
constexpr int32_t kWidestStrip = 4096;  // pages that are wider are cut into squares
constexpr int32_t kSquare = 1024, kSmallestTile = 64;

// The versions are compared the other way round, so the newest view comes first. Then the lower
// kind, the smaller distance and the older sequence win: at equal version and kind, distance 1
// with sequence 9 goes before distance 2 with sequence 4.
bool IsMoreUrgent(const RenderRequest& a, const RenderRequest& b) {
    return std::tuple(b.viewVersion, a.kind, a.distance, a.sequence) <
           std::tuple(a.viewVersion, b.kind, b.distance, b.sequence);
}

const RenderRequest* FindSame(const std::vector<RenderRequest>& requests, const RenderRequest& request) {
    const auto same = [&](const RenderRequest& other) { return other.IsSameWork(request); };
    const auto found = std::find_if(requests.begin(), requests.end(), same);
    return found == requests.end() ? nullptr : &*found;
}

double Seconds(PlanClock::duration duration) {
    return std::chrono::duration<double>(duration).count();
}

}  // namespace

// Kind, distance and version are left out on purpose: a tile that comes into view is still the
// same work, so Replan can raise its urgency instead of queueing it twice.
bool RenderRequest::IsSameWork(const RenderRequest& o) const {
    return std::tie(page, zoomPercent, rotation, wholePage, tileColumn, tileRow, previewOnly) ==
           std::tie(o.page, o.zoomPercent, o.rotation, o.wholePage, o.tileColumn, o.tileRow, o.previewOnly);
}

// A page above the limit, the smaller of maxUntiled and a tenth of the budget, is cut into strips
// of full width or into squares. With a limit of 3,000,000 bytes, a page of 2000 by 2800 pixels
// has rows of 6000 bytes and gets strips of 500 rows, six in all, the last one shorter. For an
// empty page a tile size can be 0, so callers that divide by it check the page with MeasurePage
// first.
TilePlan PlanTiles(const PageStoreConfig& config, int32_t pageWidth, int32_t pageHeight) {
    TilePlan plan{false, pageWidth, pageHeight, 1, 1, pageWidth, pageHeight};
    if (pageWidth <= 0 || pageHeight <= 0) return plan;
    uint64_t limit = config.maxUntiled;
    if (config.budget / 10) limit = std::min(limit, config.budget / 10);
    const uint64_t rowBytes = static_cast<uint64_t>(pageWidth) * 3;
    if (rowBytes * static_cast<uint64_t>(pageHeight) <= limit) return plan;
    plan.tiled = true;
    if (config.tileSize > 0 || pageWidth > kWidestStrip) {
        plan.tileWidth = plan.tileHeight = std::max(kSmallestTile, config.tileSize > 0 ? config.tileSize : kSquare);
    } else {
        // The cast can't overflow: the whole page takes more than the limit, so the quotient is at
        // most the page's height.
        plan.tileHeight = std::max(kSmallestTile, static_cast<int32_t>(limit / rowBytes));
    }
    plan.tileHeight = std::min(plan.tileHeight, pageHeight);
    plan.columns = (pageWidth + plan.tileWidth - 1) / plan.tileWidth;
    plan.rows = (pageHeight + plan.tileHeight - 1) / plan.tileHeight;
    return plan;
}

void RenderPlanner::Start(std::vector<tavro::PageGeometry> pages) {
    pages_ = std::move(pages);
    queue_.clear();
    running_.clear();
    givenUp_.clear();
    generation_ = 0;
    sequence_ = 0;
    workers_ = 0;
    renderTime_ = 0;
    reservedBytes_ = 0;
    currentPage_ = 1;
    // A zoom of 0 means that no view is known yet: ChangeView takes the next one as the first, and
    // no idle work is planned until then.
    zoomPercent_ = rotation_ = 0;
    viewVersion_ = 1;
    view_ = {};
    flips_.clear();
    speed_ = 0;
    direction_ = ahead_ = behind_ = 0;
    pageChanged_ = zoomChanged_ = std::nullopt;
    priorityPages_.clear();
    priorityCursor_ = 0;
    // Differs from viewVersion_, which starts at 1, so the first ResetMarks sizes done_ for the
    // new pages.
    markedVersion_ = 0;
    markedPage_ = markedZoom_ = ring_ = 0;
    idleRequests_ = 0;
}

void RenderPlanner::RenderTook(double milliseconds) {
    Smooth(renderTime_, milliseconds);
}

// Gives the size in pixels as shown, with the sides swapped at 90 and 270 degrees. True means that
// both are above 0, which divisions by the tile size rely on. For a number outside the document it
// returns false and leaves width and height untouched.
bool RenderPlanner::MeasurePage(int32_t page, int32_t zoomPercent, int32_t rotation, int32_t& width,
                                int32_t& height) const {
    if (page < 1 || page > PageCount()) return false;
    const tavro::PageGeometry& geometry = pages_[static_cast<size_t>(page) - 1];
    const float zoom = ZoomFromPercent(zoomPercent);
    width = tavro::PagePixels(geometry.Width(), zoom);
    height = tavro::PagePixels(geometry.Height(), zoom);
    if (rotation % 180) std::swap(width, height);
    return width > 0 && height > 0;
}

// ---- What one looks at

void RenderPlanner::RequestView(int32_t page, int32_t zoomPercent, int32_t rotation, Time now) {
    // The order matters: the speed decides how far to look ahead, and Replan needs that as well as
    // the page, zoom and version that ChangeView sets.
    MeasureSpeed(page, now);
    ChooseLookAhead();
    ChangeView(page, zoomPercent, rotation, now);
    Replan(now);
}

void RenderPlanner::SetVisiblePages(int32_t zoomPercent, int32_t rotation, const std::vector<VisiblePage>& visible,
                                    Time now) {
    if (visible.empty()) return;
    const bool showsCurrent = std::any_of(visible.begin(), visible.end(),
                                          [&](const VisiblePage& shown) { return shown.page == currentPage_; });
    view_ = {zoomPercent, rotation, visible};
    // Without an earlier view ahead_ and behind_ are still 0 from Start. ChangeView sets
    // zoomPercent_, so this has to be asked before it.
    if (!zoomPercent_) ChooseLookAhead();
    // The current page stays while it is among the visible ones; otherwise the first of the list
    // takes over.
    ChangeView(showsCurrent ? currentPage_ : visible.front().page, zoomPercent, rotation, now);
    Replan(now);
}

ViewFocus RenderPlanner::Focus() const {
    if (view_.pages.empty()) return {currentPage_};
    const auto [first, last] = std::ranges::minmax(view_.pages, {}, &VisiblePage::page);
    return {currentPage_, first.page, last.page, view_.zoomPercent, view_.rotation};
}

void RenderPlanner::MeasureSpeed(int32_t page, Time now) {
    flips_.push_back({now, page});
    while (flips_.size() > 1 && now - flips_.front().time > 1s) flips_.pop_front();
    const double elapsed = Seconds(now - flips_.front().time);
    // Pages per second, negative when going back: from page 10 to 14 in 0.5 s is 8. When 0.05 s or
    // less have passed, the former speed stays. That includes a flip after a long pause, which is
    // alone in the list with an elapsed time of 0.
    if (elapsed > 0.05) speed_ = (page - flips_.front().page) / elapsed;
}

void RenderPlanner::ChooseLookAhead() {
    ahead_ = config_.ahead;
    behind_ = config_.behind;
    if (std::abs(speed_) > 0.1) ahead_ += static_cast<int32_t>(std::min(std::abs(speed_), 6.0));
    if (!config_.adaptive || renderTime_ <= 1) return;
    // How many renders get done while one turns a page.
    const double done = std::max(workers_, 1) * 1000 / renderTime_ / std::max(std::abs(speed_), 0.5);
    // With 2 workers, 100 ms a render and 4 pages a second, 5 renders get done for each page
    // turned. Less one that is 4, so an ahead_ of 6 shrinks to 4. At 0 or below, nothing is
    // fetched on either side.
    const int32_t worthIt = static_cast<int32_t>(std::min(done, 1e6)) - 1;
    if (worthIt < ahead_) ++stats_.throttledPlans;
    ahead_ = std::clamp(worthIt, 0, ahead_);
    if (worthIt <= 0) behind_ = 0;
}

void RenderPlanner::ChangeView(int32_t page, int32_t zoomPercent, int32_t rotation, Time now) {
    const bool isFirst = !zoomPercent_;
    const bool isNewPage = page != currentPage_, isNewZoom = !isFirst && zoomPercent != zoomPercent_;
    const bool isNewRotation = rotation != rotation_;
    if (isFirst || isNewPage || isNewZoom || isNewRotation) ++viewVersion_;
    if (isNewPage) {
        direction_ = page > currentPage_ ? 1 : -1;
        pageChanged_ = now;
        currentPage_ = page;
        SortPriorityPages();
    }
    // The first zoom isn't noted as a change, so a newly opened document gets its neighbours
    // without waiting for kZoomSettles.
    if (isNewZoom) zoomChanged_ = now;
    if (isNewRotation) ++generation_;
    zoomPercent_ = zoomPercent;
    rotation_ = rotation;
}

bool RenderPlanner::ZoomedJustNow(Time now) const {
    return zoomChanged_ && now - *zoomChanged_ < kZoomSettles;
}

// ---- Requests for the view

RenderRequest RenderPlanner::RequestFor(int32_t page, RequestKind kind, int32_t distance) const {
    RenderRequest request;
    request.page = page;
    request.zoomPercent = zoomPercent_;
    request.rotation = rotation_;
    request.kind = kind;
    request.distance = distance;
    return request;
}

void RenderPlanner::Replan(Time now) {
    const std::vector<RenderRequest> wanted = WantedRequests(now);
    // Idle requests go too, unless the view now wants the same work.
    stats_.requestsDropped += std::erase_if(
        queue_, [&](const RenderRequest& queued) { return !IsCurrent(queued) || !FindSame(wanted, queued); });
    for (const RenderRequest& request : wanted) {
        if (cache_.IsCached(request.page, request.zoomPercent, request.rotation, request.wholePage, request.tileColumn,
                            request.tileRow)) {
            continue;
        }
        if (IsRunning(request)) {
            ++stats_.duplicatesSkipped;
        } else if (auto* queued = const_cast<RenderRequest*>(FindSame(queue_, request))) {
            ++stats_.duplicatesSkipped;
            // Only the urgency changes, not what IsSameWork compares. The sequence stays, so among
            // equals the request that has waited longer goes first.
            queued->viewVersion = viewVersion_;
            queued->kind = request.kind;
            queued->distance = request.distance;
        } else {
            Queue(request, now);
        }
    }
    // Sorted before the next call, because CancelUnwanted judges by the front of the queue.
    std::sort(queue_.begin(), queue_.end(), IsMoreUrgent);
    CancelUnwanted(wanted);
}

std::vector<RenderRequest> RenderPlanner::WantedRequests(Time now) const {
    std::vector<RenderRequest> wanted;
    int32_t first = currentPage_, last = currentPage_;
    bool isTiled = false;
    // The rectangles of the view hold for its own zoom and rotation. After a change of either they
    // can't tell which tiles are seen, and just the current page is planned until SetVisiblePages
    // brings new ones.
    if (view_.zoomPercent == zoomPercent_ && view_.rotation == rotation_) {
        int32_t distance = 0;
        for (const VisiblePage& visible : view_.pages) {
            isTiled |= AddVisible(visible, distance++, wanted);
            first = std::min(first, visible.page);
            last = std::max(last, visible.page);
        }
    }
    // The view may not have been composed at this place yet. Which tiles it will show is not known then.
    int32_t width, height;
    const bool isShown = std::any_of(wanted.begin(), wanted.end(),
                                     [&](const RenderRequest& request) { return request.page == currentPage_; });
    if (!isShown && MeasurePage(currentPage_, zoomPercent_, rotation_, width, height)) {
        // The neighbours are then counted from the new page, not from those that the view still
        // shows elsewhere.
        first = last = currentPage_;
        if (PlanTiles(config_, width, height).tiled) {
            isTiled = true;
        } else {
            wanted.push_back(RequestFor(currentPage_, RequestKind::InView, 0));
        }
    }
    if (!isTiled && !ZoomedJustNow(now)) AddNeighbours(first, last, wanted);
    return wanted;
}

// True when the page is rendered in tiles.
bool RenderPlanner::AddVisible(const VisiblePage& visible, int32_t distance, std::vector<RenderRequest>& wanted) const {
    int32_t width, height;
    if (!MeasurePage(visible.page, zoomPercent_, rotation_, width, height)) return false;
    const TilePlan plan = PlanTiles(config_, width, height);
    if (!plan.tiled) {
        wanted.push_back(RequestFor(visible.page, RequestKind::InView, distance));
        return false;
    }
    // Right and bottom lie just past what is seen, hence the -1: with tiles of 1024, pixels 0 to
    // 2048 touch columns 0 and 1, not 2. The loops add one tile all round as Next, and the
    // distance grows with the steps from the middle tile.
    const int32_t left = visible.left / plan.tileWidth, right = (visible.right - 1) / plan.tileWidth;
    const int32_t top = visible.top / plan.tileHeight, bottom = (visible.bottom - 1) / plan.tileHeight;
    const int32_t centerX = (visible.left + visible.right) / 2 / plan.tileWidth;
    const int32_t centerY = (visible.top + visible.bottom) / 2 / plan.tileHeight;
    for (int32_t row = std::max(0, top - 1); row <= std::min(bottom + 1, plan.rows - 1); ++row) {
        for (int32_t column = std::max(0, left - 1); column <= std::min(right + 1, plan.columns - 1); ++column) {
            const bool isSeen = row >= top && row <= bottom && column >= left && column <= right;
            RenderRequest tile = RequestFor(visible.page, isSeen ? RequestKind::InView : RequestKind::Next,
                                            distance + std::abs(column - centerX) + std::abs(row - centerY));
            tile.wholePage = false;
            tile.tileColumn = column;
            tile.tileRow = row;
            wanted.push_back(tile);
        }
    }
    return true;
}

// The measured speed decides the direction; when it is close to 0, the last page change does.
// Going forward from page 10 with ahead_ 2 and behind_ 1, the requests are 11 as Next, 9 as
// Previous and 12 as Later. Without a direction both sides get ahead_ pages. Pages in tiles are
// left out.
void RenderPlanner::AddNeighbours(int32_t first, int32_t last, std::vector<RenderRequest>& wanted) const {
    const int32_t direction = speed_ > 0.1 ? 1 : speed_ < -0.1 ? -1 : direction_;
    const auto add = [&](int32_t step, int32_t distance, RequestKind nearest) {
        const int32_t page = step > 0 ? last + distance : first - distance;
        int32_t width, height;
        if (!MeasurePage(page, zoomPercent_, rotation_, width, height) || PlanTiles(config_, width, height).tiled)
            return;
        wanted.push_back(RequestFor(page, distance == 1 ? nearest : RequestKind::Later, distance));
    };
    for (int32_t i = 1; i <= std::max(ahead_, behind_); ++i) {
        if (i <= ahead_) add(direction < 0 ? -1 : 1, i, RequestKind::Next);
        if (direction ? i <= behind_ : i <= ahead_) {
            add(direction < 0 ? 1 : -1, i, direction ? RequestKind::Previous : RequestKind::Next);
        }
    }
}

// Notes the zoom at which a page in view failed, or 0 for other kinds. Queue then refuses the page
// in view at just that zoom, and for every other kind at any zoom. After a failure in view at 150,
// a view at 200 is still tried. try_emplace keeps a zoom noted earlier, which a failed preview
// must not overwrite with 0.
void RenderPlanner::GiveUp(const RenderRequest& request) {
    if (request.kind == RequestKind::InView) {
        givenUp_[request.page] = request.zoomPercent;
    } else {
        givenUp_.try_emplace(request.page, 0);
    }
}

bool RenderPlanner::IsGivenUp(int32_t page, int32_t zoomPercent) const {
    const auto found = givenUp_.find(page);
    return found != givenUp_.end() && found->second == zoomPercent;
}

void RenderPlanner::Queue(RenderRequest request, Time now) {
    const bool isInView = request.kind == RequestKind::InView;
    if (isInView ? IsGivenUp(request.page, request.zoomPercent) : givenUp_.contains(request.page)) return;
    request.generation = generation_;
    request.viewVersion = viewVersion_;
    request.sequence = ++sequence_;
    request.queuedAt = now;
    queue_.push_back(request);
}

void RenderPlanner::QueueUrgent(std::vector<RenderRequest> requests, Time now) {
    for (const RenderRequest& request : requests) {
        // Taken out and queued again, so that it gets the caller's kind and distance and the
        // current version.
        std::erase_if(queue_, [&](const RenderRequest& queued) { return queued.IsSameWork(request); });
        if (!IsRunning(request)) Queue(request, now);
    }
    std::sort(queue_.begin(), queue_.end(), IsMoreUrgent);
    // The other pages in view are waited for next.
    for (const RenderRequest& request : WantedRequests(now)) {
        // The list is the method's own copy. It grows by what is in view, so that CancelUnwanted
        // spares those renders too.
        if (request.kind == RequestKind::InView) requests.push_back(request);
    }
    CancelUnwanted(requests);
}

std::vector<RenderRequest> RenderPlanner::MissingParts(int32_t page, int32_t zoomPercent, int32_t rotation, int32_t top,
                                                       int32_t bottom) const {
    std::vector<RenderRequest> missing;
    int32_t width, height;
    if (!MeasurePage(page, zoomPercent, rotation, width, height)) return missing;
    // A negative bottom means down to the page's end. The full width is taken unless the page is
    // in the present view at this zoom and rotation. With strips of 500 rows, top 700 and bottom
    // 1200 lead to rows 1 and 2.
    VisiblePage part{page, 0, std::max(top, 0), width, bottom < 0 ? height : std::min(bottom, height)};
    const auto shown = std::ranges::find(view_.pages, page, &VisiblePage::page);
    if (shown != view_.pages.end() && view_.zoomPercent == zoomPercent && view_.rotation == rotation) {
        part.left = shown->left;
        part.right = shown->right;
    }
    const TilePlan plan = PlanTiles(config_, width, height);
    // The single tile is as large as the page, so the loops below run once, for column 0 and row
    // 0.
    if (!plan.tiled) part = {page, 0, 0, width, height};
    RenderRequest request;
    request.page = page;
    request.zoomPercent = zoomPercent;
    request.rotation = rotation;
    request.wholePage = !plan.tiled;
    for (int32_t row = part.top / plan.tileHeight; row * plan.tileHeight < part.bottom; ++row) {
        for (int32_t column = part.left / plan.tileWidth; column * plan.tileWidth < part.right; ++column) {
            request.tileColumn = column;
            request.tileRow = row;
            if (!cache_.IsCached(page, zoomPercent, rotation, request.wholePage, column, row))
                missing.push_back(request);
        }
    }
    return missing;
}

// Needs a sorted queue. Running renders are stopped only when something in view waits at the
// front; otherwise all may finish. The flag is merely a signal: the entry stays in running_ until
// Finished, but IsRunning no longer counts it, so the same work can be queued again.
void RenderPlanner::CancelUnwanted(const std::vector<RenderRequest>& wanted) {
    if (queue_.empty() || queue_.front().kind != RequestKind::InView) return;
    for (const Running& running : running_) {
        if (!FindSame(wanted, running.request)) running.cancel->store(true);
    }
}

void RenderPlanner::CancelAll() {
    for (const Running& running : running_) running.cancel->store(true);
}

// What is in view is asked for again with the next frame.
void RenderPlanner::StartAnew() {
    ++generation_;
    cache_.MarkAllStale();
    queue_.clear();
    givenUp_.clear();
    CancelAll();
    // No view has version 0 or page 0, so the next ResetMarks clears done_ and starts the ring of
    // previews over.
    markedVersion_ = 0;
    markedPage_ = 0;
}

// The list has one entry for each new page: its former number, or 0 for a page that is new. {1, 0,
// 2} puts a new page between the first two. The numbers index pages_ unchecked, so they must lie
// within the former count.
void RenderPlanner::Renumber(const std::vector<int32_t>& formerNumbers) {
    std::vector<tavro::PageGeometry> pages;
    for (const int32_t former : formerNumbers) {
        pages.push_back(former ? pages_[static_cast<size_t>(former) - 1] : tavro::PageGeometry());
    }
    pages_ = std::move(pages);
    cache_.Renumber(formerNumbers);
    currentPage_ = std::min(currentPage_, PageCount());
    view_ = {};
    givenUp_.clear();
    priorityPages_.clear();
}

void RenderPlanner::ChangePage(int32_t page, const tavro::PageGeometry& geometry) {
    if (page < 1 || page > PageCount()) return;
    givenUp_.erase(page);
    const tavro::PageGeometry before = std::exchange(pages_[static_cast<size_t>(page) - 1], geometry);
    // A picture of the same size still fits its place and is marked as stale; one of another size
    // is dropped.
    if (before.Width() == geometry.Width() && before.Height() == geometry.Height()) return cache_.MarkStale(page);
    cache_.DropPage(page);
}

void RenderPlanner::PlanAnew(Time now) {
    queue_.clear();
    markedVersion_ = 0;
    markedPage_ = 0;
    if (zoomPercent_) Replan(now);
}

// Leaves out cancelled and outdated renders, which won't deliver what is asked for. IsPageRunning
// counts them as well, at whatever zoom, and so keeps idle work off a page that is still being
// rendered.
bool RenderPlanner::IsRunning(const RenderRequest& request) const {
    return std::any_of(running_.begin(), running_.end(), [&](const Running& running) {
        return IsCurrent(running.request) && !running.cancel->load() && running.request.IsSameWork(request);
    });
}

bool RenderPlanner::IsPending(const RenderRequest& request) const {
    return IsRunning(request) || FindSame(queue_, request);
}

bool RenderPlanner::IsPageRunning(int32_t page) const {
    return std::any_of(running_.begin(), running_.end(),
                       [&](const Running& running) { return running.request.page == page; });
}

std::optional<RenderRequest> RenderPlanner::Take(std::shared_ptr<std::atomic<bool>> cancel, Time now) {
    while (queue_.empty() || !IsCurrent(queue_.front())) {
        if (queue_.empty()) {
            // Queue may refuse what was planned, when the page was given up. The queue then stays
            // empty and the loop plans again; it comes to an end because done_ admits each page
            // once for a view.
            if (!PlanIdleWork(now)) return std::nullopt;
        } else {
            queue_.erase(queue_.begin());
            ++stats_.staleDropped;
        }
    }
    const RenderRequest request = queue_.front();
    queue_.erase(queue_.begin());
    // The entry shares the flag with the caller, who has to pass the request to Finished: until
    // then the page counts as running and gets no idle work.
    running_.push_back({request, std::move(cancel)});
    return request;
}

void RenderPlanner::Finished(const RenderRequest& request) {
    // Told apart by sequence, because a cancelled render and its successor can be the same work.
    std::erase_if(running_, [&](const Running& running) { return running.request.sequence == request.sequence; });
}

// ---- When nothing else is to do

void RenderPlanner::SetPriorityPages(const std::vector<int32_t>& pages) {
    std::vector<bool> isListed(pages_.size() + 1);
    priorityPages_.clear();
    for (int32_t page : pages) {
        if (page < 1 || page > PageCount() || isListed[static_cast<size_t>(page)]) continue;
        isListed[static_cast<size_t>(page)] = true;
        priorityPages_.push_back(page);
    }
    SortPriorityPages();
}

// Nearest first, with the given order kept at equal distance: around page 10, the list 3, 12, 8
// becomes 12, 8, 3.
void RenderPlanner::SortPriorityPages() {
    std::stable_sort(priorityPages_.begin(), priorityPages_.end(),
                     [&](int32_t a, int32_t b) { return std::abs(a - currentPage_) < std::abs(b - currentPage_); });
    priorityCursor_ = 0;
}

void RenderPlanner::ResetMarks() {
    if (markedVersion_ == viewVersion_ && done_.size() == pages_.size()) return;
    done_.assign(pages_.size(), false);
    markedVersion_ = viewVersion_;
    priorityCursor_ = 0;
    if (markedPage_ != currentPage_ || markedZoom_ != zoomPercent_) ring_ = 0;
    markedPage_ = currentPage_;
    markedZoom_ = zoomPercent_;
}

bool RenderPlanner::IsSettling(Time now) const {
    return isIdleWorkHeld_ || ZoomedJustNow(now) ||
           (pageChanged_ && now - *pageChanged_ < std::chrono::milliseconds(config_.idleDelay));
}

bool RenderPlanner::PlanIdleWork(Time now) {
    if (config_.idlePrefetch <= 0 || config_.ahead <= 0 || !zoomPercent_ || IsSettling(now)) return false;
    ResetMarks();

    const uint64_t render = RenderBytes(currentPage_);
    const bool withPreviews = config_.previews && config_.previewFactor > 1;
    uint64_t allowance = config_.KeptBytes();
    // Holds back what the previews of all pages may need. With 200 MB to keep, 40 MB of that for
    // previews, and 200 pages of 100 KB each, 20 MB are held back and 180 MB remain for whole
    // pages.
    if (withPreviews) allowance -= std::min(config_.KeptPreviewBytes(), PreviewBytes(currentPage_) * pages_.size());
    // One worker stays free for what one looks at next.
    const bool isBusy = workers_ > 1 && running_.size() + 1 >= static_cast<size_t>(workers_);
    const auto hasRoom = [&](uint64_t bytes) {
        return cache_.BytesWithoutPreviews() + reservedBytes_ + bytes <= allowance &&
               cache_.Bytes() + reservedBytes_ + bytes <= config_.KeptBytes();
    };

    if (!render || !hasRoom(render)) {
        ++stats_.prefetchSkipped;
    } else {
        // Every fourth idle request goes to a priority preview first, so that whole pages don't
        // keep these waiting until the end.
        if (idleRequests_ % 4 == 3 && !isBusy && QueuePriorityPreview(now)) return true;
        for (int32_t i = 1; i <= config_.idlePrefetch; ++i) {
            const int32_t page = currentPage_ + (direction_ < 0 ? -i : i);
            // A page without room ends the loop, while one in tiles, for which RenderBytes gives
            // 0, is passed over.
            if (page < 1 || page > PageCount() || !hasRoom(RenderBytes(page))) break;
            if (!RenderBytes(page) || cache_.IsCached(page, zoomPercent_, rotation_, true, 0, 0)) continue;
            if (QueueIdleRequest(page, i, false, now)) return true;
        }
    }
    if (!withPreviews || isBusy) return false;
    if (QueuePriorityPreview(now)) return true;
    // Where there is no room for all previews, those around the current page take the place of those far away.
    const uint64_t fitting = config_.KeptPreviewBytes() / std::max<uint64_t>(PreviewBytes(currentPage_), 1);
    // If 60 previews fit and the document has 500 pages, the ring grows to 30 pages on each side.
    const int32_t reach = fitting >= pages_.size() ? PageCount() : static_cast<int32_t>(fitting / 2);
    while (ring_ < reach) {
        ++ring_;
        // Both sides are tried before the test, because ring_ has already moved on and wouldn't
        // come back to the second one.
        const bool queuedNext = QueueIdlePreview(currentPage_ + ring_, ring_, now);
        const bool queuedPrevious = QueueIdlePreview(currentPage_ - ring_, ring_, now);
        if (queuedNext || queuedPrevious) return true;
    }
    return false;
}

// The bytes of a whole page's picture; 0 when the page is rendered in tiles.
uint64_t RenderPlanner::RenderBytes(int32_t page) const {
    int32_t width, height;
    if (!MeasurePage(page, zoomPercent_, rotation_, width, height)) return 0;
    if (PlanTiles(config_, width, height).tiled) return 0;
    return base::BlockBytes(static_cast<size_t>(width) * static_cast<size_t>(height) * 3);
}

uint64_t RenderPlanner::PreviewBytes(int32_t page) const {
    int32_t width, height;
    if (!MeasurePage(page, std::min(zoomPercent_, kPreviewZoom), rotation_, width, height)) return 0;
    const auto factor = static_cast<uint64_t>(config_.previewFactor);
    return static_cast<uint64_t>(width) * static_cast<uint64_t>(height) * 3 / (factor * factor) + 1024;
}

bool RenderPlanner::QueuePriorityPreview(Time now) {
    // The cursor moves past pages that need no preview or were tried already. At one that doesn't
    // fit it stays, so a later call goes on from there.
    while (priorityCursor_ < priorityPages_.size() &&
           cache_.PreviewBytes() + PreviewBytes(priorityPages_[priorityCursor_]) <= config_.KeptPreviewBytes()) {
        if (!QueueIdlePreview(priorityPages_[priorityCursor_++], 0, now)) continue;
        ++stats_.priorityPreviews;
        return true;
    }
    return false;
}

bool RenderPlanner::QueueIdlePreview(int32_t page, int32_t distance, Time now) {
    if (cache_.HasCurrentBitmap(page, zoomPercent_, rotation_)) return false;
    if (cache_.Bytes() + reservedBytes_ + PreviewBytes(page) > config_.budget) return false;
    return QueueIdleRequest(page, distance, true, now);
}

// A page is tried once for each view: one that can't be rendered must not keep the workers busy.
bool RenderPlanner::QueueIdleRequest(int32_t page, int32_t distance, bool previewOnly, Time now) {
    if (page < 1 || page > PageCount() || done_[static_cast<size_t>(page) - 1] || IsPageRunning(page)) return false;
    // Marked before Queue, which may refuse the page: a refused one must count as tried too.
    done_[static_cast<size_t>(page) - 1] = true;
    RenderRequest request = RequestFor(page, RequestKind::Idle, distance);
    request.previewOnly = previewOnly;
    if (previewOnly) request.zoomPercent = std::min(zoomPercent_, kPreviewZoom);
    Queue(request, now);
    ++idleRequests_;
    return true;
}

void RenderPlanner::FillStats(PageStoreStats& stats) const {
    stats.viewVersion = viewVersion_;
    stats.workersStarted = workers_;
    stats.renderTime = renderTime_;
    stats.reservedBytes = reservedBytes_;
    stats.idleTopUps = idleRequests_;
    stats.prefetchAhead = ahead_;
    stats.prefetchBehind = behind_;
    stats.queueLength = static_cast<int32_t>(queue_.size());
    stats.queuedVisible =
        static_cast<int32_t>(std::count_if(queue_.begin(), queue_.end(), [](const RenderRequest& request) {
            return request.kind == RequestKind::InView;
        }));
    stats.queuedOther = stats.queueLength - stats.queuedVisible;
    stats.inFlight = static_cast<int32_t>(running_.size());
    // A rounded percentage: 3 of 8 pages are 37.5 and give 38. Without pages the field is left as
    // it was, which avoids a division by 0.
    if (!pages_.empty())
        stats.pagesCached = static_cast<int32_t>(100.0 * static_cast<double>(cache_.PageCount()) / PageCount() + 0.5);
}

}  // namespace rireriredor
