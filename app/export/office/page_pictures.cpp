/*
 * Makes pages into pictures and text for the exporters. ForEachPage reads the document's tags
 * once, lets OrderedWork run MakePage for the page numbers and takes the results in order on the
 * caller's thread. MakePage reads the text before it draws, since the facts found with the text
 * decide whether a picture is needed.
 */
#include "app/export/office/page_pictures.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "app/export/office/ordered_work.h"
#include "engine/api/page_blocks.h"
#include "engine/api/page_output.h"
#include "engine/api/pages.h"
#include "engine/api/render.h"

namespace rireriredor::exports {
namespace {

constexpr double kMostPixels = 32e6, kLongestSide = 16000;

int32_t AppendBytes(void* target, const void* data, uint64_t size) {
    static_cast<std::string*>(target)->append(static_cast<const char*>(data), size);
    return 1;
}

ExportedPage MakePage(tavro::Handle document, int32_t number, const PageRequest& request,
                      const std::vector<tavro::ContentTag>& tags) {
    ExportedPage page{.number = number, .size = GetDisplayPageSize(document, number)};
    if (request.withText) page.text = CollectPageTextItems(document, number, &page.facts, &tags);
    // If no text was asked for, the facts keep their defaults and the page is drawn.
    if (request.dpi > 0 && (page.facts.hasGraphics || page.facts.lacksCharacters || !request.onlyGraphics)) {
        page.png = RenderPageToPng(document, number, request.dpi);
    }
    return page;
}

}  // namespace

PageSize GetDisplayPageSize(tavro::Handle document, int32_t page) {
    constexpr double kLeast = 0.01, kMost = 1e7;  // so that every unit of an Office file has a number for it
    tavro::PageGeometry geometry;
    // Negated, so that a size of NaN gets the default too.
    if (!tavro::GetPageGeometry(document, page, &geometry) || !(geometry.Width() > 0 && geometry.Height() > 0))
        return {};
    return {std::clamp(geometry.Width(), kLeast, kMost), std::clamp(geometry.Height(), kLeast, kMost)};
}

std::string RenderPageToPng(tavro::Handle document, int32_t page, int32_t dpi) {
    const PageSize size = GetDisplayPageSize(document, page);
    // The smallest limit wins. Letter at 300 dpi has 300 / 72 = 4.17, below 8.1 and 20.2, and gets
    // 2550 by 3300 pixels. A square of 7200 points is held to 0.786.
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
    // Declared before the work that refers to it, so that it is destroyed later.
    std::vector<tavro::ContentTag> tags;
    if (request.withText) tavro::pdfReadTags(document, &tags);
    OrderedWork<ExportedPage> pages(count, [&](int32_t number) { return MakePage(document, number, request, tags); });
    for (int32_t number = 1; number <= count; ++number) {
        const auto goesOn = [&] { return !goOn || goOn(number, count); };
        std::optional<ExportedPage> page = goesOn() ? pages.Take(goesOn) : std::nullopt;
        if (!page) return false;
        // This still returns true; a caller that stops must remember why.
        if (!take(*page)) break;
    }
    return true;
}

}  // namespace rireriredor::exports
