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

void SplitPane::Paint(HDC dc) {
    Painter(dc, WindowDpi()).Fill(ClientRect(), BehindPages());
    if (!HasDocument()) return;
    LayOut();
    shown_ = Wanted();
    const int32_t scroll = std::min(shown_->scroll, view_.ScrollMax());
    ComposedFrame frame;
    if (!ComposeView(view_, scroll, frame)) return;
    ShowFrame(dc, {0, 0}, frame);
    std::vector<int32_t> pages;
    view_.VisiblePages(scroll, &pages);
    for (const int32_t page : pages) {
        if (RECT rect; view_.PageRect(page, scroll, &rect)) reading_aids::TintPage(dc, rect);
    }
}

void SplitPane::ScrollTo(int32_t y) {
    vertical_.set(std::clamp(y, 0, view_.ScrollMax()));
}

void SplitPane::ScrollSidewaysTo(int32_t x) {
    if (horizontal_) horizontal_->set(std::clamp(x, 0, view_.ScrollXMax()));
}

bool SplitPane::IsUnderPointer() const {
    POINT pointer;
    RECT place;
    return GetCursorPos(&pointer) && GetWindowRect(Window(), &place) && PtInRect(&place, pointer);
}

bool SplitPane::OnKey(int key) {
    LayOut();
    if (const int32_t step = KeyStep(key, view_.FrameHeight())) {
        ScrollTo(StepScroll(view_, vertical_.get(), step));
    } else if (key == VK_HOME || key == VK_END) {
        ScrollTo(key == VK_HOME ? 0 : view_.ScrollMax());
    } else if (horizontal_ && (key == VK_LEFT || key == VK_RIGHT)) {
        ScrollSidewaysTo(horizontal_->get() + (key == VK_LEFT ? -kArrowStep : kArrowStep));
    } else {
        return false;
    }
    return true;
}

std::optional<LRESULT> SplitPane::OnMessage(UINT message, WPARAM wParam, LPARAM lParam) {
    const POINT point = PointOf(lParam);
    if (message == WM_LBUTTONDOWN) {
        drag_ = {point, {Wanted().scrollX, vertical_.get()}};
        SetCapture(Window());
        SetFocus(MainWindow());
    } else if (message == WM_MOUSEMOVE && drag_) {
        ScrollTo(drag_->scroll.y + drag_->start.y - point.y);
        ScrollSidewaysTo(drag_->scroll.x + drag_->start.x - point.x);
    } else if (message == WM_LBUTTONUP) {
        ReleaseCapture();
    } else if (message == WM_CAPTURECHANGED) {
        drag_.reset();
    } else if (message == WM_MOUSEWHEEL && (wParam & MK_CONTROL)) {
        return SendMessageW(MainWindow(), message, wParam, lParam);  // zooms
    } else if (message == WM_MOUSEWHEEL && (wParam & MK_SHIFT) && horizontal_) {
        ScrollSidewaysTo(horizontal_->get() + WheelStep(wParam, view_.FrameHeight()));
    } else if (message == WM_MOUSEWHEEL) {
        ScrollTo(StepScroll(view_, vertical_.get(), WheelStep(wParam, view_.FrameHeight())));
    } else {
        return std::nullopt;
    }
    return 0;
}

Divider::Divider(bool upright, std::function<void(POINT)> onDrag)
    : ChildWindow(u"RirerIredorSplitDivider"), upright_(upright), onDrag_(std::move(onDrag)) {}

void Divider::Paint(HDC dc) {
    Painter(dc, WindowDpi()).Fill(ClientRect(), BasePalette().border);
}

std::optional<LRESULT> Divider::OnMessage(UINT message, WPARAM, LPARAM lParam) {
    if (message == WM_SETCURSOR) {
        SetCursor(LoadCursorW(nullptr, upright_ ? IDC_SIZEWE : IDC_SIZENS));
        return TRUE;
    }
    if (message == WM_LBUTTONDOWN) SetCapture(Window());
    if (message == WM_LBUTTONUP) ReleaseCapture();
    if (message == WM_MOUSEMOVE && GetCapture() == Window()) {
        POINT point = PointOf(lParam);
        ClientToScreen(Window(), &point);
        ScreenToClient(MainWindow(), &point);
        onDrag_(point);
    }
    return std::nullopt;
}

}  // namespace rireriredor::split_view
