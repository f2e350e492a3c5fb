/*
 * Puts the real ribbon, status bar, sidebar and file view into one window and passes messages
 * between them, with fakes standing behind them. The constructor creates the window, connects the
 * parts and then sets ready_; until then Procedure keeps messages away from Handle. From there on
 * Handle offers input to the parts in a set order, and Relayout divides the client area whenever a
 * size may have changed. Paint relies on the area that Relayout left behind.
 */
#include "fake_reader.h"
#include "app/chrome/window_numbers.h"

#include <algorithm>
#include <cstdlib>

#include "app/chrome/painter.h"
#include "platform/ui/controls.h"

using namespace rireriredor;

ChromeWindow::ChromeWindow(int width, int height, int dpi) : dpi_(dpi) {
    // The class is registered once for the whole program, as a second registration under the same
    // name would fail when the next test makes its window.
    static const ATOM known = [] {
        WNDCLASSEXW type;
        type.lpfnWndProc = Procedure;
        type.lpszClassName = u"ChromeWindow";
        return RegisterClassExW(&type);
    }();
    (void)known;
    // The state is filled in before the parts are given the host, so that they find an open
    // document on page 1 of 12 from the start.
    host.state.hasDocument = true;
    host.state.currentPage = 1;
    host.state.pageCount = 12;
    host.state.zoom = 1.18f;
    host.state.fileName = u"Rivers and Rainfall.pdf";
    // Passes this along so that Procedure can store it in the window when WM_NCCREATE arrives,
    // before CreateWindowExW has returned.
    window = CreateWindowExW(0, u"ChromeWindow", u"", WS_OVERLAPPEDWINDOW | WS_CLIPCHILDREN, 0, 0, width, height,
                             nullptr, nullptr, nullptr, this);
    ribbon.Init(window, &host, &icons, true);
    ribbon.SetDpi(dpi);
    ribbon.fileAction = [this] { ShowFileView(!backstage.IsVisible()); };
    statusBar.Init(window, &host, &icons);
    statusBar.SetDpi(dpi);
    sidebar.Init(window, &document, &icons);
    sidebar.SetDpi(dpi);
    backstage.Init(window, &files, &icons, &host);
    backstage.SetDpi(dpi);
    // The parts have their window and resolution now, so messages may reach them.
    ready_ = true;
    ShowWindow(window, SW_SHOW);
    // Simulated keys need an active window, hence the wait of up to two seconds.
    desktop::testing::PumpUntil([this] { return GetActiveWindow() == window; }, 2000);  // a real desktop takes its time
    Resize(width, height);
    // Handle has no case for WM_TIMER, so the tick is given by hand.
    statusBar.OnTimer();
    desktop::testing::Pump();
}

ChromeWindow::~ChromeWindow() {
    // The worker is stopped while window and sidebar still exist. DestroyWindow then sends
    // messages that still go through Handle, which is why it is called here, before the members
    // are destroyed.
    sidebar.thumbnails.StopWorker();
    DestroyWindow(window);
    desktop::testing::Pump();
}

void ChromeWindow::Resize(int width, int height) {
    SetWindowPos(window, nullptr, 0, 0, width, height, SWP_NOMOVE | SWP_NOZORDER);
    desktop::testing::Pump();
}

void ChromeWindow::Relayout() {
    RECT client;
    GetClientRect(window, &client);
    // Ribbon and status bar get their rectangles first, because their heights bound the sidebar,
    // and its width in turn bounds the document's area. With a client height of 860 and a bar of
    // 30, bottom is 830.
    ribbon.SetRect(client);
    statusBar.SetRect(client);
    const int top = ribbon.Height(), bottom = client.bottom - statusBar.Height();
    sidebar.SetRect({0, top, client.right, bottom});
    area = {sidebar.Width(), top, client.right, bottom};
    if (backstage.IsVisible()) backstage.SetRect({0, ribbon.TopHeight(), client.right, client.bottom});
    InvalidateRect(window, nullptr, FALSE);
}

void ChromeWindow::ShowFileView(bool show) {
    RECT client;
    GetClientRect(window, &client);
    // The view starts below the ribbon's top part, which therefore stays in sight and can close it
    // again.
    backstage.Show(show, {0, ribbon.TopHeight(), client.right, client.bottom});
    ribbon.SetBackstageOpen(show);
    InvalidateRect(window, nullptr, FALSE);
}

void ChromeWindow::Picture(const std::string& name) {
    // Brings the buttons up to date with the host first, so the picture shows the present states.
    // Without CHROME_PICTURES nothing is written.
    ribbon.FollowStates();
    desktop::testing::Pump();
    if (const char* folder = std::getenv("CHROME_PICTURES")) {
        desktop::testing::SaveScreenshot(window, std::string(folder) + "/" + name + ".png");
    }
}

void ChromeWindow::Paint() {
    PAINTSTRUCT paint;
    const HDC dc = BeginPaint(window, &paint);
    // The ribbon's share ends at its own height, even when more of the window has to be painted.
    // Naming int for min is needed, as the two arguments differ in type.
    ribbon.Paint(dc, {0, 0, paint.rcPaint.right, std::min<int>(paint.rcPaint.bottom, ribbon.Height())});
    statusBar.Paint(dc, paint.rcPaint);
    sidebar.Paint(dc);
    Painter(dc, dpi_).Fill(area, IsDarkMode() ? RGB(0x18, 0x18, 0x1B) : RGB(0xD9, 0xD9, 0xDE));
    EndPaint(window, &paint);
}

LRESULT ChromeWindow::Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_NCCREATE) {
        SetWindowLongPtrW(window, GWLP_USERDATA,
                          reinterpret_cast<LONG_PTR>(reinterpret_cast<CREATESTRUCTW*>(lParam)->lpCreateParams));
    }
    auto* self = reinterpret_cast<ChromeWindow*>(GetWindowLongPtrW(window, GWLP_USERDATA));
    // Messages can arrive before the pointer is stored or the parts are connected; these get the
    // default treatment. WM_NCCALCSIZE is answered with 0 even then, so the client area covers the
    // whole window from the beginning.
    if (!self || !self->ready_) return message == WM_NCCALCSIZE ? 0 : DefWindowProcW(window, message, wParam, lParam);
    self->window = window;
    return self->Handle(message, wParam, lParam);
}

LRESULT ChromeWindow::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    // Read for every message, though only the mouse messages carry a point here. Hit tests, the
    // messages outside the client area and the wheel give it in screen coordinates, so those cases
    // convert it.
    const int x = GET_X_LPARAM(lParam), y = GET_Y_LPARAM(lParam);
    const HWND control = reinterpret_cast<HWND>(lParam);
    switch (message) {
        case WM_NCCALCSIZE:
            return 0;
        case WM_NCHITTEST: {
            POINT point{x, y};
            ScreenToClient(window, &point);
            return ribbon.NcHitTest(point.x, point.y);
        }
        case WM_NCMOUSEMOVE:
        case WM_NCLBUTTONUP: {
            POINT point{x, y};
            ScreenToClient(window, &point);
            if (message == WM_NCMOUSEMOVE) return ribbon.OnNcMouseMove(point.x, point.y);
            if (ribbon.OnNcLButtonUp(static_cast<LRESULT>(wParam), point.x, point.y)) return 0;
            // What the ribbon does not take goes on to DefWindowProcW, which moves and sizes the
            // window.
            break;
        }
        case WM_NCLBUTTONDOWN:
            if (ribbon.OnNcLButtonDown(static_cast<LRESULT>(wParam))) return 0;
            break;
        case WM_SIZE:
            Relayout();
            return 0;
        case WM_PAINT:
            Paint();
            return 0;
        case WM_MOUSEMOVE:
            statusBar.OnMouseMove(x, y);
            ribbon.OnMouseMove(x, y, window);
            if (sidebar.OnMouseMove(x, y)) Relayout();
            return 0;
        case WM_LBUTTONDOWN:
            // Takes the keyboard away from the page or search box before the press is handled.
            SetFocus(window);
            // Stops at the first part that takes the press. Ribbon and sidebar may change size by
            // it, hence the new layout; the status bar is asked last.
            if (ribbon.OnLButtonDown(x, y) || sidebar.OnLButtonDown(x, y)) {
                Relayout();
            } else {
                statusBar.OnLButtonDown(x, y);
            }
            return 0;
        case WM_LBUTTONUP:
            // The ribbon hears of the release only if neither of the others took it.
            if (!statusBar.OnLButtonUp(x, y) && !sidebar.OnLButtonUp(x, y)) ribbon.OnLButtonUp(x, y);
            return 0;
        case WM_KEYDOWN:
            if (ribbon.OnKey(static_cast<int>(wParam))) return 0;
            break;
        case WM_MOUSEWHEEL: {
            POINT point{x, y};
            ScreenToClient(window, &point);
            sidebar.OnMouseWheel(point.x, point.y, GET_WHEEL_DELTA_WPARAM(wParam));
            return 0;
        }
        case WM_HSCROLL:
            statusBar.OnHScroll(control, LOWORD(wParam), HIWORD(wParam));
            return 0;
        case WM_VSCROLL:
            sidebar.OnVScroll(control, LOWORD(wParam), HIWORD(wParam));
            return 0;
        case WM_COMMAND:
            statusBar.OnCommand(LOWORD(wParam), HIWORD(wParam));
            return 0;
        case WM_NOTIFY:
            sidebar.OnNotify(reinterpret_cast<const NMHDR*>(lParam));
            return 0;
        case kSidebarRepaintMessage:
            InvalidateRect(window, &sidebar.rect, FALSE);
            return 0;
    }
    return DefWindowProcW(window, message, wParam, lParam);
}
