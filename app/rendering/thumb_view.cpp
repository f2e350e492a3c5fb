/*
 * Paints the pane of page thumbnails into a frame in memory and works out where pages and their
 * labels lie. Paint scrolls the page cache, places the pages in view, and copies each thumbnail
 * into the cleared frame, rendering those that are not kept yet. Kept thumbnails have three bytes
 * a pixel whatever the format of the frame, and the least recently used go first. SetFrameSize has
 * to succeed before Paint can. The free functions at the end need no view: they set up and measure
 * the layout in the page cache itself.
 */
#include "app/rendering/thumb_view.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "app/rendering/frame_drawing.h"
#include "engine/api/pages.h"
#include "engine/api/render.h"

namespace rireriredor {

namespace {

// The thumbnails that are kept would fill the pane so many times. The last one stays whatever its size.
constexpr uint64_t kKeptFrames = 8;
constexpr uint64_t kLargestThumbnail = uint64_t{64} << 20;
constexpr int32_t kLabelHeight = 21;  // of the margin under each page

int32_t BytesPerPixel(ThumbPixels format) {
    return format == ThumbPixels::Rgba || format == ThumbPixels::Bgra ? 4 : 3;
}
bool IsRedFirst(ThumbPixels format) {
    return format == ThumbPixels::Rgb || format == ThumbPixels::Rgba;
}

int32_t PageTop(tavro::Handle cache, int32_t page) {
    return tavro::PageCacheGetPageOffset(cache, 1, page);
}

int32_t Extent(tavro::Handle cache) {
    int32_t extent = 0, line = 0, page = 0;
    tavro::PageCacheGetExtent(cache, 1, &extent, &line, &page);
    return extent;
}

// The last page whose top is at or above a height; 1 when there is none.
int32_t PageAtOffset(tavro::Handle cache, int32_t pageCount, int32_t y) {
    int32_t low = 1, high = std::max(pageCount, 1);
    while (low < high) {
        // Rounded up, since `low = middle` would otherwise not move on with two pages left. The
        // search relies on page tops that grow with the page number.
        const int32_t middle = low + (high - low + 1) / 2;
        if (PageTop(cache, middle) <= y) {
            low = middle;
        } else {
            high = middle - 1;
        }
    }
    return low;
}

// `bottom` is the lower end of the margin under the page. The label counts as visible while that
// margin touches the view: with a height of 500 and a gap of 30, up to a bottom of 530. Its height
// grows with the gap, so twice kThumbMarginY gives 42 instead of 21.
ThumbLabel LabelRect(int32_t page, int32_t bottom, int32_t width, int32_t height, int32_t gap) {
    return {page, bottom >= 0 && bottom - gap <= height, 0, bottom - gap * kLabelHeight / kThumbMarginY, width, bottom};
}

// The place between `newBegin` and `newEnd` that a position has between `begin` and `end`.
int32_t MapScrollPosition(int32_t position, double begin, double end, double newBegin, double newEnd) {
    // A position of 150 between 100 and 300 is a quarter of the way, which between 200 and 600
    // gives 300. Positions outside stick to the nearer end, and an empty span gives `newBegin`.
    const double part = end > begin ? std::clamp((position - begin) / (end - begin), 0.0, 1.0) : 0;
    return static_cast<int32_t>(std::nearbyint(newBegin + (newEnd - newBegin) * part));
}

}  // namespace

std::unique_ptr<ThumbView> ThumbView::Create(tavro::Handle pageCache, ThumbPixels format, uint32_t background) {
    return pageCache ? std::unique_ptr<ThumbView>(new ThumbView(pageCache, format, background)) : nullptr;
}

ThumbView::ThumbView(tavro::Handle pageCache, ThumbPixels format, uint32_t background)
    : cache_(pageCache), format_(format), background_(background) {}

bool ThumbView::SetFrameSize(int32_t width, int32_t height) {
    constexpr int32_t kLargestSide = 32767;
    // A refused size leaves the former frame as it was.
    if (width < 1 || width > kLargestSide || height < 1 || height > kLargestSide) return false;
    width_ = width;
    height_ = height;
    stride_ = width * BytesPerPixel(format_);
    // Multiplied as size_t, because the largest frame has more bytes than an int32_t can count.
    frame_.resize(static_cast<size_t>(stride_) * static_cast<size_t>(height));
    return true;
}

// For a page whose picture is out of date; the next Paint that shows it renders it again.
void ThumbView::Forget(int32_t page) {
    std::erase_if(entries_, [&](const ThumbEntry& entry) { return entry.page == page; });
}

// The frame handed out points into `frame_`, so the next Paint draws over it and SetFrameSize may
// move it. True does not mean that all pages were drawn: after a cancel, or when a render fails,
// the place of a page just shows the background.
bool ThumbView::Paint(int32_t* scrollX, int32_t* scrollY, ThumbFrame* frame, const std::atomic<bool>* cancel) {
    if (!frame || frame_.empty()) return false;
    int32_t x = scrollX ? *scrollX : 0, y = scrollY ? *scrollY : 0;
    // The position goes in by address, and what the cache leaves there is used for placing and
    // handed back to the caller.
    tavro::PageCacheScroll(cache_, 1, tavro::kScrollTo, &x, &y);
    tavro::PageCacheScroll(cache_, 0, tavro::kScrollTo, &x, &y);
    if (scrollX) *scrollX = x;
    if (scrollY) *scrollY = y;

    const float zoom = tavro::PageCacheGetZoom(cache_);
    const int32_t rotation = tavro::PageCacheGetRotation(cache_);
    // Entries are found by page number alone, so pictures of another zoom or rotation have to go
    // before any lookup.
    if (zoom != zoom_ || rotation != rotation_) entries_.clear();
    zoom_ = zoom;
    rotation_ = rotation;

    const std::vector<ThumbPlacement> placements = PlacePages(x, y);
    ClearFrame();
    for (const ThumbPlacement& placement : placements) {
        if (const ThumbEntry* entry = RenderEntry(placement, cancel)) Copy(*entry, placement.x, placement.y);
    }
    *frame = {frame_.data(), width_, height_, stride_, format_};
    return true;
}

std::vector<ThumbView::ThumbPlacement> ThumbView::PlacePages(int32_t scrollX, int32_t scrollY) const {
    std::vector<ThumbPlacement> placements;
    const int32_t count = tavro::pdfPageCount(tavro::PageCacheDocument(cache_));
    for (int32_t page = PageAtOffset(cache_, count, scrollY); page <= count; ++page) {
        tavro::TPageInfo info;
        if (!tavro::PageCacheGetPageInfo(cache_, page, &info)) break;
        if (rotation_ % 180) std::swap(info.width, info.height);
        const int32_t top = PageTop(cache_, page) - scrollY;
        // Tops only grow from here on, so no later page can be in view.
        if (top > height_) break;
        // Centred, but a page wider than the frame would then begin left of it, where scrolling
        // could not reach; the margin is the least it gets.
        placements.push_back(
            {page, std::max((width_ - info.width) / 2, kThumbMarginX) - scrollX, top, info.width, info.height});
    }
    return placements;
}

ThumbView::ThumbEntry* ThumbView::FindEntry(int32_t page) {
    const auto found =
        std::find_if(entries_.begin(), entries_.end(), [&](const ThumbEntry& e) { return e.page == page; });
    if (found == entries_.end()) return nullptr;
    // Being found counts as a use, which is what Evict goes by. The pointer is good only until
    // `entries_` changes, so Paint copies the picture before it asks for the next.
    found->stamp = ++uses_;
    return &*found;
}

// A kept thumbnail is returned even after a cancel, as it costs nothing. A new one joins
// `entries_` only when it was rendered to the end, so that no half-drawn picture is shown later.
ThumbView::ThumbEntry* ThumbView::RenderEntry(const ThumbPlacement& placement, const std::atomic<bool>* cancel) {
    if (ThumbEntry* entry = FindEntry(placement.page)) return entry;
    // The thumbnail of an extremely long page is not worth its memory.
    const uint64_t bytes = static_cast<uint64_t>(placement.width) * static_cast<uint64_t>(placement.height) * 3;
    if (bytes == 0 || bytes > kLargestThumbnail || (cancel && cancel->load())) return nullptr;
    ThumbEntry entry{placement.page, placement.width, placement.height, ++uses_, std::vector<uint8_t>(bytes)};
    // The colours are rendered in the order of the frame, so Copy can take the three bytes as they
    // are.
    if (!tavro::PageCacheSetTarget(cache_, entry.pixels.data(), entry.width, entry.height, entry.width * 3,
                                   IsRedFirst(format_) ? tavro::kPixelsRgb : tavro::kPixelsBgr)) {
        return nullptr;
    }
    tavro::PageGeometry geometry;
    if (!tavro::GetPageGeometry(tavro::PageCacheDocument(cache_), placement.page, &geometry)) return nullptr;
    tavro::TPageRenderInfo info{};
    info.structSize = sizeof info;
    info.zoom = static_cast<float>(placement.width / geometry.Width());
    info.width = entry.width;
    info.height = entry.height;
    info.rotation = rotation_;
    info.cancel = cancel;
    const bool rendered = tavro::pdfRenderCachedPage(cache_, entry.page, entry.width, entry.height, 1, 1, &info) != 0;
    tavro::PageCacheSetTarget(cache_, nullptr, 0, 0, 0, tavro::kPixelsRgb);
    if (!rendered) return nullptr;
    entries_.push_back(std::move(entry));
    Evict();
    // Still the new entry: it has the highest stamp, and Evict stops before it removes the last
    // one.
    return &entries_.back();
}

void ThumbView::Evict() {
    uint64_t bytes = 0;
    for (const ThumbEntry& entry : entries_) bytes += entry.pixels.size();
    // A frame of 200 by 600 at three bytes a pixel has 360,000 bytes, so up to 2,880,000 bytes of
    // thumbnails stay.
    while (bytes > kKeptFrames * frame_.size() && entries_.size() > 1) {
        const auto oldest =
            std::min_element(entries_.begin(), entries_.end(),
                             [](const ThumbEntry& a, const ThumbEntry& b) { return a.stamp < b.stamp; });
        bytes -= oldest->pixels.size();
        entries_.erase(oldest);
    }
}

void ThumbView::ClearFrame() {
    const int32_t bytes = BytesPerPixel(format_);
    // The background has red in its lowest byte, then green, then blue: 0xFF8040 is red 0x40,
    // green 0x80 and blue 0xFF.
    const auto red = static_cast<uint8_t>(background_), blue = static_cast<uint8_t>(background_ >> 16);
    const uint8_t pixel[4] = {IsRedFirst(format_) ? red : blue, static_cast<uint8_t>(background_ >> 8),
                              IsRedFirst(format_) ? blue : red, 255};
    for (int32_t x = 0; x < width_; ++x) std::copy_n(pixel, bytes, frame_.data() + int64_t{x} * bytes);
    // The first row is the pattern for all others.
    for (int32_t y = 1; y < height_; ++y) std::copy_n(frame_.data(), stride_, frame_.data() + int64_t{y} * stride_);
}

void ThumbView::Copy(const ThumbEntry& entry, int32_t x, int32_t y) {
    const RECT area = Intersection({0, 0, width_, height_}, {x, y, x + entry.width, y + entry.height});
    if (IsEmptyRect(area)) return;
    const int32_t bytes = BytesPerPixel(format_);
    for (int32_t row = area.top; row < area.bottom; ++row) {
        // Skips what lies outside the frame: with `x` at -10 the area begins at column 0 of the
        // frame, which is column 10 of the thumbnail. Its rows follow each other without padding.
        const uint8_t* from = entry.pixels.data() + (int64_t{row - y} * entry.width + area.left - x) * 3;
        uint8_t* to = frame_.data() + int64_t{row} * stride_ + int64_t{area.left} * bytes;
        for (int32_t column = area.left; column < area.right; ++column, from += 3, to += bytes) {
            std::copy_n(from, 3, to);
            if (bytes == 4) to[3] = 255;
        }
    }
}

// ---- Geometry

void ThumbSetViewSize(tavro::Handle pageCache, int32_t width, int32_t height, int32_t gap) {
    tavro::PageCacheSetMarginY(pageCache, gap);
    constexpr int32_t kEachToWidth = 4;
    tavro::PageCacheSetFitMode(pageCache, kEachToWidth);
    tavro::PageCacheSetViewSize(pageCache, width, height);
}

ThumbScrollRange ThumbScrollInfo(tavro::Handle pageCache, int32_t position) {
    ThumbScrollRange range;
    range.position = position;
    if (!tavro::PageCacheGetExtent(pageCache, 1, &range.maximum, &range.line, &range.page)) return range;
    // The maximum is the last unit, not the count: with a maximum of 999 and a page of 200 one can
    // scroll to 800. When everything fits, this is negative and the position becomes 0.
    const int32_t last = range.page > 0 ? range.maximum - range.page + 1 : range.maximum;
    range.position = std::clamp(position, 0, std::max(last, 0));
    return range;
}

// `y` is measured from the top of the whole layout, not of the view, so it includes the scroll
// position.
int32_t ThumbPageAtY(tavro::Handle pageCache, int32_t pageCount, int32_t y) {
    return pageCache ? PageAtOffset(pageCache, pageCount, y) : 1;
}

// Pages out of view get an entry too, so the label of page n is at index n - 1.
std::vector<ThumbLabel> ThumbLabelRects(tavro::Handle pageCache, int32_t pageCount, int32_t scrollY, int32_t width,
                                        int32_t height, int32_t gap) {
    std::vector<ThumbLabel> labels;
    if (!pageCache) return labels;
    for (int32_t page = 1; page <= pageCount; ++page) {
        // The last page has no next one to end at, so the extent of the layout takes its place.
        const int32_t bottom = (page < pageCount ? PageTop(pageCache, page + 1) : Extent(pageCache)) - scrollY;
        labels.push_back(LabelRect(page, bottom, width, height, gap));
    }
    return labels;
}

// Keeps the same part of the same page at the top when the pane changes its size. If a page
// reached from 1000 to 1200 and now reaches from 500 to 600, position 1050 becomes 525.
void ResizeKeepingPosition(tavro::Handle pageCache, int32_t width, int32_t height, int32_t scrollX, int32_t* scrollY) {
    if (!pageCache) return;
    int32_t position = scrollY ? *scrollY : 0;
    const int32_t pageCount = tavro::pdfPageCount(tavro::PageCacheDocument(pageCache));
    // Scroll positions count from the top of the first page, page tops from that of the layout,
    // hence the sum.
    const int32_t page = PageAtOffset(pageCache, pageCount, position + PageTop(pageCache, 1));
    const auto span = [&] {  // from where the page is scrolled to up to where the next one is
        const int32_t first = PageTop(pageCache, 1);
        return std::pair<double, double>(PageTop(pageCache, page) - first, PageTop(pageCache, page + 1) - first);
    };
    const auto [before, beforeEnd] = span();
    tavro::PageCacheSetViewSize(pageCache, width, height);
    // The same page is measured again, now in the new layout; `before` had to be taken ahead of
    // the resize.
    const auto [after, afterEnd] = span();
    // A page without a height gives no proportion to keep, and the position stays as it was.
    if (beforeEnd > before) position = MapScrollPosition(position, before, beforeEnd, after, afterEnd);
    tavro::PageCacheScroll(pageCache, 1, tavro::kScrollTo, &scrollX, &position);
    if (scrollY) *scrollY = position;
}

}  // namespace rireriredor
