#include "app/shell/window/child_window.h"

#include <algorithm>
#include <set>
#include <string>
#include <utility>

#include "app/shell/state.h"
#include "app/shell/window/bands.h"

namespace rireriredor {

ChildWindow::ChildWindow(const char16_t* className, DWORD style, UINT classStyle) {
    static std::set<std::u16string> registered;
    if (registered.insert(className).second) {
        WNDCLASSEXW windowClass;
        windowClass.style = CS_HREDRAW | CS_VREDRAW | classStyle;
        windowClass.lpfnWndProc = Procedure;
        windowClass.hCursor = LoadCursorW(nullptr, IDC_ARROW);
        windowClass.lpszClassName = className;
        RegisterClassExW(&windowClass);
    }
    window_ = CreateWindowExW(0, className, u"", WS_CHILD | WS_CLIPSIBLINGS | WS_CLIPCHILDREN | style, 0, 0, 10, 10,
                              MainWindow(), nullptr, nullptr, nullptr);
    SetWindowLongPtrW(window_, GWLP_USERDATA, reinterpret_cast<LONG_PTR>(this));
}

ChildWindow::~ChildWindow() {
    SetWindowLongPtrW(window_, GWLP_USERDATA, 0);
    DestroyWindow(window_);
}

RECT ChildWindow::ClientRect() const {
    RECT client;
    GetClientRect(window_, &client);
    return client;
}

bool ChildWindow::IsShown() const {
    return GetWindowLongPtrW(window_, GWL_STYLE) & WS_VISIBLE;
}

void ChildWindow::Place(const RECT& place, HWND order) const {
    SetWindowPos(window_, order, place.left, place.top, std::max(place.right - place.left, 1),
                 std::max(place.bottom - place.top, 1), SWP_SHOWWINDOW | SWP_NOACTIVATE);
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

void ChildWindow::Hover(int item) {
    if (std::exchange(hovered_, item) == item) return;
    Repaint();
    TRACKMOUSEEVENT track;
    track.dwFlags = TME_LEAVE;
    track.hwndTrack = window_;
    if (item >= 0) TrackMouseEvent(&track);
}

LRESULT ChildWindow::Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    auto* self = reinterpret_cast<ChildWindow*>(GetWindowLongPtrW(window, GWLP_USERDATA));
    if (!self) return DefWindowProcW(window, message, wParam, lParam);
    if (const std::optional<LRESULT> answer = self->OnMessage(message, wParam, lParam)) return *answer;
    switch (message) {
        case WM_PAINT: {
            PAINTSTRUCT paint;
            self->Paint(BeginPaint(window, &paint));
            EndPaint(window, &paint);
            return 0;
        }
        case WM_MOUSEMOVE:
        case WM_MOUSELEAVE:
            self->Hover(message == WM_MOUSEMOVE ? self->ItemAt(PointOf(lParam)) : -1);
            return 0;
        case WM_LBUTTONDOWN:
            self->OnClick(self->ItemAt(PointOf(lParam)));
            return 0;
        default:
            return DefWindowProcW(window, message, wParam, lParam);
    }
}

}  // namespace rireriredor
