/*
 * Shows the document at a second place beside the main view, in the same mode, zoom and rotation
 * but in a frame of its own. Scroll positions lie behind two links, not in the pane. Each paint
 * lays out anew: RememberPlace notes the row at the scroll position, Relayout moves the rows, and
 * ReturnToPlace scrolls to the same share of that row. FollowMainView repaints when what was last
 * shown differs from what is wanted. PageAt, PageRect and Pixels speak in the window's
 * coordinates.
 */
#include "app/split_view/split_pane.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "app/chrome/painter.h"
#include "app/chrome/theme.h"
#include "app/rendering/document_view.h"
#include "app/shell/package.h"
#include "app/shell/services/reading_aids.h"
#include "app/shell/window/painting.h"
#include "app/split_view/spreads.h"

namespace rireriredor::split_view {

SplitPane::SplitPane(ScrollLink vertical, ScrollLink horizontal)
    : ChildWindow(u"RirerIredorSplitPane", {.scrollBar = true, .lowerBar = true}),
      vertical_(std::move(vertical)),
      horizontal_(std::move(horizontal)) {
    ReadPages();
    // The pane's own view has not been laid out yet, so the place comes from the main view's rows.
    RememberPlace(View());
}

SplitPane::~SplitPane() {
    // The store may have been replaced since the last layout; the report has to reach the present
    // one.
    view_.SetStore(View().Store());
    view_.ReportNothingVisible();
}

void SplitPane::ReadPages() {
    // Noted while the old rows still stand, before Follow takes over the main view's pages.
    RememberPlace(view_);
    view_.Follow(View());
    shown_.reset();
    Repaint();
}

SplitPane::Sight SplitPane::Wanted() const {
    return {vertical_.get(), horizontal_.get(), ViewRotation(), View().CurrentPage(), ViewZoom()};
}

void SplitPane::FollowMainView() {
    if (view_.Mode() != View().Mode() || view_.Reverse() != View().Reverse()) ReadPages();
    if (shown_ != Wanted()) Repaint();
}

void SplitPane::OnPagesRendered(std::span<const int32_t> pages) const {
    std::vector<int32_t> visible;
    view_.VisiblePages(Scroll(), &visible);
    if (std::ranges::find_first_of(visible, pages) != visible.end()) Repaint();
}

void SplitPane::RememberPlace(const DocumentView& view) {
    LayoutRow row;
    const int32_t scroll = vertical_.get();
    // A place that is already held wins, so several calls before the next layout keep the first
    // one.
    if (!vertical_.keepsPlace || place_ || !view.GetRow(view.RowAt(scroll), &row)) return;
    // With a row from 1000 that is 800 high and a scroll of 1200, 200 is kept as the part above.
    place_ = {std::max(row.leftPage, row.rightPage), row.scrollTop, row.extent, scroll - row.scrollTop};
}

std::optional<SplitPane::RowPlace> SplitPane::PlaceNow() {
    const std::optional<RowPlace> before = place_;
    // Works out the place through place_ and then puts back what was there, so asking changes
    // nothing.
    RememberPlace(view_);
    return std::exchange(place_, before);
}

void SplitPane::GoTo(const RowPlace& place) {
    // The old row's numbers serve until the next LayOut, which finds place_ held and corrects the
    // scroll to the new rows.
    vertical_.set(place.top + place.above);
    place_ = place;
}

void SplitPane::ReturnToPlace() {
    const std::optional<RowPlace> place = std::exchange(place_, std::nullopt);
    int32_t target = 0;
    LayoutRow row;
    if (!place || !view_.PageScrollTarget(place->page, &target) || !view_.GetRow(view_.RowAt(target), &row)) return;
    // Rows that haven't moved keep the exact scroll, without rounding.
    if (row.scrollTop == place->top && row.extent == place->extent) return;
    // Above the first row there is nothing but a gap.
    const double share = static_cast<double>(place->above) / place->extent;
    // 200 above in a row of 800 is a quarter: if the row now starts at 1500 and is 1200 high, the
    // scroll becomes 1800.
    const int32_t scroll = share < 0 ? 0 : row.scrollTop + static_cast<int32_t>(std::lround(share * row.extent));
    if (scroll != vertical_.get()) vertical_.set(scroll);
}

// The zoom, the layout and the frame say where rows lie; the pane stays at its place in the document.
void SplitPane::LayOut() {
    // Must come before Relayout, as ReturnToPlace needs the old row to compare with.
    RememberPlace(view_);
    const RECT client = ClientRect();
    view_.SetStore(View().Store());  // the page store may have been replaced since the last paint
    view_.SetCurrentPage(View().CurrentPage());
    view_.SetFrameSize(client.right, client.bottom);
    view_.Relayout(ViewRotation(), ViewZoom());
    ReturnToPlace();
    view_.SetScrollX(Wanted().scrollX);
}

void SplitPane::Paint(const Painter& painter) {
    painter.Fill(ClientRect(), BehindPages());
    if (!HasDocument()) return;
    LayOut();
    // Read after LayOut, which may have moved the scroll; taken earlier, FollowMainView could see
    // a difference and repaint once more.
    shown_ = Wanted();
    const int32_t scroll = Scroll();
    ComposedFrame frame;
    if (!ComposeView(view_, scroll, frame)) return;
    ShowFrame(painter, {0, 0}, frame);
    std::vector<int32_t> pages;
    view_.VisiblePages(scroll, &pages);
    for (const int32_t page : pages) {
        if (RECT rect; view_.PageRect(page, scroll, &rect)) reading_aids::TintPage(painter, rect);
    }
    reading_aids::PaintOverPane(painter, {Frame().left, Frame().top});
    snapshot::PaintOverPane(painter, {Frame().left, Frame().top});
}

// The lower bar takes height from the pages when it comes, so this is no work for the middle of a paint.
void SplitPane::OnPainted() {
    if (!HasDocument()) return;
    const int32_t height = view_.FrameHeight(), width = view_.FrameWidth();
    SetScroll({.content = height + view_.ScrollMax(),
               .position = Scroll(),
               .line = ArrowStep(),
               .page = height,
               .staysShown = true});
    SetScrollAcross(
        {.content = width + view_.ScrollXMax(), .position = view_.ScrollX(), .line = ArrowStep(), .page = width});
}

RECT SplitPane::PagesArea() const {
    RECT area = ClientRect();
    OffsetRect(&area, Frame().left, Frame().top);
    return area;
}

int32_t SplitPane::PageAt(POINT point) {
    // The zoom or the frame may have changed since the last paint, so the rows are brought up to
    // date before they are asked.
    LayOut();
    return view_.PageAtPoint(point.x - Frame().left, point.y - Frame().top, Scroll());
}

std::optional<RECT> SplitPane::PageRect(int32_t page) {
    LayOut();
    RECT rect;
    if (!view_.PageRect(page, Scroll(), &rect)) return std::nullopt;
    OffsetRect(&rect, Frame().left, Frame().top);
    return rect;
}

std::optional<PixelImage> SplitPane::Pixels(RECT part) {
    LayOut();
    SettleRender();  // so that no page is still a placeholder
    ComposedFrame frame;
    if (!HasDocument() || !ComposeView(view_, Scroll(), frame) || !frame.pixels) return std::nullopt;
    return PixelsOf(frame, PagesArea(), part);
}

void SplitPane::ScrollBy(POINT pixels) {
    LayOut();
    ScrollTo(Scroll() + pixels.y);
    ScrollAcrossTo(view_.ScrollX() + pixels.x);
}

void SplitPane::ScrollTo(int32_t y) {
    vertical_.set(std::clamp(y, 0, view_.ScrollMax()));
}

bool SplitPane::ScrollWithinSpread(int32_t pixels) {
    const int32_t from = vertical_.get(), to = StepScroll(view_, from, pixels);
    // False tells the wheel that this way is closed, so that a notch begun at the edge of a spread
    // turns to the next. Where one spread is shown, a step into another row counts as closed.
    if (to == from || (ShowsOneSpread(view_.Mode()) && view_.RowAt(to) != view_.RowAt(from))) return false;
    ScrollTo(to);
    return true;
}

void SplitPane::ScrollAcrossTo(int32_t x) {
    horizontal_.set(std::clamp(x, 0, view_.ScrollXMax()));
}

bool SplitPane::IsUnderPointer() const {
    const RECT frame = Frame();
    return PtInRect(&frame, PointerInWindow());
}

bool SplitPane::ScrollByKey(int key) {
    LayOut();
    // A step of 0 means that the key isn't one for stepping, and Home, End, Left and Right are
    // tried next.
    if (const int32_t step = KeyStep(key, view_, vertical_.get())) {
        ScrollTo(StepScroll(view_, vertical_.get(), step));
    } else if (key == kKeyHome || key == kKeyEnd) {
        ScrollTo(key == kKeyHome ? 0 : view_.ScrollMax());
    } else if (key == kKeyLeft || key == kKeyRight) {
        ScrollAcrossTo(view_.ScrollX() + (key == kKeyLeft ? -ArrowStep() : ArrowStep()));
    } else {
        return false;
    }
    return true;
}

bool SplitPane::OnMouse(const MouseInput& mouse) {
    const POINT point = mouse.at;
    MouseInput inWindow = mouse;
    inWindow.at = {point.x + Frame().left, point.y + Frame().top};
    // The tools over the pages come before dragging and scrolling, but not during a drag that the
    // pane has begun.
    if (!drag_ && (snapshot::OnPaneMouse(inWindow) || reading_aids::OnPaneMouse(inWindow))) return true;
    if (mouse.action == MouseAction::Press) {
        drag_ = {point, {view_.ScrollX(), Scroll()}};
        HoldMouse();
        FocusPages();
    } else if (mouse.action == MouseAction::Move && drag_) {
        // Measured from the press, not from the last move: pressed at 300 with a scroll of 1000, a
        // pointer at 250 gives 1050.
        ScrollTo(drag_->scroll.y + drag_->start.y - point.y);
        ScrollAcrossTo(drag_->scroll.x + drag_->start.x - point.x);
    } else if (mouse.action == MouseAction::Wheel && !mouse.control) {
        const int notch = NotchPixels(view_.FrameHeight());
        if (mouse.shift) {
            ScrollAcrossTo(view_.ScrollX() + wheel_.Pixels(mouse.wheel, notch));
        } else {
            wheel_.Scroll(
                mouse.wheel, notch, [this](int pixels) { return ScrollWithinSpread(pixels); },
                [this](int direction) { ScrollTo(StepScroll(view_, vertical_.get(), direction)); });
        }
    } else {
        return false;
    }
    return true;
}

Divider::Divider(bool upright, std::function<void(POINT)> onDrag)
    : ChildWindow(u"RirerIredorSplitDivider"), upright_(upright), onDrag_(std::move(onDrag)) {}

void Divider::Paint(const Painter& painter) {
    painter.Fill(ClientRect(), BasePalette().border);
}

bool Divider::OnMouse(const MouseInput& mouse) {
    if (mouse.action == MouseAction::Press) {
        HoldMouse();
        isDragged_ = true;
    } else if (mouse.action == MouseAction::Move && isDragged_) {
        // In the window's coordinates, because the divider's own move along with it.
        onDrag_({Frame().left + mouse.at.x, Frame().top + mouse.at.y});
    }
    return true;
}

}  // namespace rireriredor::split_view
