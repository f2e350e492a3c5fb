#include "app/tools/format/panel/format_panel.h"

#include <algorithm>
#include <utility>

#include "app/tools/format/panel/panel_choices.h"
#include "platform/ui/controls.h"

namespace rireriredor::tools {

FormatPanel::FormatPanel()
    : ChildWindow(u"RirerIredorFormatPanel", {.scrollBar = true, .doubleClicks = true, .palette = true}) {
    SetWindowTextW(Window(), state_.title.c_str());
    tip_.Create(Window());
    UpdateScrollBar();
}

void FormatPanel::SetDpi(int dpi) {
    if (std::exchange(view_.dpi, dpi) != dpi) Repaint();
}

void FormatPanel::SetState(const FormatPanelState& state) {
    if (std::exchange(state_, state) != state_) Repaint();
}

void FormatPanel::Paint(const Painter& painter) {
    PaintPropertiesPanel(painter, ClientRect(), state_, HoveredItem(), view_);
}

int FormatPanel::ItemAt(POINT point) const {
    const auto hit =
        std::ranges::find_if(view_.hits, [&](const PanelHit& each) { return PtInRect(&each.rect, point); });
    return hit == view_.hits.end() ? -1 : static_cast<int>(hit - view_.hits.begin());
}

std::optional<LRESULT> FormatPanel::OnMessage(UINT message, WPARAM wParam, LPARAM lParam) {
    constexpr int kWheelStep = 40;
    switch (message) {
        case WM_VSCROLL:
            OnScrollBar(LOWORD(wParam));
            return 0;
        case WM_MOUSEWHEEL:
            ScrollTo(view_.scrollY - GET_WHEEL_DELTA_WPARAM(wParam) * ScaleToDpi(kWheelStep, view_.dpi) / WHEEL_DELTA);
            return 0;
        case WM_MOUSEMOVE:
            if (draggingOpacity_) {
                MoveSlider(PointOf(lParam).x);
                return 0;
            }
            ShowTipAt(PointOf(lParam));
            return std::nullopt;
        case WM_SHOWWINDOW:
            pressedSinceShown_ = false;
            return 0;
        case WM_LBUTTONDBLCLK:
            if (!pressedSinceShown_) {  // the first click was on a shape, and brought the panel under the pointer
                POINT point = PointOf(lParam);
                MapWindowPoints(Window(), GetParent(Window()), &point, 1);
                return SendMessageW(GetParent(Window()), message, wParam, MAKELPARAM(point.x, point.y));
            }
            [[fallthrough]];
        case WM_LBUTTONDOWN:
            pressedSinceShown_ = true;
            Press(PointOf(lParam));
            return 0;
        case WM_LBUTTONUP:
        case WM_CAPTURECHANGED:
            ReleaseSlider();
            return 0;
        default:
            return std::nullopt;
    }
}

void FormatPanel::Press(POINT point) {
    UpdateWindow(Window());
    const int index = ItemAt(point);
    if (index < 0) return;
    const PanelHit hit = view_.hits[static_cast<size_t>(index)];
    if (hit.control == PanelControl::SectionHeader) {
        view_.sectionClosed[static_cast<size_t>(hit.value)] ^= true;
        return Repaint();
    }
    if (onPress) onPress();
    if (hit.control == PanelControl::OpacitySlider) {
        SetCapture(Window());
        draggingOpacity_ = true;
        return MoveSlider(point.x);
    }
    FormatPanelState changed = state_;
    if (const std::optional<FormatChange> change = UseControl(Window(), hit, changed))
        Report(*change, hit.value, std::move(changed));
}

void FormatPanel::Report(FormatChange change, int32_t value, FormatPanelState state) {
    SetState(state);
    if (onChange) onChange(change, value, state);
}

void FormatPanel::MoveSlider(int x) {
    const RECT& track = view_.opacityTrack;
    if (track.right <= track.left) return;
    FormatPanelState changed = state_;
    changed.opacity = std::clamp(MulDiv(x - track.left, 100, track.right - track.left), 0, 100);
    if (changed.opacity != state_.opacity) Report(FormatChange::OpacityPreview, changed.opacity, changed);
}

void FormatPanel::ReleaseSlider() {
    if (!std::exchange(draggingOpacity_, false)) return;
    if (GetCapture() == Window()) ReleaseCapture();
    Report(FormatChange::Opacity, state_.opacity, state_);
}

void FormatPanel::ShowTipAt(POINT point) const {
    const int index = ItemAt(point);
    if (index == HoveredItem()) return;
    if (index < 0) return tip_.Clear();
    const PanelHit& hit = view_.hits[static_cast<size_t>(index)];
    tip_.Set(hit.rect, TooltipOf(hit));
}

void FormatPanel::OnScrollBar(int request) {
    const int line = ScaleToDpi(20, view_.dpi), page = ClientRect().bottom;
    SCROLLINFO bar;
    bar.fMask = SIF_TRACKPOS;
    GetScrollInfo(Window(), SB_VERT, &bar);
    if (request == SB_LINEUP || request == SB_LINEDOWN) ScrollTo(view_.scrollY + (request == SB_LINEUP ? -line : line));
    if (request == SB_PAGEUP || request == SB_PAGEDOWN) ScrollTo(view_.scrollY + (request == SB_PAGEUP ? -page : page));
    if (request == SB_THUMBTRACK || request == SB_THUMBPOSITION) ScrollTo(bar.nTrackPos);
}

void FormatPanel::ScrollTo(int y) {
    y = std::clamp(y, 0, std::max(view_.contentHeight - ClientRect().bottom, 0));
    if (std::exchange(view_.scrollY, y) == y) return;
    tip_.Clear();
    Repaint();
}

void FormatPanel::UpdateScrollBar() {
    ScrollTo(view_.scrollY);  // the content may have become shorter
    SCROLLINFO bar;
    bar.fMask = SIF_RANGE | SIF_PAGE | SIF_POS;
    bar.nMax = std::max(view_.contentHeight - 1, 0);
    bar.nPage = static_cast<UINT>(std::max(ClientRect().bottom, 1));
    bar.nPos = view_.scrollY;
    const int width = ClientRect().right;
    SetScrollInfo(Window(), SB_VERT, &bar, TRUE);
    if (ClientRect().right != width) Repaint();  // the bar has come or gone
}

}  // namespace rireriredor::tools
