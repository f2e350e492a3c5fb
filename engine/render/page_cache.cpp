/*
 * Works out where pages lie in a scrolling view: their zoom, their pixel sizes, their tops in one
 * column and the range of scrolling. Questions about the column go through
 * ComputeContinuousLayout, which rebuilds its table only when its key has changed. With a single
 * page shown, heights come straight from LayoutPageSize. The document is read under its read lock.
 */
#include "engine/render/page_cache.h"

#include <algorithm>
#include <utility>

namespace tavro {

TavroPageCache::TavroPageCache(Handle documentHandle, int32_t horizontalMargin, int32_t verticalMargin)
    : document(documentHandle), marginX(horizontalMargin), marginY(verticalMargin) {}

int32_t TavroPageCache::PageCount() const {
    const TTavroPdfDoc* doc = Document();
    if (!doc) return 0;
    const ReadLock lock(doc->lock);
    return doc->PageCount();
}

// A very long page would push the others out of sight, so it gets narrower.
double TavroPageCache::ZoomOf(const PageGeometry& page) const {
    constexpr int32_t kEachToWidth = 4;
    constexpr double kLongest = 2.5;  // times the width
    const double room = viewWidth - 2.0 * marginX;
    if (fitMode != kEachToWidth || room <= 0 || page.Width() <= 0 || page.Height() <= 0) return Zoom();
    // With room for 800 pixels, a page of 600 by 3000 would get 1.33 from its width but gets 0.67
    // from its height, and comes out 400 by 2000.
    return std::min(room / page.Width(), kLongest * room / page.Height());
}

// Both sizes are 0 if there is no such page. The quarter turns swap them after zooming.
bool TavroPageCache::LayoutPageSize(int32_t page, int32_t& width, int32_t& height) {
    width = height = 0;
    const TTavroPdfDoc* doc = Document();
    if (!doc) return false;
    const ReadLock lock(doc->lock);
    const TTavroPdfPage* found = doc->PageAt(page - 1);
    if (!found) return false;
    const PageGeometry geometry = found->Geometry();
    width = PagePixels(geometry.Width(), ZoomOf(geometry));
    height = PagePixels(geometry.Height(), ZoomOf(geometry));
    if (rotation == 90 || rotation == 270) std::swap(width, height);
    return width > 0 && height > 0;
}

// Mode 3 keeps the zoom already set, 1 fits the current page's height, 2 the whole page, and the
// others the width. The width is that of the widest page, so it does not change from page to page.
void TavroPageCache::FitZoom() {
    const TTavroPdfDoc* doc = Document();
    if (fitMode == 3 || !doc) {
        if (!(zoom > 0)) zoom = 1;
        return;
    }
    const ReadLock lock(doc->lock);
    double widest = 1;
    for (int32_t i = 0; i < doc->PageCount(); ++i) widest = std::max(widest, doc->PageAt(i)->Geometry().Width());
    const TTavroPdfPage* current = doc->PageAt(std::max(currentPage, 1) - 1);
    if (!current) current = doc->PageAt(0);
    const double height = current ? current->Geometry().Height() : widest;
    const double zoomX = (viewWidth - 2.0 * marginX) / widest;
    const double zoomY = height > 0 ? (viewHeight - 2.0 * marginY) / height : 1;
    zoom = static_cast<float>(fitMode == 1 ? zoomY : fitMode == 2 ? std::min(zoomX, zoomY) : zoomX);
    // A view smaller than its margins gives zero or less; the negated test catches NaN too.
    if (!(zoom > 0)) zoom = 1;
}

bool TavroPageCache::ComputeContinuousLayout() {
    const TTavroPdfDoc* doc = Document();
    if (!doc) return layoutValid_ = false;
    const ReadLock lock(doc->lock);
    const int32_t count = doc->PageCount();
    // Margins, fit mode and view width are not in the key. If one changes while the zoom stays the
    // same, PageCacheInvalidate has to be called.
    const LayoutKey key{doc->pageChanges, count, rotation, Zoom()};
    if (layoutValid_ && key == layoutKey_) return count > 0;

    pageTops_.assign(static_cast<size_t>(count) + 1, 0);
    maxPageWidth_ = 0;
    int64_t y = marginY;
    for (int32_t i = 0; i < count; ++i) {
        // Set before the size is known, so a page without a size shares its top with the next one.
        // With a margin of 10 and heights of 100 and 200 the table is 10, 120, 330.
        pageTops_[static_cast<size_t>(i)] = static_cast<int32_t>(y);
        int32_t width, height;
        if (!LayoutPageSize(i + 1, width, height)) continue;
        maxPageWidth_ = std::max(maxPageWidth_, width);
        // Added up in 64 bits and capped, so an enormous document cannot wrap to negative
        // positions.
        y = std::min<int64_t>(y + height + marginY, INT32_MAX);
    }
    pageTops_.back() = static_cast<int32_t>(y);
    layoutKey_ = key;
    layoutValid_ = true;
    return count > 0;
}

int32_t TavroPageCache::LayoutTotalWidth() {
    return 2 * marginX + (ComputeContinuousLayout() ? maxPageWidth_ : 0);
}

int32_t TavroPageCache::LayoutTotalHeight() {
    if (!singlePage) return ComputeContinuousLayout() ? pageTops_.back() : marginY;
    int32_t width, height;
    return LayoutPageSize(std::max(currentPage, 1), width, height) ? height + 2 * marginY : marginY;
}

int32_t TavroPageCache::PageTopOffset(int32_t page) {
    if (singlePage || !ComputeContinuousLayout()) return marginY;
    // Pages below 1 count as the first. Beyond the last, the index stops at the extra entry, which
    // is the end of the layout.
    return pageTops_[std::min(static_cast<size_t>(std::max(page, 1)), pageTops_.size()) - 1];
}

int32_t TavroPageCache::ClampScroll(bool vertical, int64_t position) {
    // Negative when the layout is smaller than the view; the only position left is then 0.
    const int64_t last = vertical ? int64_t{LayoutTotalHeight()} - viewHeight : int64_t{LayoutTotalWidth()} - viewWidth;
    return static_cast<int32_t>(std::clamp<int64_t>(position, 0, std::max<int64_t>(last, 0)));
}

}  // namespace tavro
