/*
 * Draws one rectangle of a page into a new pixel buffer, through an engine cache that lives only
 * during the call. The region is first cut to the page, and the place in the result says where the
 * pixels belong. Any failure gives an empty result.
 */
#include "app/reading_aids/magnifying/page_region.h"

#include <utility>

#include "engine/api/render.h"

namespace rireriredor::reading_aids {

PageRegion RenderPageRegion(const RegionRequest& request, const std::atomic<bool>* cancel) {
    tavro::PageGeometry geometry;
    if (!tavro::GetPageGeometry(request.document, request.page, &geometry)) return {};
    RECT page{0, 0, tavro::PagePixels(geometry.Width(), request.zoom),
              tavro::PagePixels(geometry.Height(), request.zoom)};
    if (request.rotation % 180 != 0) std::swap(page.right, page.bottom);
    PageRegion drawn;
    if (!IntersectRect(&drawn.place, &page, &request.region)) return {};
    const int32_t width = drawn.place.right - drawn.place.left, height = drawn.place.bottom - drawn.place.top;
    drawn.pixels.resize(static_cast<size_t>(width) * static_cast<size_t>(height));

    tavro::TPageRenderInfo info{};
    info.structSize = sizeof info;
    info.flags = request.flags;
    info.zoom = request.zoom;
    info.left = static_cast<float>(drawn.place.left) / request.zoom;
    // The engine counts from the page's lower edge in unzoomed units: a page 800 pixels high, a
    // place ending at 300 and a zoom of 2 give 250.
    info.bottom = static_cast<float>(page.bottom - drawn.place.bottom) / request.zoom;
    info.rotation = request.rotation;
    info.cancel = cancel;
    tavro::Handle cache = tavro::CreatePageCache(request.document, tavro::kPixelsBgra, 0, 0, 0);
    const bool isDrawn =
        tavro::PageCacheSetTarget(cache, drawn.pixels.data(), width, height, 4 * width, tavro::kPixelsBgra) &&
        tavro::pdfRenderCachedPage(cache, request.page, width, height, 1, 1, &info);
    // The cache draws straight into drawn.pixels, so it is deleted before that buffer is handed
    // on.
    tavro::DeletePageCache(&cache);
    return isDrawn ? drawn : PageRegion();
}

}  // namespace rireriredor::reading_aids
