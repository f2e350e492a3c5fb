/*
 * Draws pages into a caller's bitmap and keeps the state of a page view: zoom, rotation, scroll
 * position, margins and hidden layers. That state lives in a TavroPageCache behind a handle, and
 * WithCache guards the calls that work on it. A target has to be set with PageCacheSetTarget
 * before pdfRenderCachedPage can draw. Drawing takes from the cache only the document, the target
 * with its mutex and the hidden layers; zoom, rotation and place come from the call's own
 * TPageRenderInfo.
 */
#include <algorithm>
#include <cmath>

#include "engine/api/render.h"
#include "engine/cos/number_format.h"
#include "engine/document/api/api_frame.h"
#include "engine/render/document_page.h"
#include "engine/render/page_cache.h"

namespace tavro {
namespace {

// Looks up the cache, runs the call and lets no exception out, which noexcept would otherwise turn
// into the end of the program. An unknown handle gives failure, by default an empty value of the
// result type.
template <class Call, class Result = PlainResultOf<TavroPageCache, Call>>
Result WithCache(Handle handle, Call call, Result failure = {}) noexcept {
    TavroPageCache* cache = nullptr;
    try {
        cache = LookupHandle<TavroPageCache>(handle);
        return cache ? PlainResult(call(*cache)) : failure;
    } catch (...) {
        ReportException(cache ? cache->document : nullptr);
        return failure;
    }
}

int32_t Pixels(double value) {
    // The clamp comes before the cast, so a huge value ends at a thousand million and does not
    // wrap.
    return static_cast<int32_t>(std::clamp<int64_t>(RoundToInt(value), -1'000'000'000, 1'000'000'000));
}

// Leads from the page as it is shown to the page as the view turns it, in points.
Matrix ViewTurn(const PageGeometry& page, int32_t rotation) {
    const double w = page.Width(), h = page.Height();
    // The three turns also shift the page back so that it starts at 0, 0. For 90 and a page of 600
    // by 800, the corner 0, 0 goes to 800, 0 and the corner 0, 800 to 0, 0.
    switch (rotation) {
        case 90:
            return {0, 1, -1, 0, h, 0};
        case 180:
            return {-1, 0, 0, -1, w, h};
        case 270:
            return {0, -1, 1, 0, 0, w};
        default:
            return {};
    }
}

RenderOptions PlaceArea(const PageGeometry& page, const TPageRenderInfo& info, int32_t rows, int32_t columns,
                        int32_t width, int32_t height) {
    // Brings the angle to 0, 90, 180 or 270: -90 becomes 270, 450 becomes 90 and 135 is cut to 90.
    const int32_t rotation = (info.rotation % 360 + 360) % 360 / 90 * 90;
    const Matrix turn = ViewTurn(page, rotation);
    const Rect turned = turn.Apply(Rect{0, 0, page.Width(), page.Height()});
    RenderOptions options;
    if (info.zoom > 0) {
        // Whole pixels of the whole page, so that the parts of a page fit together.
        const int32_t left = Pixels(info.left * double{info.zoom});
        // The place is given from the lower edge, while pixel rows count from the top. With zoom
        // 2, a page 1600 pixels high, bottom 100 and height 300, the area runs from row 1100 to
        // row 1400.
        const int32_t bottom = PagePixels(turned.Height(), info.zoom) - Pixels(info.bottom * double{info.zoom});
        options.shownToPixels = turn * Matrix::Scale(info.zoom, info.zoom);
        options.area = {left, bottom - height, left + width, bottom};
    } else {
        // Without a zoom, width and height are the size of one tile, and the whole page is
        // stretched over all tiles. Two columns of 500 pixels on a page 600 wide give a scale of
        // 1000 / 600, and tile column 1 is moved 500 to the left. Zero rows or columns count as
        // one.
        const double scaleX = width * std::max(columns, 1) / turned.Width();
        const double scaleY = height * std::max(rows, 1) / turned.Height();
        options.shownToPixels = turn * Matrix::Scale(scaleX, scaleY) *
                                Matrix::Translate(-1.0 * width * info.tileColumn, -1.0 * height * info.tileRow);
        options.area = {0, 0, width, height};
    }
    options.thinLines = info.flags & kRenderThinLines;
    options.cancel = info.cancel;
    return options;
}

bool RenderCachedPage(TavroPageCache& cache, int32_t page, int32_t rows, int32_t columns, TPageRenderInfo& info) {
    const TTavroPdfDoc* doc = cache.Document();
    const TargetBitmap target = cache.target;
    if (!doc || !target.IsUsable()) return false;
    const int32_t x = std::max(0, Pixels(info.destX)), y = std::max(0, Pixels(info.destY));
    // Zero asks for the rest of the target: with x 100, a target 800 wide gives 700.
    const int32_t width = info.width ? info.width : target.width - x;
    const int32_t height = info.height ? info.height : target.height - y;
    if (width <= 0 || height <= 0) return false;
    // Only what the target can hold is drawn.
    const IntRect drawn = IntRect{0, 0, width, height}.Intersected({0, 0, target.width - x, target.height - y});

    PageParts parts;
    parts.hiddenLayers = cache.hiddenLayers;
    parts.contentAlone = info.flags & kRenderWithoutAnnotations;
    parts.annotations.skipTextAnnots = info.flags & kRenderWithoutNotes;
    parts.annotations.skipAuthoredAppearances = info.flags & kRenderWithoutTemplates;
    double pageWidth = 0;
    const auto place = [&](const PageGeometry& geometry) {
        pageWidth = geometry.Width();
        RenderOptions options = PlaceArea(geometry, info, rows, columns, width, height);
        // The area is cut after PlaceArea has worked out the scale from the full size, so a
        // picture too big for the target loses its right and lower part and is not shrunk.
        options.area.x1 = options.area.x0 + drawn.x1;
        options.area.y1 = options.area.y0 + drawn.y1;
        // top is copied because options ends with this call, while strips come later. A strip that
        // starts 50 rows below top goes to row y + 50 of the target.
        options.stripDone = [&, top = options.area.y0](const Bitmap& strip) {
            // The same mutex that PageCacheLock holds, so no strip is written while another thread
            // has the target locked.
            const std::lock_guard lock(cache.targetMutex);
            cache.target.Put(strip, x, y + (strip.box.y0 - top));
        };
        return options;
    };
    Bitmap unused;
    if (!DrawDocumentPage(*doc, std::max(page, 1) - 1, parts, place, unused)) return false;
    info.pageWidth = Pixels(pageWidth);
    info.width = width;
    info.height = height;
    return true;
}

}  // namespace

int32_t pdfReleaseCaches(Handle document) {
    return ReadDocument(document, [](const TTavroPdfDoc& doc) {
        doc.cache.Clear();
        return true;
    });
}

int32_t GetPageGeometry(Handle document, int32_t page, PageGeometry* geometry) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        const TTavroPdfPage* found = doc.PageAt(page - 1);
        if (found && geometry) *geometry = found->Geometry();
        return found && geometry;
    });
}

Handle CreatePageCache(Handle document, int32_t, int32_t marginX, int32_t marginY, uint32_t) {
    try {
        if (!DocFromHandle(document)) return nullptr;
        return HandleRegistry::Register(new TavroPageCache(document, std::max(marginX, 0), std::max(marginY, 0)));
    } catch (...) {
        ReportException(document);
        return nullptr;
    }
}

int32_t DeletePageCache(Handle* cache) {
    if (!cache) return 0;
    // The caller's handle is cleared first, so a second call with it finds nothing to delete.
    auto* found = LookupHandle<TavroPageCache>(std::exchange(*cache, nullptr));
    if (!found || !HandleRegistry::Unregister(found)) return 0;
    delete found;
    return -1;
}

Handle PageCacheDocument(Handle cache) {
    return WithCache(cache, [](TavroPageCache& c) -> Handle { return static_cast<LObject*>(c.Document()); });
}

int32_t PageCacheSetViewSize(Handle cache, int32_t width, int32_t height) {
    return WithCache(cache, [&](TavroPageCache& c) {
        c.viewWidth = width;
        c.viewHeight = height;
        c.FitZoom();
        return c.currentPage;
    });
}

void PageCacheSetFitMode(Handle cache, int32_t mode) {
    WithCache(cache, [&](TavroPageCache& c) {
        c.fitMode = mode;
        // Mode 3 is the one PageCacheSetZoom sets for a fixed zoom; other modes drop that zoom.
        if (mode != 3) c.zoom = 0;
        c.PageCacheInvalidate();
        return true;
    });
}

void PageCacheSetMarginY(Handle cache, int32_t marginY) {
    WithCache(cache, [&](TavroPageCache& c) {
        c.marginY = std::max(marginY, 0);
        c.PageCacheInvalidate();
        return true;
    });
}

int32_t PageCacheSetZoom(Handle cache, float zoom, int32_t* scrollX, int32_t* scrollY) {
    return WithCache(cache, [&](TavroPageCache& c) {
        // Zero, negative and NaN values all end as zoom 0 with fit mode 0.
        c.zoom = zoom > 0 ? zoom : 0;
        c.fitMode = zoom > 0 ? 3 : 0;
        c.PageCacheInvalidate();
        if (scrollX) *scrollX = c.scrollX;
        if (scrollY) *scrollY = c.scrollY;
        return true;
    });
}

void PageCacheSetRotation(Handle cache, int32_t degrees) {
    WithCache(cache, [&](TavroPageCache& c) {
        c.rotation = (degrees % 360 + 360) % 360;
        c.PageCacheInvalidate();
        return true;
    });
}

void PageCacheSetContinuous(Handle cache, int32_t flag) {
    WithCache(cache, [&](TavroPageCache& c) {
        c.singlePage = flag == 0;
        return true;
    });
}

int32_t PageCacheSetPage(Handle cache, int32_t page) {
    return WithCache(cache, [&](TavroPageCache& c) {
        // At least 1, because std::clamp needs an upper bound that is not below the lower one.
        const int32_t count = std::max(1, c.PageCount());
        c.currentPage = std::clamp(page, 1, count);
        c.scrollX = c.scrollY = 0;
        return count;
    });
}

int32_t PageCacheGetPage(Handle cache) {
    return WithCache(cache, [](TavroPageCache& c) { return c.currentPage; });
}

float PageCacheGetZoom(Handle cache) {
    return WithCache(cache, [](TavroPageCache& c) { return c.zoom; });
}

int32_t PageCacheGetRotation(Handle cache) {
    return WithCache(cache, [](TavroPageCache& c) { return c.rotation; });
}

int32_t PageCacheSetLayer(Handle cache, int32_t layer, int32_t remove) {
    return WithCache(cache, [&](TavroPageCache& c) {
        // Removed first in either case, so a layer stands in the list at most once.
        std::erase(c.hiddenLayers, layer);
        if (!remove) c.hiddenLayers.push_back(layer);
        return true;
    });
}

int32_t PageCacheGetPageInfo(Handle cache, int32_t page, TPageInfo* info) {
    return WithCache(cache, [&](TavroPageCache& c) {
        PageGeometry geometry;
        if (!info || !GetPageGeometry(c.document, page, &geometry)) return false;
        *info = {};
        info->structSize = sizeof(TPageInfo);
        const double zoom = c.ZoomOf(geometry);
        info->exactWidth = static_cast<float>(geometry.Width() * zoom);
        info->exactHeight = static_cast<float>(geometry.Height() * zoom);
        info->width = info->widthAgain = PagePixels(geometry.Width(), zoom);
        info->height = info->heightAgain = PagePixels(geometry.Height(), zoom);
        info->zoomPercent = Pixels(zoom * 100);
        return true;
    });
}

int32_t PageCacheGetExtent(Handle cache, int32_t vertical, int32_t* extent, int32_t* line, int32_t* page) {
    constexpr int32_t kLine = 40;
    if (!extent || !line || !page) return 0;
    *extent = *line = *page = 0;
    return WithCache(cache, [&](TavroPageCache& c) {
        *extent = vertical ? c.LayoutTotalHeight() : c.LayoutTotalWidth();
        *page = vertical ? c.viewHeight : c.viewWidth;
        *line = kLine;
        return true;
    });
}

int32_t PageCacheGetPageOffset(Handle cache, int32_t vertical, int32_t page) {
    return WithCache(cache, [&](TavroPageCache& c) {
        // A page below 1 asks for the scroll position; sideways, each page starts at 0.
        if (page < 1) return vertical ? c.scrollY : c.scrollX;
        return vertical ? c.PageTopOffset(page) : 0;
    });
}

int32_t PageCacheGetPageRect(Handle cache, int32_t page, int32_t* x, int32_t* y) {
    return WithCache(cache, [&](TavroPageCache& c) {
        if (!x || !y || page < 1 || page > c.PageCount()) return false;
        *x = c.marginX - c.scrollX;
        *y = c.PageTopOffset(page) - c.scrollY;
        return true;
    });
}

int32_t PageCacheScroll(Handle cache, int32_t vertical, int32_t action, int32_t* x, int32_t* y) {
    constexpr int64_t kLine = 40;
    return WithCache(cache, [&](TavroPageCache& c) {
        int32_t& scroll = vertical ? c.scrollY : c.scrollX;
        int32_t* const given = vertical ? y : x;
        // 64 bits wide, so that INT32_MAX or a step past it cannot overflow before ClampScroll.
        const int64_t view = vertical ? c.viewHeight : c.viewWidth;
        // A position handed in goes before the stored one: 500 with one line on becomes 540 before
        // it is clamped. With an action not listed below, it is taken as it is.
        int64_t position = given ? *given : scroll;
        switch (action) {
            case kScrollLineBack:
                position -= kLine;
                break;
            case kScrollLineOn:
                position += kLine;
                break;
            case kScrollPageBack:
                position -= view;
                break;
            case kScrollPageOn:
                position += view;
                break;
            case kScrollToStart:
                if (vertical) position = 0;
                break;
            case kScrollToEnd:
                if (vertical) position = INT32_MAX;
                break;
            default:
                break;
        }
        scroll = c.ClampScroll(vertical != 0, position);
        if (given) *given = scroll;
        return int32_t{1};
    });
}

int32_t PageCacheSetTarget(Handle cache, void* pixels, int32_t width, int32_t height, int32_t stride,
                           int32_t pixelFormat) {
    return WithCache(cache, [&](TavroPageCache& c) {
        TargetBitmap target{static_cast<uint8_t*>(pixels), width, height, stride, pixelFormat};
        // No pixels or no size takes the target away, but the pixel format still has to be a known
        // one.
        const bool detaches = !pixels || !width || !height;
        if (!BytesPerPixel(pixelFormat) || (!detaches && !target.IsUsable())) return false;
        c.target = detaches ? TargetBitmap() : target;
        if (!detaches) c.target.FillWhite();
        return true;
    });
}

void PageCacheLock(Handle cache) {
    WithCache(cache, [](TavroPageCache& c) {
        // Stays locked after the return, so the same thread has to call PageCacheUnlock once for
        // each lock.
        c.targetMutex.lock();
        ++c.lockCount;
        return true;
    });
}

void PageCacheUnlock(Handle cache) {
    WithCache(cache, [](TavroPageCache& c) {
        // Unlocking a mutex that is not held is undefined, so surplus calls are turned away by the
        // count.
        if (c.lockCount <= 0) return false;
        --c.lockCount;
        c.targetMutex.unlock();
        return true;
    });
}

int32_t pdfRenderCachedPage(Handle cache, int32_t page, int32_t, int32_t, int32_t rows, int32_t columns,
                            TPageRenderInfo* info) {
    return WithCache(cache, [&](TavroPageCache& c) { return info && RenderCachedPage(c, page, rows, columns, *info); });
}

}  // namespace tavro
