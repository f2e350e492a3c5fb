/*
 * Puts the visible part of a document's pages into the view's frame and marks areas of it
 * afterwards. Compose brings the layout up to date, lists what is in sight through
 * ReportVisiblePages, fills the background and has DrawPage take each listed page from the store:
 * the exact bitmap if there is one, else tiles over the best other picture. The scratch vectors
 * visible_ and tiles_ carry results from one step to the next, so the order of the steps matters.
 * InvertRect, TintRect and TintQuad alter finished pixels and therefore follow Compose.
 */
#include <algorithm>
#include <cmath>

#include "app/rendering/document_view.h"
#include "app/rendering/frame_drawing.h"

namespace rireriredor {

bool DocumentView::Compose(int32_t scroll, float zoom, int32_t rotation, ComposedFrame* frame, const RECT* dirty) {
    if (frame_.empty()) return false;
    rotation = NormalizeRotation(rotation);
    // Rounded to a whole percent, 1.004 to 1.0 for example, so that a tiny difference in zoom does
    // not lay the pages out again.
    zoom = ZoomFromPercent(ZoomPercent(zoom));
    if (rotation != rotation_ || zoom != zoom_ || rows_.empty()) Relayout(rotation, zoom);
    scroll = std::clamp(scroll, 0, ScrollMax());

    const FrameKey key{scroll, scrollX_, rotation, currentPage_, zoom};
    const RECT whole{0, 0, frameWidth_, frameHeight_};
    // A part is enough only while the frame shows the same view; after a scroll, or while
    // composed_ is still empty, the whole is drawn whatever `dirty` says.
    const RECT clip = dirty && composed_ == key ? Intersection(*dirty, whole) : whole;
    composed_ = key;
    *frame = {frame_.data(), frameWidth_, frameHeight_, stride_, 0, 0, 0, 0};

    // Must precede the loop below, which draws the pages that this call puts into visible_. An
    // empty clip still reports them.
    ReportVisiblePages(scroll);
    if (IsEmptyRect(clip)) return true;
    FillFrame({frame_.data(), stride_, clip}, background_);
    for (const VisiblePage& visible : visible_) DrawPage(visible.page, scroll, clip, *frame);
    return true;
}

void DocumentView::ReportVisiblePages(int32_t scroll) {
    visible_.clear();
    std::vector<int32_t> pages;
    VisiblePages(scroll, &pages);
    for (int32_t page : pages) {
        RECT rect;
        if (!PageRect(page, scroll, &rect)) continue;
        const RECT seen = Intersection(rect, {0, 0, frameWidth_, frameHeight_});
        if (IsEmptyRect(seen)) continue;
        // Relative to the page: one whose left edge lies at -50 in the frame is seen from its
        // column 50 on.
        visible_.push_back(
            {page, seen.left - rect.left, seen.top - rect.top, seen.right - rect.left, seen.bottom - rect.top});
    }
    store_->SetVisiblePages(zoom_, rotation_, visible_, isFurther_ ? this : nullptr);
}

void DocumentView::ReportNothingVisible() {
    store_->ForgetView(this);
}

void DocumentView::DrawPage(int32_t page, int32_t scroll, const RECT& clip, ComposedFrame& counts) {
    RECT rect;
    PageRect(page, scroll, &rect);
    const FramePlace place{rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top};
    const FrameTarget target{frame_.data(), stride_, clip};
    ++counts.pagesDrawn;
    // The shadow multiplies what is there, so it needs the background that Compose has just filled
    // in; over old pixels it would darken with each repaint.
    DrawShadow(target, place);

    const PageBitmapLookup found = store_->Lookup(page, zoom_, rotation_);
    if (found.exact) {
        const PageBitmap& bitmap = *found.bitmap;
        DrawBitmapNearest(bitmap.pixels.data(), bitmap.width, bitmap.height, target, place);
        ++(found.stale ? counts.pagesPlaceholder : counts.pagesExact);
        return;
    }

    // The tiles that are rendered already are drawn over the best picture that there is of the whole page.
    store_->CollectTiles(page, zoom_, rotation_, &tiles_);
    // The offsets of a tile count in pixels of the page it was cut from; at another page size it
    // would land in the wrong place.
    std::erase_if(tiles_, [&](const PageBitmapLookup& tile) {
        return tile.bitmap->pageWidth != place.width || tile.bitmap->pageHeight != place.height;
    });
    if (!TilesCover(place, clip)) {
        if (found.bitmap) {
            const PageBitmap& bitmap = *found.bitmap;
            DrawBitmapBilinear(bitmap.pixels.data(), bitmap.width, bitmap.height, target, place);
        } else {
            DrawBlankPage(target, place);
        }
    }
    for (const PageBitmapLookup& tile : tiles_) {
        const PageBitmap& bitmap = *tile.bitmap;
        DrawBitmapNearest(bitmap.pixels.data(), bitmap.width, bitmap.height, target,
                          {place.x + bitmap.tileX, place.y + bitmap.tileY, bitmap.width, bitmap.height});
    }
    const bool isExact = !tiles_.empty() && !std::ranges::all_of(tiles_, &PageBitmapLookup::stale);
    ++(isExact ? counts.pagesExact : found.bitmap || !tiles_.empty() ? counts.pagesPlaceholder : counts.pagesMissing);
    tiles_.clear();
}

// Whether the tiles leave nothing of the page open within `clip`.
bool DocumentView::TilesCover(const FramePlace& place, const RECT& clip) const {
    // The check for emptiness comes first because two negative sides would multiply to a positive
    // area.
    const auto area = [](const RECT& r) { return IsEmptyRect(r) ? 0 : int64_t{r.right - r.left} * (r.bottom - r.top); };
    int64_t open = area(Intersection(clip, {place.x, place.y, place.x + place.width, place.y + place.height}));
    for (const PageBitmapLookup& tile : tiles_) {
        const int32_t x = place.x + tile.bitmap->tileX, y = place.y + tile.bitmap->tileY;
        // Plain subtraction holds as long as tiles do not overlap: 100 by 100 open pixels less
        // tiles of 100 by 60 and 100 by 40 leave 0.
        open -= area(Intersection(clip, {x, y, x + tile.bitmap->width, y + tile.bitmap->height}));
    }
    return open <= 0;
}

// Inverting the same area twice restores it. composed_ stays as it is, so the mark remains until
// Compose draws there again.
void DocumentView::InvertRect(const RECT& rect) {
    const RECT area = Intersection(rect, {0, 0, frameWidth_, frameHeight_});
    for (int32_t y = area.top; y < area.bottom && area.right > area.left; ++y) {
        uint8_t* row = frame_.data() + int64_t{y} * stride_;
        for (int32_t i = area.left * 3; i < area.right * 3; ++i) row[i] = static_cast<uint8_t>(~row[i]);
    }
}

void DocumentView::TintRect(const RECT& rect, uint8_t red, uint8_t green, uint8_t blue) {
    const RECT area = Intersection(rect, {0, 0, frameWidth_, frameHeight_});
    const int32_t tint[3] = {blue, green, red};
    for (int32_t y = area.top; y < area.bottom && area.right > area.left; ++y) {
        uint8_t* row = frame_.data() + int64_t{y} * stride_;
        for (int32_t i = area.left * 3; i < area.right * 3; ++i) {
            // Multiplies with rounding: white takes the tint itself, black stays black. A row
            // starts at a multiple of 3, so i % 3 picks the matching channel.
            row[i] = static_cast<uint8_t>((row[i] * tint[i % 3] + 127) / 255);
        }
    }
}

// Goes row by row and tints from the leftmost to the rightmost crossing with an edge, which suits
// convex shapes.
void DocumentView::TintQuad(std::span<const POINT, 4> corners, uint8_t red, uint8_t green, uint8_t blue) {
    const auto [top, bottom] = std::ranges::minmax(corners, {}, &POINT::y);
    for (int32_t y = std::max(top.y, 0); y < std::min(bottom.y, frameHeight_); ++y) {
        double left = HUGE_VAL, right = -HUGE_VAL;
        for (size_t i = 0; i < corners.size(); ++i) {
            const POINT &from = corners[i], &to = corners[(i + 1) % corners.size()];
            const double middle = y + 0.5;
            // Corners are whole numbers and `middle` ends in .5, so they are never equal, and
            // level edges drop out before the division.
            if ((from.y > middle) == (to.y > middle)) continue;
            const double x = from.x + (middle - from.y) * (to.x - from.x) / (to.y - from.y);
            left = std::min(left, x);
            right = std::max(right, x);
        }
        if (left < right)
            TintRect({static_cast<int32_t>(std::lround(left)), y, static_cast<int32_t>(std::lround(right)), y + 1}, red,
                     green, blue);
    }
}

}  // namespace rireriredor
