/*
 * Turns a dragged rectangle, a click or the printed part of a page into a zoom and a scroll
 * position. For a drag, start_ is set from the press until the release or a cancel, and its
 * presence is what marks the drag as running. Zooming comes first, with settling put off, and
 * scrolling follows, because the distances to scroll hold for the new zoom.
 */
#include "app/reading_aids/magnifying/zooming.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "app/reading_aids/magnifying/page_region.h"
#include "app/reading_aids/magnifying/seen_pages.h"
#include "app/reading_aids/view_font.h"
#include "app/rendering/document_view.h"
#include "app/rendering/page_bitmap.h"
#include "app/shell/package.h"
#include "engine/api/geometry.h"

namespace rireriredor::reading_aids {
namespace {

constexpr int kLeastMarquee = 6;
constexpr int kScanSize = 320, kSideRoom = 18, kRoomAbove = 8;
constexpr uint32_t kLightestPaper = 245;

bool IsInk(uint32_t pixel) {
    // The darkest channel decides, so coloured marks count too: 250, 250, 250 is paper, but a full
    // yellow has no blue and is ink.
    return std::min({pixel & 255, pixel >> 8 & 255, pixel >> 16 & 255}) < kLightestPaper;
}

// The box around what a page shows, in parts of its width and height as it is shown; nothing for a blank page.
std::optional<tavro::Rect> FindContentBox(int32_t page) {
    tavro::PageGeometry geometry;
    if (!View().Geometry(page, &geometry)) return std::nullopt;
    // The longer side becomes 320 pixels: a page of 595 by 842 is scanned at about 0.38, as 226 by
    // 320. The region asked for is a pixel larger, to leave room for rounding.
    const auto zoom = static_cast<float>(kScanSize / std::max({geometry.Width(), geometry.Height(), 1.0}));
    const PageRegion scan =
        RenderPageRegion({ActiveDocument(), page, zoom, ViewRotation(), {0, 0, kScanSize + 1, kScanSize + 1}});
    // Both the page and the region begin at 0, so right and bottom are also the buffer's width and
    // height. A failed scan has no rows and ends like a blank page.
    const int width = scan.place.right, height = scan.place.bottom;
    RECT ink;
    auto pixel = scan.pixels.begin();
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            if (const RECT dot{x, y, x + 1, y + 1}; IsInk(*pixel++)) UnionRect(&ink, &ink, &dot);
        }
    }
    if (IsRectEmpty(&ink)) return std::nullopt;
    return tavro::Rect{double(ink.left) / width, double(ink.top) / height, double(ink.right) / width,
                       double(ink.bottom) / height};
}

// Zooms around a point of the window, and then brings it to another one.
void ZoomAndMove(const SeenPages& seen, float zoom, POINT point, POINT to) {
    const auto inView = [](POINT at) { return POINT{at.x - DocumentArea().left, at.y - DocumentArea().top}; };
    SetZoom(zoom, inView(point), Settle::Later);
    if (!seen.pane) {
        // The main view has kept the point in place while zooming, so the plain difference is
        // enough: bringing 700 to 500 scrolls on by 200.
        ScrollToX(View().ScrollX() + point.x - to.x);
        ScrollToY(ScrollY() + point.y - to.y);
    } else if (const auto now = seen.pane->PageRect(seen.page); now && seen.page) {
        // In a pane the point's new place is worked out from the page's rectangle before and
        // after: 150 on a page from 100 to 300 that now runs from 40 to 640 is at 40 + 50 * 600 /
        // 200 = 190.
        const auto grown = [](int at, int from, int end, int newFrom, int newEnd) {
            return newFrom + MulDiv(at - from, newEnd - newFrom, end - from);
        };
        const RECT& before = seen.shownAt;
        seen.pane->ScrollBy({grown(point.x, before.left, before.right, now->left, now->right) - to.x,
                             grown(point.y, before.top, before.bottom, now->top, now->bottom) - to.y});
    }
    SettleRender();
}

}  // namespace

RECT Marquee::Dragged() const {
    return {std::min(start_->x, end_.x), std::min(start_->y, end_.y), std::max(start_->x, end_.x),
            std::max(start_->y, end_.y)};
}

bool Marquee::OnLeftDown(POINT point) {
    // Asked only at the press; a drag under way goes on to its end even if `on` is cleared
    // meanwhile.
    if (!on) return false;
    start_ = end_ = point;
    HoldMouse();
    return true;
}

bool Marquee::OnMove(POINT point) {
    if (!start_) return false;
    end_ = point;
    RepaintPagesAt(*start_);
    return true;
}

bool Marquee::OnLeftUp(POINT point) {
    if (!OnMove(point)) return false;
    // The box and the starting view both depend on start_, which CancelDrag empties, so they are
    // taken before it.
    const RECT box = Dragged();
    const std::optional<SeenPages> begun = PagesSeenAt(*start_);
    CancelDrag();
    const int width = box.right - box.left, height = box.bottom - box.top;
    const POINT middle{box.left + width / 2, box.top + height / 2};
    const std::optional<SeenPages> around = PagesSeenAt(middle);
    if (!begun) return true;
    // The middle of the box may lie in another view than the start, or in none; the view where the
    // drag began then counts.
    const SeenPages& seen = around && around->pane == begun->pane ? *around : *begun;
    const RECT& area = seen.area;
    if (std::min(width, height) < kLeastMarquee) {
        ZoomAndMove(seen, NextZoom(1).value_or(ViewZoom()), middle, middle);
    } else {
        // The smaller ratio lets the whole box fit: 200 by 200 in an area of 1000 by 600 gives 5
        // and 3, so 3. The test above rules out a width or height of zero.
        const double growth = std::min(double(area.right - area.left) / width, double(area.bottom - area.top) / height);
        ZoomAndMove(seen, static_cast<float>(ViewZoom() * growth), middle,
                    {(area.left + area.right) / 2, (area.top + area.bottom) / 2});
    }
    return true;
}

bool Marquee::CancelDrag() {
    const std::optional<POINT> start = std::exchange(start_, std::nullopt);
    if (!start) return false;
    LetMouseGo();
    RepaintPagesAt(*start);
    return true;
}

void Marquee::Paint(const Painter& painter, POINT corner) const {
    if (!start_) return;
    RECT box = Dragged();
    OffsetRect(&box, -corner.x, -corner.y);
    ++box.right;
    ++box.bottom;
    // Light around dark, so that it can be told from any page.
    const int line = painter.Px(2);
    RECT around = box;
    InflateRect(&around, line / 2, line / 2);
    painter.Outline(around, RGB(255, 255, 255), 2 * line);
    painter.Outline(box, kAidColour, line);
}

void FitVisible() {
    const int32_t page = CurrentPage();
    const std::optional<tavro::Rect> box = FindContentBox(page);
    RECT shown;
    if (!box || !PageRectInView(page, shown)) return ZoomToFit(Fit::Width);
    // A page shown 1000 pixels wide with print from 0.2 to 0.8 uses 600; in a frame of 1218 there
    // is room for 1200, so the zoom doubles. The lower limits keep a tiny frame or box from giving
    // a useless ratio.
    const double room = std::max(View().FrameWidth() - kSideRoom, 50),
                 used = std::max(box->Width() * (shown.right - shown.left), 1.0);
    SetZoom(FloorZoom(static_cast<float>(ViewZoom() * room / used)), {0, 0}, Settle::Later);
    GoToPage(page);
    // The rectangle from before the zoom no longer holds, so it is asked for again.
    if (!PageRectInView(page, shown)) return;
    const auto at = [](int from, int to, double part) {
        return from + static_cast<int>(std::lround((to - from) * part));
    };
    // The middle of the print goes to the middle of the frame, and its top to just below the upper
    // edge.
    ScrollToX(View().ScrollX() + at(shown.left, shown.right, (box->x0 + box->x1) / 2) - View().FrameWidth() / 2);
    ScrollToY(ScrollY() + at(shown.top, shown.bottom, box->y0) - Scaled(kRoomAbove));
    SettleRender();
}

}  // namespace rireriredor::reading_aids
