/*
 * Gives a package a child window that it fills by overriding virtual calls for painting, mouse,
 * keys and scrolling. The constructor puts the object into the window's user data, where Procedure
 * finds it for the messages that follow; OnEvent turns these into the virtual calls, and an empty
 * answer leaves a message to DefWindowProcW. Mouse input and keys that are not taken go on to the
 * main window, and messages from controls inside go to their Control object. The constructor also
 * gathers the palette classes, by which HasUserMovedOn tells typing in a palette from a real
 * change of place.
 */
#include "app/shell/window/child_window.h"

#include <algorithm>
#include <set>
#include <string>
#include <utility>

#include "app/chrome/control_input.h"
#include "app/chrome/painter.h"
#include "app/shell/state.h"
#include "app/shell/window/bands.h"
#include "app/shell/window/controls.h"
#include "app/shell/window/keyboard.h"
#include "app/shell/window/window_input.h"
#include "platform/ui/controls.h"
#include "platform/ui/window_class.h"

namespace rireriredor {
namespace {

// Holds class names and not windows, so a class keeps its mark after its windows are gone.
std::set<std::u16string> paletteClasses;

std::u16string ClassOf(HWND window) {
    // There is room for 63 characters and the end mark. A longer class name comes back cut off and
    // would not match its entry among the palettes.
    char16_t name[64] = {};
    GetClassNameW(window, name, static_cast<int>(std::size(name)));
    return name;
}

}  // namespace

ChildWindow::ChildWindow(const char16_t* className, const Traits& traits) {
    static std::set<std::u16string> registered;
    if (traits.palette) paletteClasses.insert(className);
    // A class is registered once, so the first window of a name settles double clicks and shadow
    // for those that follow. The scroll bars are window styles and may differ from window to
    // window.
    if (registered.insert(className).second) {
        WNDCLASSEXW windowClass;
        windowClass.style =
            CS_HREDRAW | CS_VREDRAW | (traits.doubleClicks ? CS_DBLCLKS : 0) | (traits.shadow ? CS_DROPSHADOW : 0);
        windowClass.lpfnWndProc = Procedure;
        windowClass.hCursor = CursorPicture(Cursor::Arrow);
        windowClass.lpszClassName = className;
        RegisterClassExW(&windowClass);
    }
    const DWORD style = WS_CHILD | WS_CLIPSIBLINGS | WS_CLIPCHILDREN | (traits.scrollBar ? WS_VSCROLL : 0) |
                        (traits.lowerBar ? WS_HSCROLL : 0);
    window_ = CreateWindowExW(0, className, u"", style, 0, 0, 10, 10, MainWindow(), nullptr, nullptr, nullptr);
    // Messages sent while CreateWindowExW runs find no object yet and get the default treatment.
    // None of them can reach a virtual call before the derived class is built.
    SetWindowLongPtrW(window_, GWLP_USERDATA, reinterpret_cast<LONG_PTR>(this));
}

ChildWindow::~ChildWindow() {
    // Cleared first, because DestroyWindow sends messages. By now the derived part is gone, and
    // its overrides can no longer be called.
    SetWindowLongPtrW(window_, GWLP_USERDATA, 0);
    DestroyWindow(window_);
}

RECT ChildWindow::ClientRect() const {
    RECT client;
    GetClientRect(window_, &client);
    return client;
}

RECT ChildWindow::Frame() const {
    RECT frame;
    GetWindowRect(window_, &frame);
    MapWindowPoints(nullptr, MainWindow(), &frame);
    return frame;
}

bool ChildWindow::IsShown() const {
    // Looks at the window's own style bit, so the answer stays true while a parent is hidden.
    return GetWindowLongPtrW(window_, GWL_STYLE) & WS_VISIBLE;
}

void ChildWindow::Place(const RECT& place, Order order) const {
    SetWindowPos(window_, order == Order::Bottom ? HWND_BOTTOM : HWND_TOP, place.left, place.top,
                 std::max(place.right - place.left, 1), std::max(place.bottom - place.top, 1),
                 SWP_SHOWWINDOW | SWP_NOACTIVATE | (order == Order::AsItIs ? SWP_NOZORDER : 0));
    // Placing a window at the top could put it over the file view, so that one is raised again.
    if (const Backstage& fileView = App().chrome.backstage; fileView.IsVisible()) {  // which covers all else
        SetWindowPos(fileView.Window(), HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
    }
}

void ChildWindow::Hide() const {
    ShowWindow(window_, SW_HIDE);
}

void ChildWindow::Repaint() const {
    InvalidateRect(window_, nullptr, FALSE);
}

void ChildWindow::PaintNow() const {
    UpdateWindow(window_);
}

void ChildWindow::TakeFocus() const {
    SetFocus(window_);
}

std::function<void()> ChildWindow::IfAlive(std::function<void()> work) const {
    // Captures the handle and not the object, so the test touches nothing that may have been
    // destroyed. The work itself runs only after it.
    return [window = window_, work = std::move(work)] {
        if (IsWindow(window)) work();
    };
}

void ChildWindow::SetScroll(const Scroll& scroll) {
    scrollLine_ = scroll.line;
    SetBar(SB_VERT, scroll, ClientRect().bottom);
}

void ChildWindow::SetScrollAcross(const Scroll& scroll) {
    scrollLineAcross_ = scroll.line;
    SetBar(SB_HORZ, scroll, ClientRect().right);
}

void ChildWindow::SetBar(int bar, const Scroll& scroll, int length) const {
    // The greatest value of a scroll bar is inclusive, hence the minus one. A content of 1000 with
    // a page of 300 gives a range of 0 to 999, and the position goes up to 999 - 300 + 1 = 700.
    const SCROLLINFO info{.fMask = SIF_RANGE | SIF_PAGE | SIF_POS | (scroll.staysShown ? SIF_DISABLENOSCROLL : 0u),
                          .nMax = std::max(scroll.content - 1, 0),
                          .nPage = static_cast<UINT>(std::max(scroll.page ? scroll.page : length, 1)),
                          .nPos = scroll.position};
    SetScrollInfo(window_, bar, &info, TRUE);
}

void ChildWindow::HoldMouse() const {
    SetCapture(window_);
}

void ChildWindow::Hover(int item) {
    if (std::exchange(hovered_, item) == item) return;
    Repaint();
    TRACKMOUSEEVENT track;
    track.dwFlags = TME_LEAVE;
    track.hwndTrack = window_;
    // Windows reports the leaving once for each request, so it is asked for again whenever another
    // item is reached. Without it the last item would stay lit after the pointer has gone.
    if (item >= 0) TrackMouseEvent(&track);
}

bool ChildWindow::OnMouseInput(const MouseInput& mouse) {
    // Nothing may follow a true answer, since the window may be gone by then.
    if (OnMouse(mouse)) return true;
    if (mouse.action == MouseAction::Move) Hover(ItemAt(mouse.at));
    if (mouse.action == MouseAction::Press) OnClick(ItemAt(mouse.at));
    // Moves, presses and releases end here even where there is no item. The wheel and a double
    // click are left to the main window.
    return mouse.action != MouseAction::Wheel && mouse.action != MouseAction::DoubleClick;
}

void ChildWindow::TellFocusedRow() {
    const std::optional<SpokenRow> row = FocusedRow();
    if (!row) return SetPaintedFocus(window_, nullptr);
    const PAINTEDCONTROL told{row->id, row->name.c_str(), PaintedRole::Row, true, row->rect};
    SetPaintedFocus(window_, &told);
}

// Any of the calls may end the window, so nothing of it is touched after one.
std::optional<LRESULT> ChildWindow::OnEvent(UINT message, WPARAM wParam, LPARAM lParam) {
    const HWND window = window_;
    if (const std::optional<MouseInput> mouse = MouseInputOf(window, message, wParam, lParam)) {
        const bool taken = OnMouseInput(*mouse);
        // Released only after the handler, which thus still runs with the mouse held.
        // ReleaseCapture sends WM_CAPTURECHANGED, so OnMouseLost follows an ordinary release as
        // well.
        if (mouse->action == MouseAction::Release && GetCapture() == window) ReleaseCapture();
        if (taken) return 0;
        POINT at = mouse->at;
        MapWindowPoints(window, MainWindow(), &at, 1);
        // The wheel message carries screen coordinates and goes on unchanged; the others carry
        // client coordinates and need the converted point.
        return SendMessageW(MainWindow(), message, wParam,
                            mouse->action == MouseAction::Wheel ? lParam : MAKELPARAM(at.x, at.y));
    }
    switch (message) {
        case WM_PAINT: {
            PAINTSTRUCT paint;
            Paint(Painter(BeginPaint(window, &paint), WindowDpi()));
            EndPaint(window, &paint);
            if (GetFocus() == window) TellFocusedRow();  // whatever has moved the keys has it painted anew
            OnPainted();
            return 0;
        }
        case WM_MOUSELEAVE:
            Hover(-1);
            return 0;
        case WM_CAPTURECHANGED:
            OnMouseLost();
            return 0;
        case WM_KEYDOWN:
            // An idle repeat counts as handled without asking OnKey. A key that OnKey refuses is
            // passed to the main window.
            return IsIdleRepeat(wParam, lParam) || OnKey(KeyPressOf(wParam)) ? 0
                                                                             : PassKeyOn(MainWindow(), wParam, lParam);
        case WM_SETFOCUS:
            TellFocusedRow();
            OnFocus();
            return 0;
        case WM_KILLFOCUS:
            SetPaintedFocus(window, nullptr);
            return std::nullopt;
        case WM_SIZE:
            OnResize();
            return 0;
        case WM_SHOWWINDOW:
            if (wParam) OnShow();
            return 0;
        case WM_VSCROLL:
            if (const std::optional<int> wanted = WantedScrollPosition(window, LOWORD(wParam), scrollLine_))
                OnScroll(*wanted);
            return 0;
        case WM_HSCROLL:
            // A zero lParam means the window's own lower bar. Otherwise it is the handle of a
            // control such as a trackbar, which the branch below looks up.
            if (!lParam) {
                const std::optional<int> wanted = WantedScrollPosition(window, LOWORD(wParam), scrollLineAcross_, true);
                if (wanted) OnScrollAcross(*wanted);
                return 0;
            }
            [[fallthrough]];
        case WM_COMMAND:
        case WM_CTLCOLOREDIT:
        case WM_CTLCOLORSTATIC:
            if (Control* control = Control::Of(reinterpret_cast<HWND>(lParam)))
                return control->OnNotification(message, wParam);
            return std::nullopt;
        case WM_SETCURSOR: {
            POINT pointer;
            GetCursorPos(&pointer);
            ScreenToClient(window, &pointer);
            const std::optional<Cursor> cursor = CursorAt(pointer);
            if (cursor) ShowCursor(*cursor);
            // TRUE ends the search for a cursor; with no answer DefWindowProcW goes on to the
            // parent and the class cursor.
            return cursor ? std::optional<LRESULT>(TRUE) : std::nullopt;
        }
        default:
            return std::nullopt;
    }
}

LRESULT ChildWindow::Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    auto* self = reinterpret_cast<ChildWindow*>(GetWindowLongPtrW(window, GWLP_USERDATA));
    if (!self) return DefWindowProcW(window, message, wParam, lParam);
    if (const std::optional<LRESULT> answer = self->OnEvent(message, wParam, lParam)) return *answer;
    return DefWindowProcW(window, message, wParam, lParam);
}

bool HasUserMovedOn() {
    const HWND focus = GetFocus(), main = MainWindow();
    // GetFocus gives null when the focus is with another thread. A disabled main window means that
    // something modal is open, and another root that the focus is in a separate window.
    if (!focus || !IsWindowEnabled(main) || GetAncestor(focus, GA_ROOT) != main) return false;
    // With the focus on the main window itself, a registered holder still has the keyboard; with
    // the focus elsewhere, it may be merely lent to that window.
    if (focus == main ? KeyboardHolder() != nullptr : IsKeyboardLentTo(focus)) return false;
    // Climbs through the parents, so that a text box inside a palette counts as the palette.
    for (HWND window = focus; window && window != main; window = GetParent(window)) {
        if (paletteClasses.contains(ClassOf(window))) return false;
    }
    return true;
}

}  // namespace rireriredor
