// Showing and placing windows, and the frame that the desktop gives them.

#include <QApplication>
#include <QDeadlineTimer>
#include <QScreen>
#include <QThread>
#include <QTimer>
#include <QWindow>
#include <algorithm>

#include "platform/ui/desktop/window_manager.h"
#include "platform/ui/windows/held_input.h"
#include "platform/ui/windows/window_object.h"

namespace desktop {

namespace {
// Whether the desktop gives the window a frame and a title.
bool IsFramed(const Window& window) {
    if (window.frameless) return false;
    // WS_CAPTION is made of two bits, so it is compared with the whole mask: a popup that has just
    // WS_BORDER does not count as captioned. A window that is not a popup is framed whatever else
    // its style says.
    return (window.style & WS_CAPTION) == WS_CAPTION || !(window.style & WS_POPUP) ||
           (window.exStyle & WS_EX_DLGMODALFRAME);
}
}  // namespace

// The flags follow from the style, the owner and the frameless answer that UpdateFrame stores, so
// a change to one of these needs UpdateFrame before it shows on the desktop. A framed window with
// an owner becomes a dialog and gets no minimise or maximise button, even if its style has the
// boxes.
Qt::WindowFlags FrameFlags(const Window& window) {
    const DWORD style = window.style;
    Qt::WindowFlags flags;
    if (window.frameless) {
        flags = (window.parent ? Qt::Dialog : Qt::Window) | Qt::FramelessWindowHint;
    } else if (IsFramed(window)) {
        // CustomizeWindowHint switches off Qt's default title bar buttons, so that just the ones
        // added below appear.
        flags = (window.parent ? Qt::Dialog : Qt::Window) | Qt::CustomizeWindowHint | Qt::WindowTitleHint;
        if (style & WS_SYSMENU) flags |= Qt::WindowSystemMenuHint | Qt::WindowCloseButtonHint;
        if (!window.parent && (style & WS_MINIMIZEBOX)) flags |= Qt::WindowMinimizeButtonHint;
        if (!window.parent && (style & WS_MAXIMIZEBOX)) flags |= Qt::WindowMaximizeButtonHint;
    } else {
        flags = Qt::Tool | Qt::FramelessWindowHint;
    }
    if (window.exStyle & WS_EX_TOPMOST) flags |= Qt::WindowStaysOnTopHint;
    if (window.exStyle & WS_EX_NOACTIVATE) flags |= Qt::WindowDoesNotAcceptFocus;
    return flags;
}

namespace {

// Asks the window procedure, through WM_NCCALCSIZE, whether it claims the frame's room for its
// client area. A rectangle of 0, 0, 100, 80 that comes back as 1, 1, 99, 79 is the default answer
// and keeps the desktop's frame. If it comes back unchanged with the answer 0, the window becomes
// frameless.
void UpdateFrame(Window* window) {
    if (!window->IsTopLevel() || window->widget->windowState() & Qt::WindowFullScreen) return;
    NCCALCSIZE_PARAMS sizes = {};
    sizes.rgrc[0] = ToRect(window->widget->geometry());
    RECT framed = sizes.rgrc[0];  // as the default procedure leaves it
    InflateRect(&framed, -1, -1);
    const LRESULT answer = Send(window, WM_NCCALCSIZE, TRUE, reinterpret_cast<LPARAM>(&sizes));
    window->frameless = answer == 0 && !EqualRect(&sizes.rgrc[0], &framed);
    const Qt::WindowFlags flags = FrameFlags(*window);
    // Setting the flags hides a widget in Qt, so equal flags must not be set again.
    if (flags == window->widget->windowFlags()) return;
    window->widget->setWindowFlags(flags);
    // The widget is hidden by now, so the window's own record has to tell whether to show it
    // again.
    if (window->visible) window->widget->show();
}

// The user cannot make a window smaller than its WM_GETMINMAXINFO says, nor size one without a sizing frame at all.
void UpdateSizeLimits(Window* window) {
    if (!window->IsTopLevel() || window->destroying) return;
    if (!(window->style & WS_THICKFRAME)) return;
    MINMAXINFO limits = {};
    // The procedure finds generous maximums filled in. Just the minimum is read back afterwards.
    limits.ptMaxTrackSize = {QWIDGETSIZE_MAX, QWIDGETSIZE_MAX};
    Send(window, WM_GETMINMAXINFO, 0, reinterpret_cast<LPARAM>(&limits));
    const QSize room = window->widget->screen()->availableSize();
    // A minimum larger than the screen's free room could never be fitted: 1200 by 900 on a screen
    // with 1024 by 740 free becomes 1024 by 740.
    const QSize least = QSize(limits.ptMinTrackSize.x, limits.ptMinTrackSize.y).boundedTo(room);
    QWidget* widget = window->widget;
    // This also ends the recursion: BringIntoWorkArea can lead through SetWindowPos and
    // SizeChanged back to here, and by then the minimum is already set.
    if (least == widget->minimumSize()) return;
    // Setting a minimum enlarges a smaller widget at once, so the size must be taken before it.
    const QSize before = widget->size();
    widget->setMinimumSize(least);
    const bool isPlaced = !(widget->windowState() & (Qt::WindowMaximized | Qt::WindowFullScreen));
    // It grows to the right and down, where its close button may be out of reach.
    if (widget->size() != before && isPlaced) BringIntoWorkArea(window);
}

// Qt's states can be combined. A maximised window that is then minimised has both bits, so
// minimised is tested first. Full screen alone counts as restored.
WPARAM SizeState(const Window& window) {
    const Qt::WindowStates state = window.widget->windowState();
    if (state & Qt::WindowMinimized) return SIZE_MINIMIZED;
    return state & Qt::WindowMaximized ? SIZE_MAXIMIZED : SIZE_RESTORED;
}

// The window manager sets the size in its own time, but the caller goes on to fit its first document to that size.
void OpenMaximised(QWidget* frame) {
    constexpr int kLongestWait = 250;  // milliseconds; there may be no window manager
    const QSize normal = frame->size();
    frame->showMaximized();
    const QDeadlineTimer deadline(kLongestWait);
    // Any change of size ends the wait. If the maximised size equals the normal one, the loop runs
    // until the deadline.
    while (frame->size() == normal && !deadline.hasExpired()) {
        QThread::msleep(1);
        // Events must be handled here or the new size would not arrive. User input is held back,
        // so that no click or key is acted on in the middle of ShowWindow.
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
    }
}

}  // namespace

void BringToFront(QWidget* frame, bool activate) {
    // The platform's name is read at the first call and kept, so that call must come after the
    // application object exists.
    static const bool stacked = QGuiApplication::platformName() != "offscreen";
    if (stacked) frame->raise();
    if (activate) frame->activateWindow();
}

// GetWindowRect and SetWindowPos both speak of the outer rectangle, so the frame is counted in and
// Place takes it off again.
void BringIntoWorkArea(Window* window) {
    RECT place;
    GetWindowRect(window->handle, &place);
    FitIntoWorkArea(&place);
    SetWindowPos(window->handle, nullptr, place.left, place.top, place.right - place.left, place.bottom - place.top,
                 SWP_NOZORDER | SWP_NOACTIVATE);
}

// Sends WM_SIZE when the client size or the state differs from what was last sent, so callers may
// call it freely after anything that might resize. As long as sentSize has its initial negative
// width, nothing is sent.
void Window::SizeChanged() {
    if (destroying || !handle || sentSize.width() < 0) return;
    const QSize size = Client().size();
    const WPARAM state = IsTopLevel() ? SizeState(*this) : SIZE_RESTORED;
    if (size == sentSize && state == sentState) return;
    // Recorded before anything is sent: a handler that resizes the window comes back here and must
    // be compared with the new values.
    sentSize = size;
    sentState = state;
    UpdateSizeLimits(this);
    // Width is in the low word and height in the high one: 800 by 600 gives 0x02580320.
    Send(this, WM_SIZE, state, MAKELPARAM(size.width(), size.height()));
}

}  // namespace desktop

using namespace desktop;

// Returns whether the window was visible before, not whether the call worked. A child whose
// visibility stays the same is left alone, but a top level window goes through the whole path
// again, since the command may also restore, maximise or activate it.
BOOL ShowWindow(HWND handle, int command) {
    Window* window = Find(handle);
    if (!window || window->destroying) return FALSE;
    const bool before = window->visible;
    const bool show = command != SW_HIDE;
    QWidget* widget = window->widget;
    if (!window->IsTopLevel()) {
        if (show == before) return before;
        // The keyboard goes to the parent while the child is still shown. The change of focus may
        // end the window, which is why the handle is looked up again below.
        if (!show && HasKeyboard(widget)) SetFocus(window->parent->handle);
        if (!Find(handle)) return before;
        window->visible = show;
        widget->setVisible(show);
        Send(window, WM_SHOWWINDOW, show);
        return before;
    }
    if (!show) {
        window->visible = false;
        // Must be read before hiding, which takes the activation away. The owner is then activated
        // in its place.
        const bool wasActive = widget->isActiveWindow();
        widget->hide();
        if (before) Send(window, WM_SHOWWINDOW, FALSE);
        if (wasActive && window->parent) window->parent->widget->activateWindow();
        return before;
    }
    const bool quiet = command == SW_SHOWNOACTIVATE || command == SW_SHOWNA || (window->exStyle & WS_EX_NOACTIVATE);
    // Set on each showing, also to false, or an earlier quiet showing would keep a later one from
    // activating.
    widget->setAttribute(Qt::WA_ShowWithoutActivating, quiet);
    // The limits come before the widget is shown, so that it does not appear too small and then
    // grow.
    UpdateSizeLimits(window);
    window->visible = true;
    if (!before) Send(window, WM_SHOWWINDOW, TRUE);
    switch (command) {
        case SW_SHOWMAXIMIZED:
            // A window that was hidden waits for its maximised size, so that SizeChanged below can
            // report it. One already visible does not wait.
            before ? widget->showMaximized() : OpenMaximised(widget);
            break;
        case SW_SHOWMINIMIZED:
        case SW_MINIMIZE:
            widget->showMinimized();
            break;
        case SW_SHOWNORMAL:
        case SW_RESTORE:
            widget->showNormal();
            break;
        default:
            widget->show();
    }
    if (!quiet && command != SW_MINIMIZE && command != SW_SHOWMINIMIZED) {
        BringToFront(widget);
    }
    // Messages and the events handled in OpenMaximised may have destroyed the window.
    if (Find(handle)) window->SizeChanged();
    return before;
}

BOOL IsWindowVisible(HWND handle) {
    // Climbs through the parents as far as the first top level window: one hidden link makes the
    // child invisible. The owner of a top level window is not asked. Since the flag is used and
    // not the widget, a minimised window still counts as visible.
    for (Window* window = Find(handle); window; window = window->parent) {
        if (!window->visible) return FALSE;
        if (window->IsTopLevel()) return TRUE;
    }
    return FALSE;
}

BOOL IsZoomed(HWND handle) {
    Window* window = Find(handle);
    return window && window->widget->windowState() & Qt::WindowMaximized;
}

BOOL IsIconic(HWND handle) {
    Window* window = Find(handle);
    return window && window->widget->windowState() & Qt::WindowMinimized;
}

// Returns whether the window was disabled before. WM_ENABLE is sent just on a real change.
BOOL EnableWindow(HWND handle, BOOL enable) {
    Window* window = Find(handle);
    if (!window) return FALSE;
    const bool before = window->enabled;
    // A BOOL may be any nonzero number, so it is reduced to true or false before comparing.
    if (before != (enable != FALSE)) {
        window->enabled = enable;
        window->SetEnabled(enable);
        Send(window, WM_ENABLE, static_cast<WPARAM>(enable));
        if (enable) Input().GoOn();
    }
    return !before;
}

BOOL IsWindowEnabled(HWND handle) {
    Window* window = Find(handle);
    return window && window->enabled;
}

namespace {

// A window without a frame of the desktop's has none, even where the desktop reserves room for it.
QRect OuterRect(const Window& window) {
    return IsFramed(window) ? window.widget->frameGeometry() : window.widget->geometry();
}

// A window manager gives a window the size of its new state in its own time, and keeps the one before it. A size that
// is set meanwhile would be taken for what the user wants. Where there is no window manager, nothing comes; nor does it
// where both states have one size.
void SizeWithoutManager(QWidget* widget, const QRect& place) {
    constexpr int kPatience = 500;  // milliseconds
    const QRect before = widget->geometry();
    const Qt::WindowStates state = widget->windowState();
    if (before == place) return;
    // The widget is the timer's context, so the call is dropped if the widget is destroyed first.
    // Callers ask for the new state before calling, so an unchanged geometry and state after the
    // delay mean that nobody has answered or moved the window since.
    QTimer::singleShot(kPatience, widget, [=] {
        const bool isWaiting = widget->geometry() == before && widget->windowState() == state;
        if (isWaiting && !HasWindowManager() && widget->windowHandle()) widget->windowHandle()->setGeometry(place);
    });
}

// Full screen is asked for by taking the caption away and covering the whole monitor.
bool WantsFullScreen(const Window& window, const QRect& place) {
    // Here either bit of WS_CAPTION rules full screen out. The place must equal the whole monitor:
    // on one of 1920 by 1080, a popup of 1920 by 1040 stays an ordinary window.
    return (window.style & WS_POPUP) && !(window.style & WS_CAPTION) && !window.parent &&
           place == window.widget->screen()->geometry();
}

// For a child, the place is in the parent's client coordinates. For a top level window, it is the
// outer rectangle on the screen.
void Place(Window* window, const QRect& place, UINT flags) {
    QWidget* widget = window->widget;
    if (!window->IsTopLevel()) {
        // The parent's client area may begin inside its widget. With its corner at 2, 2, a child
        // placed at 10, 5 goes to 12, 7 in the widget.
        const QPoint origin = window->parent->Client().topLeft();
        QRect now = widget->geometry();
        if (!(flags & SWP_NOMOVE)) now.moveTopLeft(place.topLeft() + origin);
        if (!(flags & SWP_NOSIZE)) now.setSize(place.size().expandedTo({0, 0}));
        widget->setGeometry(now);
        return;
    }
    if (WantsFullScreen(*window, place)) {
        widget->setWindowState(widget->windowState() | Qt::WindowFullScreen);
        SizeWithoutManager(widget, place);
        return;
    }
    if (!(flags & SWP_NOMOVE)) widget->move(place.topLeft());
    if (flags & SWP_NOSIZE) return;
    // Qt moves a top level widget by its frame but sizes it without. If the outer size is 816 by
    // 639 and the widget 800 by 600, the frame takes 16 by 39, and a wanted 640 by 480 becomes 624
    // by 441.
    const QSize frame = OuterRect(*window).size() - widget->size();
    const QSize size = (place.size() - frame).expandedTo({1, 1});
    const bool sizable = (window->style & WS_THICKFRAME) || !IsFramed(*window);
    // A fixed size keeps the user from dragging the edges. UpdateSizeLimits passes over windows
    // without WS_THICKFRAME and so does not undo it.
    sizable ? widget->resize(size) : widget->setFixedSize(size);
}

}  // namespace

// The order is place, stacking, frame, visibility, and last WM_SIZE through SizeChanged, which
// then reports the outcome of all of them.
BOOL SetWindowPos(HWND handle, HWND after, int x, int y, int width, int height, UINT flags) {
    Window* window = Find(handle);
    if (!window || window->destroying) return FALSE;
    if ((flags & (SWP_NOMOVE | SWP_NOSIZE)) != (SWP_NOMOVE | SWP_NOSIZE)) Place(window, {x, y, width, height}, flags);
    if (!(flags & SWP_NOZORDER)) {
        Window* above = after == HWND_TOP ? nullptr : Find(after);
        // Qt can stack a widget only under a sibling, so a window with another parent is not
        // followed.
        if (above && above->parent == window->parent) {
            window->widget->stackUnder(above->widget);
        } else if (after == HWND_BOTTOM) {
            window->widget->lower();
        } else if (!window->IsTopLevel() || !(flags & SWP_NOACTIVATE)) {
            // A top level window that comes with SWP_NOACTIVATE does not get here and keeps its
            // place in the stack.
            window->IsTopLevel() ? BringToFront(window->widget, false) : window->widget->raise();
        }
    }
    if (flags & SWP_FRAMECHANGED) UpdateFrame(window);
    if (flags & SWP_HIDEWINDOW) ShowWindow(handle, SW_HIDE);
    if (flags & SWP_SHOWWINDOW) ShowWindow(handle, flags & SWP_NOACTIVATE ? SW_SHOWNA : SW_SHOW);
    // ShowWindow may have reported the size already; SizeChanged does not repeat it. The handle is
    // looked up again because handlers have run.
    if (Find(handle)) window->SizeChanged();
    return TRUE;
}

BOOL MoveWindow(HWND window, int x, int y, int width, int height, BOOL) {
    return SetWindowPos(window, nullptr, x, y, width, height, SWP_NOZORDER | SWP_NOACTIVATE);
}

BOOL GetClientRect(HWND handle, RECT* rect) {
    Window* window = Find(handle);
    *rect = {};
    if (!window) return FALSE;
    const QSize size = window->Client().size();
    *rect = {0, 0, std::max(size.width(), 0), std::max(size.height(), 0)};
    return TRUE;
}

BOOL GetWindowRect(HWND handle, RECT* rect) {
    Window* window = Find(handle);
    *rect = {};
    if (!window) return FALSE;
    QWidget* widget = window->widget;
    *rect =
        ToRect(window->IsTopLevel() ? OuterRect(*window) : QRect(widget->mapToGlobal(QPoint(0, 0)), widget->size()));
    return TRUE;
}

// The points go through screen coordinates. A handle that is null or not found stands for the
// screen, so its step is left out. From a client corner at 100, 50 to one at 300, 200, the point
// 10, 10 becomes 110, 60 and then -190, -140.
int MapWindowPoints(HWND from, HWND to, POINT* points, UINT count) {
    Window* source = Find(from);
    Window* target = Find(to);
    for (UINT i = 0; i < count; ++i) {
        QPoint point(points[i].x, points[i].y);
        if (source) point = source->ToScreen(point);
        if (target) point = target->FromScreen(point);
        points[i] = {point.x(), point.y()};
    }
    return 1;
}

int MapWindowPoints(HWND from, HWND to, RECT* rect) {
    POINT corners[2] = {{rect->left, rect->top}, {rect->right, rect->bottom}};
    MapWindowPoints(from, to, corners, 2);
    *rect = {corners[0].x, corners[0].y, corners[1].x, corners[1].y};
    return 1;
}

BOOL ClientToScreen(HWND window, POINT* point) {
    // The check is needed because MapWindowPoints takes an unknown handle for the screen and still
    // returns 1.
    return IsWindow(window) && MapWindowPoints(window, nullptr, point, 1);
}
BOOL ScreenToClient(HWND window, POINT* point) {
    return IsWindow(window) && MapWindowPoints(nullptr, window, point, 1);
}

BOOL AdjustWindowRectEx(RECT* rect, DWORD style, BOOL, DWORD) {
    // The desktop decides about its frames; those of our shown windows tell.
    if ((style & WS_CAPTION) != WS_CAPTION) return TRUE;
    // The first window with a visible frame serves as the measure. If its frame begins at 100, 50
    // and its client area at 108, 81, the rectangle grows by 8 to the left and 31 at the top.
    // Without such a window it stays as it is, and the answer is still TRUE.
    for (Window* window : TopLevelWindows()) {
        const QRect frame = window->widget->frameGeometry(), client = window->widget->geometry();
        if (frame == client) continue;
        rect->left -= client.left() - frame.left();
        rect->top -= client.top() - frame.top();
        rect->right += frame.right() - client.right();
        rect->bottom += frame.bottom() - client.bottom();
        break;
    }
    return TRUE;
}

// The client area's place, so that a window that is saved and restored does not wander or grow by its frame.
BOOL GetWindowPlacement(HWND handle, WINDOWPLACEMENT* placement) {
    Window* window = Find(handle);
    if (!window) return FALSE;
    QWidget* widget = window->widget;
    const bool special = widget->windowState() & (Qt::WindowMaximized | Qt::WindowFullScreen | Qt::WindowMinimized);
    QRect normal = widget->geometry();
    // Qt may have no normal geometry to give; then the present one is kept.
    if (special && widget->normalGeometry().isValid()) normal = widget->normalGeometry();
    placement->rcNormalPosition = ToRect(normal);
    // Minimised is asked first, since a window minimised from the maximised state answers to both.
    placement->showCmd = static_cast<UINT>(IsIconic(handle)   ? SW_SHOWMINIMIZED
                                           : IsZoomed(handle) ? SW_SHOWMAXIMIZED
                                                              : SW_SHOWNORMAL);
    return TRUE;
}

BOOL SetWindowPlacement(HWND handle, const WINDOWPLACEMENT* placement) {
    Window* window = Find(handle);
    const QRect normal = ToQRect(placement->rcNormalPosition);
    if (!window || normal.isEmpty()) return FALSE;
    QWidget* widget = window->widget;
    // A hidden window takes just the normal rectangle here; maximising it is left to ShowWindow.
    const bool maximised = placement->showCmd == static_cast<UINT>(SW_SHOWMAXIMIZED) && window->visible;
    if (widget->windowState() & Qt::WindowFullScreen) {
        widget->setWindowState(maximised ? Qt::WindowMaximized : Qt::WindowNoState);
        SizeWithoutManager(widget, maximised ? widget->screen()->availableGeometry() : normal);
    } else {
        // The maximised state is left first and entered again at the end, so that the new
        // rectangle becomes the one to which the window returns.
        if (widget->windowState() & Qt::WindowMaximized) widget->setWindowState(Qt::WindowNoState);
        widget->setGeometry(normal);
        if (widget->size() != normal.size()) BringIntoWorkArea(window);  // it can't be that small
        if (maximised) widget->setWindowState(Qt::WindowMaximized);
    }
    window->SizeChanged();
    return TRUE;
}
