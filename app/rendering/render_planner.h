#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "app/rendering/bitmap_cache.h"
#include "app/rendering/page_store.h"
#include "engine/api/geometry.h"

namespace rireriredor {

using PlanClock = std::chrono::steady_clock;

// An average in which the last values count most.
inline void Smooth(double& average, double value) {
    average = average > 0 ? average * 0.7 + value * 0.3 : value;
}

// What a picture is wanted for, the most urgent first.
enum class RequestKind : int32_t { InView, Next, Previous, Later, Idle };

struct RenderRequest {
    int32_t page = 0;
    int32_t zoomPercent = 100;
    int32_t rotation = 0;
    bool wholePage = true;  // else one tile
    int32_t tileColumn = 0, tileRow = 0;
    bool previewOnly = false;
    int32_t generation = 0;  // a request of an earlier generation is void
    RequestKind kind = RequestKind::InView;
    int32_t distance = 0;  // pages from the current one, or tiles from the middle of the view
    uint64_t viewVersion = 0, sequence = 0;
    PlanClock::time_point queuedAt;

    bool IsSameWork(const RenderRequest& other) const;
};

// Decides what a page store renders and in which order: first what one sees, then the pages around it, further ahead
// the faster one turns pages, then previews of all others. Not locked.
class RenderPlanner {
  public:
    using Time = PlanClock::time_point;

    RenderPlanner(const PageStoreConfig& config, BitmapCache& cache, PageStoreStats& stats)
        : config_(config), cache_(cache), stats_(stats) {}

    void Start(std::vector<tavro::PageGeometry> pages);  // forgets everything else
    int32_t PageCount() const { return static_cast<int32_t>(pages_.size()); }
    bool MeasurePage(int32_t page, int32_t zoomPercent, int32_t rotation, int32_t& width, int32_t& height) const;

    // When something in view has to wait, renders that are not wanted any more are given up.
    void RequestView(int32_t page, int32_t zoomPercent, int32_t rotation, Time now);
    void SetVisiblePages(int32_t zoomPercent, int32_t rotation, const std::vector<VisiblePage>& visible, Time now);
    void SetPriorityPages(const std::vector<int32_t>& pages);
    void StartAnew();  // all pictures are out of date
    // Gives the pages their new numbers after an edit, while nothing is running.
    void Renumber(const std::vector<int32_t>& formerNumbers);
    void ChangePage(int32_t page, const tavro::PageGeometry& geometry);
    void PlanAnew(Time now);  // also what was given up for the edit
    // What is not there yet of these rows of a page, as far as the view shows them.
    std::vector<RenderRequest> MissingParts(int32_t page, int32_t zoomPercent, int32_t rotation, int32_t top,
                                            int32_t bottom) const;
    // Queues requests that go before all others.
    void QueueUrgent(std::vector<RenderRequest> requests, Time now);

    // The next request to render; none when there is nothing to do now. Until Finished it counts as running, and
    // `cancel` turns true when it is not worth going on.
    std::optional<RenderRequest> Take(std::shared_ptr<std::atomic<bool>> cancel, Time now);
    void Finished(const RenderRequest& request);
    bool IsCurrent(const RenderRequest& request) const { return request.generation == generation_; }
    // Gives up a request that could not be drawn. Nobody asks for it again until the page changes or is wanted at
    // another zoom.
    void GiveUp(const RenderRequest& request);
    bool IsGivenUp(int32_t page, int32_t zoomPercent) const;
    void CancelAll();
    bool IsAnyRunning() const { return !running_.empty(); }
    bool IsPending(const RenderRequest& request) const;  // queued or running
    // There is no idle work while the file is still being read.
    void HoldIdleWork(bool isHeld) { isIdleWorkHeld_ = isHeld; }
    bool IsIdleWorkHeld() const { return isIdleWorkHeld_; }
    // Whether idle work will come with time alone.
    bool IsSettling(Time now) const;

    // What the store tells of its workers. The planner looks less far ahead when they are few or slow.
    void WorkerStarted() { ++workers_; }
    int32_t Workers() const { return workers_; }
    void RenderTook(double milliseconds);
    // The bytes of the pictures that running renders make. They count as if they were there already.
    void SetReservedBytes(uint64_t bytes) { reservedBytes_ = bytes; }
    uint64_t ReservedBytes() const { return reservedBytes_; }

    ViewFocus Focus() const;
    void FillStats(PageStoreStats& stats) const;

  private:
    struct Running {
        RenderRequest request;
        std::shared_ptr<std::atomic<bool>> cancel;
    };
    struct View {
        int32_t zoomPercent = 0, rotation = 0;
        std::vector<VisiblePage> pages;
    };

    void MeasureSpeed(int32_t page, Time now);
    void ChooseLookAhead();
    void ChangeView(int32_t page, int32_t zoomPercent, int32_t rotation, Time now);
    void Replan(Time now);
    std::vector<RenderRequest> WantedRequests(Time now) const;
    bool AddVisible(const VisiblePage& visible, int32_t distance, std::vector<RenderRequest>& wanted) const;
    void AddNeighbours(int32_t first, int32_t last, std::vector<RenderRequest>& wanted) const;
    RenderRequest RequestFor(int32_t page, RequestKind kind, int32_t distance) const;
    void Queue(RenderRequest request, Time now);
    void CancelUnwanted(const std::vector<RenderRequest>& wanted);
    bool IsRunning(const RenderRequest& request) const;
    bool IsPageRunning(int32_t page) const;
    bool ZoomedJustNow(Time now) const;

    bool PlanIdleWork(Time now);
    void SortPriorityPages();
    void ResetMarks();
    uint64_t RenderBytes(int32_t page) const;
    uint64_t PreviewBytes(int32_t page) const;
    bool QueueIdleRequest(int32_t page, int32_t distance, bool previewOnly, Time now);
    bool QueueIdlePreview(int32_t page, int32_t distance, Time now);
    bool QueuePriorityPreview(Time now);

    const PageStoreConfig& config_;
    BitmapCache& cache_;
    PageStoreStats& stats_;  // only written
    std::vector<tavro::PageGeometry> pages_;

    std::vector<RenderRequest> queue_;  // the most urgent first
    std::vector<Running> running_;
    std::map<int32_t, int32_t> givenUp_;  // pages with their zoom; 0 when nobody has looked at them yet
    int32_t generation_ = 0;
    uint64_t sequence_ = 0;
    int32_t workers_ = 0;
    double renderTime_ = 0;  // milliseconds, on the average
    uint64_t reservedBytes_ = 0;

    int32_t currentPage_ = 1;
    int32_t zoomPercent_ = 0;  // 0: nobody has looked yet
    int32_t rotation_ = 0;
    uint64_t viewVersion_ = 1;
    View view_;
    struct Flip {
        Time time;
        int32_t page;
    };
    std::deque<Flip> flips_;  // of the last second
    double speed_ = 0;        // pages a second
    int32_t direction_ = 0;   // of the last page change
    int32_t ahead_ = 0, behind_ = 0;
    std::optional<Time> pageChanged_, zoomChanged_;

    // Idle work
    bool isIdleWorkHeld_ = false;
    std::vector<int32_t> priorityPages_;  // the nearest first
    size_t priorityCursor_ = 0;
    std::vector<bool> done_;  // pages that were queued or need nothing
    int32_t ring_ = 0;        // how far around the current page previews have got
    uint64_t idleRequests_ = 0;
    uint64_t markedVersion_ = 0;
    int32_t markedPage_ = 0, markedZoom_ = 0;
};

TilePlan PlanTiles(const PageStoreConfig& config, int32_t pageWidth, int32_t pageHeight);

}  // namespace rireriredor
