/*
 * Turns mouse, wheel and scroll bar messages of the main window into scrolling, zooming,
 * selecting, tab switching and link following. A left press in the document starts either a pan or
 * a selection, moves carry it on, and the release ends it or, if the pointer hardly moved, treats
 * it as a click. App().pointer and App().selection hold the gesture between messages. Outside a
 * gesture, the tab strip, the chrome and the feature hooks get their chance before the document
 * does, in an order that differs by message.
 */
#include "app/shell/mouse.h"

#include <cstdlib>
#include <utility>

#include "app/shell/context_menus.h"
#include "app/shell/feature_hooks.h"
#include "app/shell/layout.h"
#include "app/shell/links.h"
#include "app/shell/navigation.h"
#include "app/shell/selection.h"
#include "app/shell/state.h"
#include "app/shell/tab_strip.h"
#include "app/shell/tabs.h"
#include "app/shell/window_chrome.h"
#include "platform/ui/controls.h"

namespace rireriredor {
namespace {

constexpr int kClickTolerance = 2;
constexpr int kLineHeight = 16;  // at 96 dpi
constexpr int kLineStep = 60;

// A release up to 2 pixels from the press on both axes is still a click: pressed at 100, 102
// counts and 103 doesn't.
bool IsClick(POINT pressed, int x, int y) {
    return std::abs(x - pressed.x) <= kClickTolerance && std::abs(y - pressed.y) <= kClickTolerance;
}

void FollowLinkAt(int x, int y) {
    const LinkSpot* link = LinkAt(x, y);
    // A link with a top above zero leads to a place on its page, otherwise to the page as a whole.
    if (link) link->top > 0 ? GoToPlace(link->target, link->top) : GoToPage(link->target);
}

void InvalidateAboveDocument() {
    const RECT band{0, 0, App().window.documentArea.right + GetSystemMetrics(SM_CXVSCROLL),
                    App().window.documentArea.top};
    InvalidateRect(App().window.main, &band, FALSE);
}

void HoverTab(int32_t tab) {
    // Repaints only when the hovered tab changes, so moving about within one tab costs nothing.
    if (std::exchange(App().tabs.hovered, tab) != tab) InvalidateAboveDocument();
}

// Counts from where the drag began, not from the last move, so steps don't add up errors. Started
// at scroll 500 with the pointer at 300, a pointer at 340 gives 460: the page follows the hand.
void Pan(int x, int y) {
    const PointerState& pointer = App().pointer;
    ScrollToY(pointer.panStartScroll + pointer.panStart.y - y);
    if (App().view.ScrollXMax() > 0) ScrollToX(pointer.panStartScrollX + pointer.panStart.x - x);
}

// At the edge of the view the pages come along.
void ScrollTowards(int y) {
    const RECT& area = App().window.documentArea;
    if (y < area.top) ScrollBy(y - area.top);
    // The bottom edge lies just outside the area, hence the 1: a pointer exactly on it scrolls by
    // one pixel. The further out the pointer is, the bigger the step.
    if (y >= area.bottom) ScrollBy(y - area.bottom + 1);
}

// Returns true when the point was on a tab, and the press then goes no further. The close mark
// wins over switching to the tab.
bool ClickTabStrip(int x, int y) {
    bool onClose = false;
    const int32_t tab = TabHitTest(x, y, onClose);
    if (tab < 0) return false;
    if (onClose) {
        CloseTab(tab);
    } else {
        ActivateTab(tab);
    }
    return true;
}

// Whole pixels out of wheel movements, which may come in fractions of a notch; the rest waits for the next one.
int WheelPixels(int delta, int& remainder, int pageLength) {
    UINT lines = 3;
    SystemParametersInfoW(SPI_GETWHEELSCROLLLINES, 0, &lines, 0);
    const int notch = lines == WHEEL_PAGESCROLL ? pageLength : static_cast<int>(lines) * Scaled(kLineHeight);
    remainder += delta;
    const int pixels = static_cast<int>(int64_t{notch} * remainder / WHEEL_DELTA);
    remainder = notch > 0 ? remainder - static_cast<int>(int64_t{pixels} * WHEEL_DELTA / notch) : 0;
    return pixels;
}

}  // namespace

// A running pan or selection takes the move whole, so hover and links stay as they are during a
// drag.
void OnMouseMove(int x, int y, WPARAM keys) {
    ApplicationState& app = App();
    if (app.pointer.panning) return Pan(x, y);
    if (app.selection.selecting) {
        // Scrolling comes first, so that the selection is extended over the pages as they now
        // stand under the pointer.
        ScrollTowards(y);
        return MoveSelection(x, y);
    }
    TRACKMOUSEEVENT track;
    track.dwFlags = TME_LEAVE;
    track.hwndTrack = app.window.main;
    TrackMouseEvent(&track);
    if (features::OnMouse(WM_MOUSEMOVE, x, y, keys)) return;
    bool onClose = false;
    HoverTab(TabHitTest(x, y, onClose));
    if (chrome::OnMouseMove(x, y)) return;
    app.links.overLink = LinkTargetAt(x, y) > 0;
}

void OnLeftDown(int x, int y, WPARAM keys) {
    ApplicationState& app = App();
    SetFocus(app.window.main);
    if (ClickTabStrip(x, y) || chrome::OnLeftDown(x, y)) return;
    if (!app.hasDocument || !IsInDocumentArea(x, y) || features::OnMouse(WM_LBUTTONDOWN, x, y, keys)) return;
    // The capture keeps moves and the release coming when the pointer leaves the window, which
    // scrolling at the edge of the view relies on. OnLeftUp gives it back.
    SetCapture(app.window.main);
    if (!app.pointer.handMode) return BeginSelection(x, y);
    ClearSelection();
    app.pointer.panning = true;
    app.pointer.panStart = {x, y};
    // Both scroll positions are kept from the moment of the press, as Pan reckons from them until
    // the release.
    app.pointer.panStartScroll = app.document.scroll;
    app.pointer.panStartScrollX = app.view.ScrollX();
}

void OnLeftUp(int x, int y, WPARAM keys) {
    ApplicationState& app = App();
    // Reading and clearing the flag in one step ends the pan whatever follows. A pan that stayed
    // within the click tolerance follows the link under the pointer.
    if (std::exchange(app.pointer.panning, false)) {
        ReleaseCapture();
        if (IsClick(app.pointer.panStart, x, y)) FollowLinkAt(x, y);
    } else if (app.selection.selecting) {
        ReleaseCapture();
        app.selection.selecting = false;
        // A real drag leaves its selection standing; a mere click clears it and may follow a link.
        if (!IsClick(app.selection.pressed, x, y)) return;
        ClearSelection();
        FollowLinkAt(x, y);
    } else if (!features::OnMouse(WM_LBUTTONUP, x, y, keys)) {
        chrome::OnLeftUp(x, y);
        // Only a capture held by the main window is released, so one taken by another window
        // stays.
        if (GetCapture() == app.window.main) ReleaseCapture();
    }
}

// Selected text in the document comes before the feature hooks, and the view menu comes last.
// Returns whether the click was used.
bool OnRightUp(int x, int y, WPARAM keys) {
    const bool inDocument = IsInDocumentArea(x, y);
    if (inDocument && !App().selection.lines.empty()) {
        ShowTextMenu(x, y);
        return true;
    }
    if (features::OnMouse(WM_RBUTTONUP, x, y, keys)) return true;
    if (inDocument) ShowViewMenu(x, y);
    return inDocument;
}

void OnMouseLeave() {
    HoverTab(-1);
    chrome::OnMouseLeave();
}

void OnWheel(int x, int y, int delta, WPARAM keys) {
    ApplicationState& app = App();
    if (chrome::OnWheel(x, y, delta) || !app.hasDocument) return;
    if (keys & MK_CONTROL) {
        // Touchpads send a notch in many parts.
        const int turned = app.pointer.wheelRemainder + delta;
        // The remainder keeps its sign, so turning back cancels parts of a notch. With 90 waiting,
        // 40 more makes 130: one zoom step, and 10 wait. A movement of several notches at once is
        // still a single step.
        app.pointer.wheelRemainder = turned % WHEEL_DELTA;
        if (std::abs(turned) < WHEEL_DELTA) return;
        // The point is made relative to the document area, so the zoom is anchored under the
        // pointer.
        StepZoom(turned > 0 ? 1 : -1, {x - app.window.documentArea.left, y - app.window.documentArea.top});
    } else if ((keys & MK_SHIFT) && app.view.ScrollXMax() > 0) {
        // The sign is turned because a positive horizontal movement goes right, while rolling the
        // wheel up with Shift is to go left.
        OnHorizontalWheel(-delta);
    } else if (const int pixels = WheelPixels(delta, app.pointer.wheelRemainder, app.ViewHeight())) {
        ScrollBy(-pixels);
    }
}

void OnHorizontalWheel(int delta) {
    ApplicationState& app = App();
    if (!app.hasDocument || app.view.ScrollXMax() <= 0) return;
    const int pixels = WheelPixels(delta, app.pointer.horizontalWheelRemainder, app.ViewWidth());
    if (pixels) ScrollToX(app.view.ScrollX() + pixels);
}

// Arrows move by kLineStep, the page parts by one view length. Targets are passed on unclamped,
// even INT32_MAX for the bottom, so ScrollToY and ScrollToX have to keep them in range. Other
// codes, such as the end of scrolling, change nothing.
void OnScrollBar(UINT message, int code, HWND bar) {
    ApplicationState& app = App();
    const bool vertical = bar == app.window.verticalBar;
    if (!app.hasDocument || (!vertical && bar != app.window.horizontalBar)) return;
    SetFocus(app.window.main);
    SCROLLINFO info;
    info.fMask = SIF_POS | SIF_TRACKPOS;
    GetScrollInfo(bar, SB_CTL, &info);
    const int page = vertical ? app.ViewHeight() : app.ViewWidth();
    int target = info.nPos;
    switch (code) {
        case SB_LINEUP:
        case SB_LINEDOWN:
            target += code == SB_LINEDOWN ? kLineStep : -kLineStep;
            break;
        case SB_PAGEUP:
        case SB_PAGEDOWN:
            target += code == SB_PAGEDOWN ? page : -page;
            break;
        case SB_TOP:
            target = 0;
            break;
        case SB_BOTTOM:
            target = INT32_MAX;
            break;
        case SB_THUMBPOSITION:
        case SB_THUMBTRACK:
            target = info.nTrackPos;
            break;
        default:
            return;
    }
    if (message == WM_VSCROLL) {
        ScrollToY(target);
    } else {
        ScrollToX(target);
    }
}

// The chrome chooses first, then the feature hooks, then the document. False means that no cursor
// was set here and the caller has to deal with it.
bool OnSetCursor() {
    const ApplicationState& app = App();
    POINT at;
    GetCursorPos(&at);
    ScreenToClient(app.window.main, &at);
    HCURSOR cursor = chrome::CursorAt(at.x, at.y);
    if (!cursor) {
        if (!app.hasDocument || !IsInDocumentArea(at.x, at.y)) return false;
        if (features::OnSetCursor(at.x, at.y)) return true;
        // The order matters: a link shows its own cursor even with the hand tool, and a running
        // pan shows the closed hand before the open one.
        cursor = chrome::DocumentCursor(app.links.overLink     ? chrome::Pointer::Link
                                        : app.pointer.panning  ? chrome::Pointer::Grabbing
                                        : app.pointer.handMode ? chrome::Pointer::Hand
                                                               : chrome::Pointer::Text);
    }
    SetCursor(cursor);
    return true;
}

}  // namespace rireriredor
