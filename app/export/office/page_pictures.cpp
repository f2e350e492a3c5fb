#include "app/export/office/page_pictures.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <condition_variable>
#include <map>
#include <mutex>
#include <optional>
#include <thread>
#include <vector>

#include "engine/tavro.h"

namespace rireriredor::exports {
namespace {

constexpr double kMostPixels = 32e6, kLongestSide = 16000;
constexpr int32_t kMostThreads = 8;

int32_t AppendBytes(void* target, const void* data, uint64_t size) {
    static_cast<std::string*>(target)->append(static_cast<const char*>(data), size);
    return 1;
}

ExportedPage MakePage(tavro::Handle document, int32_t number, const PageRequest& request) {
    ExportedPage page{.number = number, .size = GetDisplayPageSize(document, number)};
    bool hasGraphics = true;
    if (request.withText) page.text = CollectPageTextItems(document, number, &hasGraphics);
    if (request.dpi > 0 && (hasGraphics || !request.onlyGraphics)) {
        page.png = RenderPageToPng(document, number, request.dpi);
    }
    return page;
}

// Makes pages on threads of its own, in their order and no more than a few ahead of the one that is taken.
class PageMaker {
  public:
    PageMaker(tavro::Handle document, const PageRequest& request, int32_t count)
        : document_(document), request_(request), count_(count) {
        const auto threads = std::clamp<int32_t>(static_cast<int32_t>(std::thread::hardware_concurrency()), 1,
                                                 std::min(kMostThreads, count));
        ahead_ = 3 * threads;
        for (int32_t i = 0; i < threads; ++i) threads_.emplace_back([this] { Work(); });
    }
    ~PageMaker() {
        {
            const std::scoped_lock lock(lock_);
            count_ = 0;
        }
        changed_.notify_all();
    }
    PageMaker(const PageMaker&) = delete;
    PageMaker& operator=(const PageMaker&) = delete;

    // The next page. Asks `goOn` while it is not ready; nothing when that gives up.
    std::optional<ExportedPage> Take(const std::function<bool()>& goOn) {
        std::unique_lock lock(lock_);
        while (!made_.contains(taken_ + 1)) {
            changed_.wait_for(lock, std::chrono::milliseconds(50));
            lock.unlock();
            if (!goOn()) return {};
            lock.lock();
        }
        ExportedPage page = std::move(made_.extract(++taken_).mapped());
        lock.unlock();
        changed_.notify_all();
        return page;
    }

  private:
    void Work() {
        for (std::unique_lock lock(lock_);;) {
            changed_.wait(lock, [&] { return begun_ >= count_ || begun_ < taken_ + ahead_; });
            if (begun_ >= count_) return;
            const int32_t number = ++begun_;
            lock.unlock();
            ExportedPage page = MakePage(document_, number, request_);
            lock.lock();
            made_.emplace(number, std::move(page));
            changed_.notify_all();
        }
    }

    const tavro::Handle document_;
    const PageRequest request_;
    int32_t count_, ahead_ = 0, begun_ = 0, taken_ = 0;  // pages
    std::mutex lock_;
    std::condition_variable changed_;
    std::map<int32_t, ExportedPage> made_;
    std::vector<std::jthread> threads_;  // the last, so that they end first
};

}  // namespace

PageSize GetDisplayPageSize(tavro::Handle document, int32_t page) {
    constexpr double kLeast = 0.01, kMost = 1e7;  // so that every unit of an Office file has a number for it
    tavro::PageGeometry geometry;
    if (!tavro::GetPageGeometry(document, page, &geometry) || !(geometry.Width() > 0 && geometry.Height() > 0))
        return {};
    return {std::clamp(geometry.Width(), kLeast, kMost), std::clamp(geometry.Height(), kLeast, kMost)};
}

std::string RenderPageToPng(tavro::Handle document, int32_t page, int32_t dpi) {
    const PageSize size = GetDisplayPageSize(document, page);
    const double zoom = std::min({dpi / 72.0, std::sqrt(kMostPixels / (size.width * size.height)),
                                  kLongestSide / std::max(size.width, size.height)});
    const auto pixels = [&](double points) { return std::max(1, static_cast<int32_t>(std::lround(points * zoom))); };
    std::string png;
    if (!tavro::pdfWritePagePng(document, page, pixels(size.width), pixels(size.height), AppendBytes, &png))
        png.clear();
    return png;
}

bool ForEachPage(tavro::Handle document, const PageRequest& request, const PageProgress& goOn,
                 const std::function<bool(ExportedPage&)>& take) {
    const int32_t count = std::min(tavro::pdfPageCount(document), request.mostPages);
    if (count < 1) return true;
    PageMaker maker(document, request, count);
    for (int32_t number = 1; number <= count; ++number) {
        const auto goesOn = [&] { return !goOn || goOn(number, count); };
        std::optional<ExportedPage> page = goesOn() ? maker.Take(goesOn) : std::nullopt;
        if (!page) return false;
        if (!take(*page)) break;
    }
    return true;
}

}  // namespace rireriredor::exports
