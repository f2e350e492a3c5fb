/*
 * Scrolls a dialog by moving its child windows. Fit takes over the measures of a layout, shows a
 * scroll bar and a cover behind the footer's buttons, and lists the windows to move in body_. The
 * dialog's scroll messages come through OnMessage, and the subclassed controls add the wheel and
 * the focus; all of these lead to ScrollTo, which moves body_. position_ runs from 0 to hidden_
 * and says how far body_ is shifted up.
 */
#include "app/shell/dialogs/dialog_scroller.h"

#include <algorithm>
#include <utility>

#include "app/chrome/painter.h"
#include "app/chrome/theme.h"
#include "platform/ui/controls.h"

namespace rireriredor {
namespace {

constexpr char16_t kCoverClass[] = u"RirerIredorDialogFooter";
constexpr int kStep = 32, kWheelSteps = 2;

LRESULT CoverProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message != WM_ERASEBKGND) return DefWindowProcW(window, message, wParam, lParam);
    RECT client;
    GetClientRect(window, &client);
    PaintDialogFooter(reinterpret_cast<HDC>(wParam), window, client);
    return TRUE;
}

HWND CreateCover(HWND dialog) {
    WNDCLASSEXW type;
    type.style = CS_HREDRAW | CS_VREDRAW;
    type.lpfnWndProc = CoverProcedure;
    type.lpszClassName = kCoverClass;
    RegisterClassExW(&type);
    return CreateWindowExW(0, kCoverClass, u"", WS_CHILD, 0, 0, 0, 0, dialog, nullptr, nullptr, nullptr);
}

}  // namespace

void DialogScroller::Fit(HWND dialog, const std::deque<DialogItem>& items, const std::vector<DialogGroup>& groups,
                         const DialogMeasures& measures) {
    dialog_ = dialog;
    visible_ = measures.footerTop;
    hidden_ = measures.hidden;
    // The layout has put the controls back to position 0, so position_ has to follow before
    // ScrollTo moves them to the old place, or to the new hidden_ if that is less.
    const int before = std::exchange(position_, 0);
    if (!hidden_) {
        for (HWND window : {bar_, cover_}) ShowWindow(window, SW_HIDE);
        return;
    }
    // The bar is destroyed along with its dialog, so the handle may be left from an earlier one.
    if (!IsWindow(bar_)) {
        bar_ =
            CreateWindowExW(0, u"SCROLLBAR", u"", WS_CHILD | SBS_VERT, 0, 0, 0, 0, dialog, nullptr, nullptr, nullptr);
        cover_ = CreateCover(dialog);
    }
    const auto [width, height] = measures.client;
    const int barWidth = GetSystemMetrics(SM_CXVSCROLL);
    SetWindowPos(bar_, HWND_TOP, width - barWidth, 0, barWidth, visible_, SWP_SHOWWINDOW | SWP_NOACTIVATE);
    // The cover goes over the body, and the footer's controls are raised after it in the loop
    // below, or it would hide them.
    SetWindowPos(cover_, HWND_TOP, 0, visible_, width, height - visible_, SWP_SHOWWINDOW | SWP_NOACTIVATE);
    body_.clear();
    for (const DialogGroup& group : groups) body_.push_back(group.window);
    for (const DialogItem& item : items) {
        if (item.inFooter) {
            SetWindowPos(item.window, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
            continue;
        }
        body_.push_back(item.window);
        if (item.labelWindow) body_.push_back(item.labelWindow);
        // Setting the same subclass again after a later layout only renews its data. The controls
        // hold a bare pointer, so the scroller has to outlive them.
        SetWindowSubclass(item.window, ControlProcedure, 0, reinterpret_cast<DWORD_PTR>(this));
    }
    ScrollTo(before);
}

bool DialogScroller::OnMessage(UINT message, WPARAM wParam) {
    if (!hidden_) return false;
    if (message == WM_MOUSEWHEEL) {
        // A full notch is two steps, 64 before scaling; MulDiv also serves the parts of a notch
        // that fine wheels send.
        ScrollTo(position_ - MulDiv(GET_WHEEL_DELTA_WPARAM(wParam), kWheelSteps * Step(), WHEEL_DELTA));
    } else if (message == WM_VSCROLL && LOWORD(wParam) == SB_THUMBTRACK) {
        ScrollTo(HIWORD(wParam));
    } else if (message == WM_VSCROLL && (LOWORD(wParam) == SB_PAGEUP || LOWORD(wParam) == SB_PAGEDOWN)) {
        // A page is a step short of the view, so that a strip of the old view stays in sight.
        ScrollTo(position_ + (LOWORD(wParam) == SB_PAGEUP ? -1 : 1) * (visible_ - Step()));
    } else if (message == WM_VSCROLL && (LOWORD(wParam) == SB_LINEUP || LOWORD(wParam) == SB_LINEDOWN)) {
        ScrollTo(position_ + (LOWORD(wParam) == SB_LINEUP ? -Step() : Step()));
    } else {
        return false;
    }
    return true;
}

LRESULT DialogScroller::ControlProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam, UINT_PTR,
                                         DWORD_PTR data) {
    auto& scroller = *reinterpret_cast<DialogScroller*>(data);
    // A control must not move away under the click that gives it the focus.
    if (message == WM_SETFOCUS && GetKeyState(VK_LBUTTON) >= 0) scroller.Reveal(window);
    // The wheel would change the value of every combo box that it scrolls under the pointer.
    if (message == WM_MOUSEWHEEL && !(GetWindowLongPtrW(window, GWL_STYLE) & WS_VSCROLL) && GetFocus() != window &&
        scroller.OnMessage(message, wParam)) {
        return 0;
    }
    return DefSubclassProc(window, message, wParam, lParam);
}

void DialogScroller::ScrollTo(int position) {
    position = std::clamp(position, 0, hidden_);
    // From 0 to 50 this is -50: the controls go up as the position grows.
    const int way = std::exchange(position_, position) - position;
    for (HWND window : body_) {
        const RECT place = PlaceOf(window);
        SetWindowPos(window, nullptr, place.left, place.top + way, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
    }
    SCROLLINFO info;
    info.fMask = SIF_RANGE | SIF_PAGE | SIF_POS;
    // A bar stops at nMax - nPage + 1. With 744 visible and 156 hidden that is 899 - 744 + 1 =
    // 156, just hidden_.
    info.nMax = visible_ + hidden_ - 1;
    info.nPage = static_cast<UINT>(visible_);
    info.nPos = position_;
    SetScrollInfo(bar_, SB_CTL, &info, TRUE);
}

// Scrolls until a control is seen, with room for a label above it.
void DialogScroller::Reveal(HWND control) {
    const RECT place = PlaceOf(control);
    // With 400 visible and a step of 32, a control from 420 to 446 scrolls by 78, and one that
    // starts at -50 by -82. For a control higher than the view the top wins.
    ScrollTo(position_ + std::min(std::max(0, place.bottom + Step() - visible_), place.top - Step()));
}

RECT DialogScroller::PlaceOf(HWND control) const {
    RECT place;
    GetWindowRect(control, &place);
    MapWindowPoints(nullptr, dialog_, &place);
    return place;
}

int DialogScroller::Step() const {
    return ScaleToDpi(kStep, static_cast<int>(GetDpiForWindow(dialog_)));
}

void PaintDialogFooter(HDC dc, HWND window, const RECT& footer) {
    const Painter painter(dc, static_cast<int>(GetDpiForWindow(window)));
    painter.Fill(footer, CurrentChromeColours().band);
    painter.Fill({footer.left, footer.top, footer.right, footer.top + 1}, CurrentChromeColours().border);
}

}  // namespace rireriredor
