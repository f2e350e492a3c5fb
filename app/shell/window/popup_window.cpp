/*
 * Shows a borderless window that takes the mouse by capture while the focus stays put, and turns
 * its messages into calls of Paint and OnMouse. Open hooks the main window and the focused one as
 * subclasses, and Close unhooks both. The window finds its object through GWLP_USERDATA, so
 * clearing that value cuts it off. Presses outside, Esc, lost capture and deactivation all end in
 * Close, which does nothing when no window is open.
 */
#include "app/shell/window/popup_window.h"

#include <algorithm>
#include <utility>

#include "app/chrome/cursors.h"
#include "app/chrome/painter.h"
#include "app/shell/window/bands.h"
#include "app/shell/window/window_input.h"
#include "platform/ui/controls.h"
#include "platform/ui/menu.h"

namespace rireriredor {
namespace {

constexpr char16_t kClassName[] = u"RirerIredorPopup";

// The width is kept and the height is cut to the work area of the nearest monitor. In a work area
// of 1920 by 1040 from the origin, a palette of 300 by 400 asked for at 1800, 900 goes to 1620,
// 640.
RECT PlaceOnScreen(POINT at, SIZE size) {
    ClientToScreen(MainWindow(), &at);
    MONITORINFO monitor;
    GetMonitorInfoW(MonitorFromPoint(at, MONITOR_DEFAULTTONEAREST), &monitor);
    const RECT& work = monitor.rcWork;
    const int height = std::min(size.cy, work.bottom - work.top);
    if (at.x + size.cx > work.right) at.x = std::max(work.right - size.cx, work.left);
    at.y = std::min(at.y, work.bottom - height);
    return {at.x, at.y, at.x + size.cx, at.y + height};
}

}  // namespace

PopupWindow::~PopupWindow() {
    if (!window_) return;
    SetWindowLongPtrW(window_, GWLP_USERDATA, 0);
    DestroyWindow(window_);
}

void PopupWindow::Open(POINT at, SIZE size) {
    Close();
    WNDCLASSEXW windowClass;
    windowClass.style = CS_DROPSHADOW | CS_SAVEBITS | CS_HREDRAW | CS_VREDRAW;
    windowClass.lpfnWndProc = Procedure;
    windowClass.hCursor = CursorPicture(Cursor::Arrow);
    windowClass.lpszClassName = kClassName;
    RegisterClassExW(&windowClass);
    const RECT place = PlaceOnScreen(at, size);
    if (!MayOpenPopup(place.left, place.top)) return;
    window_ =
        CreateWindowExW(WS_EX_NOACTIVATE | WS_EX_TOOLWINDOW, kClassName, title_, WS_POPUP, place.left, place.top,
                        place.right - place.left, place.bottom - place.top, MainWindow(), nullptr, nullptr, nullptr);
    if (!window_) return;
    // Messages sent during CreateWindowExW come before this and go to DefWindowProcW, as Procedure
    // finds no object yet.
    SetWindowLongPtrW(window_, GWLP_USERDATA, reinterpret_cast<LONG_PTR>(this));
    SetWindowSubclass(MainWindow(), MainProcedure, 0, reinterpret_cast<DWORD_PTR>(this));
    keyboard_ = GetFocus();
    // A subclass is known by its procedure and id together, so both hooks can sit on the main
    // window when it has the focus itself.
    SetWindowSubclass(keyboard_, KeyProcedure, 0, reinterpret_cast<DWORD_PTR>(this));
    tip_.Create(window_);
    ShowWindow(window_, SW_SHOWNOACTIVATE);
    SetCapture(window_);
}

void PopupWindow::Close() {
    // window_ is null before anything else happens, so a Close set off by the steps below returns
    // at once.
    const HWND window = std::exchange(window_, nullptr);
    if (!window) return;
    // Must come before ReleaseCapture, whose WM_CAPTURECHANGED would otherwise reach OnMessage
    // with window_ already null.
    SetWindowLongPtrW(window, GWLP_USERDATA, 0);
    RemoveWindowSubclass(MainWindow(), MainProcedure, 0);
    RemoveWindowSubclass(keyboard_, KeyProcedure, 0);
    if (GetCapture() == window) ReleaseCapture();
    DestroyWindow(window);
    OnClosed();
    InvalidateWindow();
}

RECT PopupWindow::ClientRect() const {
    RECT client;
    GetClientRect(window_, &client);
    return client;
}

void PopupWindow::Repaint(const RECT& part) const {
    InvalidateRect(window_, &part, FALSE);
}

bool PopupWindow::OnMessage(UINT message, WPARAM wParam, LPARAM lParam) {
    const RECT client = ClientRect();
    switch (message) {
        case WM_PAINT: {
            PAINTSTRUCT paint;
            Paint(Painter(BeginPaint(window_, &paint), WindowDpi()));
            return EndPaint(window_, &paint);
        }
        case WM_LBUTTONDOWN:
        case WM_RBUTTONDOWN:
        case WM_MBUTTONDOWN:
            // Captured presses come in client coordinates that may be negative or past the size: x
            // = -5 is outside. The press is used up here and not passed to what lies beneath.
            if (!PtInRect(&client, {GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)})) {
                Close();
                return true;
            }
            break;
        case WM_KEYDOWN:  // some desktops give it the keys all the same
            if (wParam == VK_ESCAPE) Close();
            return wParam == VK_ESCAPE;
        case WM_CAPTURECHANGED:
            Close();
            return true;
        default:
            break;
    }
    const std::optional<MouseInput> mouse = MouseInputOf(window_, message, wParam, lParam);
    // OnMouse may close the palette, so only the local copy is read after it.
    if (mouse) OnMouse(*mouse);
    return mouse.has_value();
}

LRESULT PopupWindow::Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    auto* popup = reinterpret_cast<PopupWindow*>(GetWindowLongPtrW(window, GWLP_USERDATA));
    return popup && popup->OnMessage(message, wParam, lParam) ? 0 : DefWindowProcW(window, message, wParam, lParam);
}

// Only the main window hears that the user has turned to another program.
LRESULT PopupWindow::MainProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam, UINT_PTR, DWORD_PTR data) {
    const LRESULT answer = DefSubclassProc(window, message, wParam, lParam);
    auto* popup = reinterpret_cast<PopupWindow*>(data);
    // Activation that went to the palette itself doesn't close it.
    if (message == WM_ACTIVATE && LOWORD(wParam) == WA_INACTIVE && GetForegroundWindow() != popup->window_)
        popup->Close();
    return answer;
}

// Esc closes the palette and leaves alone what is being typed.
LRESULT PopupWindow::KeyProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam, UINT_PTR, DWORD_PTR data) {
    if (message != WM_KEYDOWN || wParam != VK_ESCAPE) return DefSubclassProc(window, message, wParam, lParam);
    reinterpret_cast<PopupWindow*>(data)->Close();
    return 0;
}

}  // namespace rireriredor
