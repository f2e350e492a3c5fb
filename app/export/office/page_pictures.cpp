#include "app/export/office/page_pictures.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <thread>

#include "engine/tavro.h"

namespace rireriredor::exports {
namespace {

constexpr double kMostPixels = 32e6, kLongestSide = 16000;
constexpr int32_t kBatch = 12;
constexpr unsigned kMostThreads = 4;

int32_t AppendBytes(void* target, const void* data, uint64_t size) {
    static_cast<std::string*>(target)->append(static_cast<const char*>(data), size);
    return 1;
}

void DrawPictures(tavro::Handle document, int32_t dpi, std::vector<ExportedPage>& pages) {
    std::atomic<size_t> next = 0;
    const auto draw = [&] {
        for (size_t i; (i = next++) < pages.size();) pages[i].png = RenderPageToPng(document, pages[i].number, dpi);
    };
    std::vector<std::jthread> helpers;
    const size_t threads = std::min<size_t>({std::thread::hardware_concurrency(), kMostThreads, pages.size()});
    for (size_t i = 1; i < threads; ++i) helpers.emplace_back(draw);
    draw();
}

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

// Pages are drawn in batches, because reading a page's text has to wait until nothing is being drawn.
void ForEachPage(tavro::Handle document, const PageRequest& request, const std::function<bool(ExportedPage&)>& take) {
    const int32_t count = std::min(tavro::pdfPageCount(document), request.mostPages);
    for (int32_t first = 1; first <= count; first += kBatch) {
        std::vector<ExportedPage> pages;
        for (int32_t number = first; number < first + kBatch && number <= count; ++number) {
            pages.push_back({number, GetDisplayPageSize(document, number)});
            if (request.withText) pages.back().text = CollectPageTextItems(document, number);
        }
        DrawPictures(document, request.dpi, pages);
        if (!std::ranges::all_of(pages, take)) return;
    }
}

}  // namespace rireriredor::exports
