#include "app/split_view/split_pane.h"

#include <algorithm>

#include "app/chrome/painter.h"
#include "app/chrome/theme.h"
#include "app/shell/package.h"
#include "app/shell/services/reading_aids.h"
#include "app/shell/window/painting.h"
#include "app/split_view/spreads.h"

namespace rireriredor::split_view {

SplitPane::SplitPane(ScrollLink vertical, std::optional<ScrollLink> horizontal)
    : ChildWindow(u"RirerIredorSplitPane"), vertical_(std::move(vertical)), horizontal_(std::move(horizontal)) {
    ReadPages();
}

SplitPane::~SplitPane() {
    view_.SetStore(View().Store());
    view_.ReportNothingVisible();
}

void SplitPane::ReadPages() {
    view_.Follow(View());
    shown_.reset();
    Repaint();
}

SplitPane::Sight SplitPane::Wanted() const {
    return {vertical_.get(), horizontal_ ? horizontal_->get() : 0, ViewRotation(), View().CurrentPage(), ViewZoom()};
}

void SplitPane::FollowMainView() {
    if (view_.Mode() != View().Mode() || view_.Reverse() != View().Reverse()) ReadPages();
    if (shown_ != Wanted()) Repaint();
}

void SplitPane::OnPagesRendered(std::span<const int32_t> pages) const {
    std::vector<int32_t> visible;
    view_.VisiblePages(std::min(vertical_.get(), view_.ScrollMax()), &visible);  // the document may have got shorter
    if (std::ranges::find_first_of(visible, pages) != visible.end()) Repaint();
}

void SplitPane::LayOut() {
    const RECT client = ClientRect();
    view_.SetStore(View().Store());  // the page store may have been replaced since the last paint
    view_.SetCurrentPage(View().CurrentPage());
    view_.SetFrameSize(client.right, client.bottom);
    view_.Relayout(ViewRotation(), ViewZoom());
    view_.SetScrollX(Wanted().scrollX);
}

void SplitPane::Paint(const Painter& painter) {
    painter.Fill(ClientRect(), BehindPages());
    if (!HasDocument()) return;
    LayOut();
    shown_ = Wanted();
    const int32_t scroll = std::min(shown_->scroll, view_.ScrollMax());
    ComposedFrame frame;
    if (!ComposeView(view_, scroll, frame)) return;
    ShowFrame(painter, {0, 0}, frame);
    std::vector<int32_t> pages;
    view_.VisiblePages(scroll, &pages);
    for (const int32_t page : pages) {
        if (RECT rect; view_.PageRect(page, scroll, &rect)) reading_aids::TintPage(painter, rect);
    }
}

void SplitPane::ScrollTo(int32_t y) {
    vertical_.set(std::clamp(y, 0, view_.ScrollMax()));
}

void SplitPane::ScrollSidewaysTo(int32_t x) {
    if (horizontal_) horizontal_->set(std::clamp(x, 0, view_.ScrollXMax()));
}

bool SplitPane::IsUnderPointer() const {
    const RECT frame = Frame();
    return PtInRect(&frame, PointerInWindow());
}

bool SplitPane::ScrollByKey(int key) {
    LayOut();
    if (const int32_t step = KeyStep(key, view_.FrameHeight())) {
        ScrollTo(StepScroll(view_, vertical_.get(), step));
    } else if (key == kKeyHome || key == kKeyEnd) {
        ScrollTo(key == kKeyHome ? 0 : view_.ScrollMax());
    } else if (horizontal_ && (key == kKeyLeft || key == kKeyRight)) {
        ScrollSidewaysTo(horizontal_->get() + (key == kKeyLeft ? -ArrowStep() : ArrowStep()));
    } else {
        return false;
    }
    return true;
}

bool SplitPane::OnMouse(const MouseInput& mouse) {
    const POINT point = mouse.at;
    if (mouse.action == MouseAction::Press) {
        drag_ = {point, {Wanted().scrollX, vertical_.get()}};
        HoldMouse();
        FocusPages();
    } else if (mouse.action == MouseAction::Move && drag_) {
        ScrollTo(drag_->scroll.y + drag_->start.y - point.y);
        ScrollSidewaysTo(drag_->scroll.x + drag_->start.x - point.x);
    } else if (mouse.action == MouseAction::Wheel && !mouse.control) {
        const int32_t step = WheelScroll(mouse.wheel, view_.FrameHeight());
        if (mouse.shift && horizontal_) {
            ScrollSidewaysTo(horizontal_->get() + step);
        } else {
            ScrollTo(StepScroll(view_, vertical_.get(), step));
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
        onDrag_({Frame().left + mouse.at.x, Frame().top + mouse.at.y});
    }
    return true;
}

}  // namespace rireriredor::split_view
