/*
 * Divides the client area of the main window among ribbon, tab strip, sidebar, pages, scroll bars
 * and status bar. Relayout first works out documentArea from the bands and the insets; the scroll
 * bars, the document view and the packages then follow from it, in that order. The other functions
 * scale lengths and ask for repaints, or test points against the same rectangle.
 */
#include "app/shell/window/layout.h"

#include <algorithm>

#include "app/shell/documents/tabs.h"
#include "app/shell/feature_hooks.h"
#include "app/shell/reading/navigation.h"
#include "app/shell/state.h"
#include "app/shell/window/tab_strip.h"
#include "app/shell/window/window_chrome.h"

namespace rireriredor {
namespace {

void PlaceScrollBars(int barWidth, int barHeight) {
    const WindowState& window = App().window;
    const RECT& area = window.documentArea;
    const int height = area.bottom - area.top, width = area.right - area.left;
    SetWindowPos(window.verticalBar, nullptr, area.right, area.top, barWidth, height, SWP_NOACTIVATE | SWP_NOZORDER);
    ShowWindow(window.verticalBar, App().hasDocument ? SW_SHOWNOACTIVATE : SW_HIDE);
    ShowWindow(window.horizontalBar, window.horizontalBarShown ? SW_SHOWNOACTIVATE : SW_HIDE);
    if (!window.horizontalBarShown) return;
    SetWindowPos(window.horizontalBar, nullptr, area.left, area.bottom, width, barHeight,
                 SWP_NOACTIVATE | SWP_NOZORDER);
}

void FitViewToArea() {
    ApplicationState& app = App();
    if (!app.hasDocument) return;
    // A frame of at least one pixel keeps the view valid when the window leaves no room for pages.
    // The new layout may be shorter, so the scroll position is clamped to it: 900 with a maximum
    // of 700 becomes 700.
    app.view.SetFrameSize(std::max(app.ViewWidth(), 1), std::max(app.ViewHeight(), 1));
    app.view.Relayout(app.document.rotation, app.document.zoom);
    app.document.scroll = std::clamp(app.document.scroll, 0, app.view.ScrollMax());
    app.view.SetScrollX(app.view.ScrollX());
}

}  // namespace

int Scaled(int length) {
    // Adding 48 rounds to the nearest pixel: 6 at 120 dpi is (720 + 48) / 96 = 8, for 7.5.
    return (std::max(App().window.dpi, 1) * length + 48) / 96;
}

void Relayout() {
    ApplicationState& app = App();
    WindowState& window = app.window;
    RECT client;
    GetClientRect(window.main, &client);
    app.tabs.stripHeight = window.uiReady && !window.fullScreen && TabCount() > 1 ? Scaled(kTabStripHeight) : 0;
    const chrome::Bands bands = chrome::Layout(client, app.tabs.stripHeight, window.fullScreen, app.hasDocument);

    const int barWidth = app.hasDocument ? GetSystemMetrics(SM_CXVSCROLL) : 0;
    const int barHeight = window.horizontalBarShown ? GetSystemMetrics(SM_CYHSCROLL) : 0;
    RECT& area = window.documentArea;
    area.left = bands.sidebar + window.leftInset;
    area.top = bands.ribbon + app.tabs.stripHeight + window.topInset;
    // The bounds keep the rectangle from turning inside out in a very small window; it becomes
    // empty instead.
    area.right = std::max(area.left, client.right - window.rightInset - barWidth);
    area.bottom = std::max(area.top, client.bottom - barHeight - bands.status);
    PlaceScrollBars(barWidth, barHeight);
    FitViewToArea();
    UpdateScrollBars();
    if (window.uiReady) features::OnLayout();
}

void InvalidateWindow() {
    InvalidateRect(App().window.main, nullptr, FALSE);
}

void InvalidateDocumentArea() {
    InvalidateRect(App().window.main, &App().window.documentArea, FALSE);
}

bool IsInDocumentArea(int x, int y) {
    return PtInRect(&App().window.documentArea, {x, y});
}

}  // namespace rireriredor
