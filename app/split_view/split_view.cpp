/*
 * Divides the document's share of the window between the main view and further panes by reserving
 * bands to its right and below it. Dragging a divider changes a ratio, which LayOut turns into
 * band thicknesses and then into places for panes and dividers. The panes scroll through links,
 * which lead either to the main view or to positions kept here. The sideways one belongs to a
 * certain zoom, so it is stored with that zoom and rescaled once the zoom has changed.
 */
#include "app/split_view/split_view.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

#include "app/rendering/document_view.h"
#include "app/shell/package.h"

namespace rireriredor::split_view {
namespace {

constexpr char kRightBand[] = "split right", kLowerBand[] = "split below";
constexpr int kDivider = 6, kLeastPane = 40;

// The divisor is at least 1, so that an area without extent does not divide by zero. Position 300
// between 100 and 500 gives 0.5.
float RatioAt(int position, int from, int to) {
    return std::clamp(static_cast<float>(position - from) / static_cast<float>(std::max(to - from, 1)), 0.1f, 0.9f);
}

// How much of a span the divider and what lies behind it take.
int BandThickness(int span, float ratio) {
    const int divider = Scaled(kDivider),
              start = static_cast<int>(std::lround(static_cast<float>(span) * ratio)) - divider / 2;
    // With a span of 1000, a ratio of 0.5 and a divider of 6 pixels, start is 497 and the band
    // 503: the divider and a pane of 497, as wide as the main view. In a span too small for both,
    // the main view's least size wins, and the band shrinks to no less than 1.
    return std::max(span - std::max(std::min(start, span - divider - kLeastPane), kLeastPane), 1);
}

std::string Text(const RECT& r) {
    return "(" + std::to_string(r.left) + "," + std::to_string(r.top) + "," + std::to_string(r.right) + "," +
           std::to_string(r.bottom) + ")";
}

}  // namespace

SplitView::SplitView(Split mode, SplitRatios& ratios)
    : mode_(mode), ratios_(ratios), ownScroll_(ScrollY()), ownScrollX_(View().ScrollX()), zoom_(ViewZoom()) {
    if (mode == Split::Quadrants) {
        panes_.emplace_back(ScrollLink{ScrollY, ScrollToY}, OwnScroll(ownScrollX_));
        panes_.emplace_back(OwnScroll(ownScroll_), ScrollLink{[] { return View().ScrollX(); }, ScrollToX});
    }
    // The lower panes of quadrants share this position, so only the last pane may set it anew;
    // PlaceNow and GoTo rely on that pane being at the back.
    ScrollLink vertical = OwnScroll(ownScroll_);
    vertical.keepsPlace = true;
    panes_.emplace_back(vertical, OwnScroll(ownScrollX_));
    if (mode != Split::SideBySide) {
        level_.emplace(false, [this](POINT to) {
            ratios_.y = RatioAt(to.y, SharedArea().top, SharedArea().bottom);
            LayOut();
        });
    }
    if (mode != Split::Stacked) {
        upright_.emplace(true, [this](POINT to) {
            ratios_.x = RatioAt(to.x, SharedArea().left, SharedArea().right);
            LayOut();
        });
    }
}

SplitView::~SplitView() {
    ReserveBand(kRightBand, Side::RightPane, 0);
    ReserveBand(kLowerBand, Side::BottomPane, 0);
}

ScrollLink SplitView::OwnScroll(int32_t& position) {
    return {[this, &position] {
                FollowZoom();
                return position;
            },
            [this, &position](int32_t value) {
                // The zoom comes first: a sideways value stored before it would be rescaled though
                // it already fits the new zoom.
                FollowZoom();
                position = value;
                FollowMainView();
            }};
}

RECT SplitView::SharedArea() const {
    RECT area = DocumentArea();
    for (const char* name : {kRightBand, kLowerBand}) {
        const RECT band = BandRect(name);
        area.right = std::max(area.right, band.right);
        area.bottom = std::max(area.bottom, band.bottom);
    }
    return area;
}

// A band that changes lays the window out again, and so comes back here.
void SplitView::LayOut() {
    if (level_)
        ReserveBand(kLowerBand, Side::BottomPane, BandThickness(SharedArea().bottom - SharedArea().top, ratios_.y));
    if (upright_)
        ReserveBand(kRightBand, Side::RightPane, BandThickness(SharedArea().right - SharedArea().left, ratios_.x));
    // Read only after both bands are reserved, since each of them changes the rectangles.
    const RECT main = DocumentArea(), right = BandRect(kRightBand), lower = BandRect(kLowerBand), all = SharedArea();
    const int column = right.left + Scaled(kDivider), row = lower.top + Scaled(kDivider);
    // Each pane lines up with the main view and its scroll bars, so that a row or column shows the same lines.
    std::vector<RECT> places;
    // The order must be that of panes_, as places and panes are matched by index.
    if (upright_) places.push_back({column, main.top, right.right, level_ ? lower.top : right.bottom});
    if (level_) places.push_back({main.left, row, upright_ ? right.left : lower.right, lower.bottom});
    if (upright_ && level_) places.push_back({column, row, right.right, lower.bottom});
    LayoutLog("split=%d docRect=%s primary=%s", static_cast<int>(mode_), Text(all).c_str(), Text(main).c_str());
    for (size_t i = 0; i < places.size(); ++i) {
        panes_[i].Place(places[i]);
        LayoutLog("  pane[%zu]=%s", i, Text(places[i]).c_str());
    }
    if (level_) level_->Place({lower.left, lower.top, lower.right, row});
    if (upright_) upright_->Place({right.left, right.top, column, all.bottom});
}

// Sideways the panes stay at their places; up and down one of them sees to it.
void SplitView::FollowZoom() {
    if (ViewZoom() == zoom_) return;
    // The exchange yields the old zoom and stores the new one: from 1 to 1.5, a position of 200
    // becomes 300. The cap keeps the product within an int32_t.
    const double growth = static_cast<double>(ViewZoom()) / std::exchange(zoom_, ViewZoom());
    ownScrollX_ = static_cast<int32_t>(std::min(ownScrollX_ * growth, 2e9));
}

void SplitView::GoTo(const Place& place) {
    // Position and zoom are set together, so that a place taken at another zoom is rescaled by the
    // next FollowZoom.
    ownScrollX_ = place.scrollX;
    zoom_ = place.zoom;
    if (place.row) panes_.back().GoTo(*place.row);
    FollowMainView();
}

void SplitView::FollowMainView() {
    FollowZoom();
    for (SplitPane& pane : panes_) pane.FollowMainView();
}

}  // namespace rireriredor::split_view
