/*
 * Divides the client area of the main window among the chrome bands, the tab strip, the scroll
 * bars and the document, then fits the page view into what remains. Relayout does this in a fixed
 * order, as each step reads what the one before stored in App().window and App().tabs. The rest
 * turns lengths into device pixels, asks for repaints, tests points against the document area and
 * composes the window title.
 */
#include "app/shell/layout.h"

#include <algorithm>

#include "app/shell/diagnostics.h"
#include "app/shell/feature_hooks.h"
#include "app/shell/navigation.h"
#include "app/shell/paths.h"
#include "app/shell/state.h"
#include "app/shell/tab_strip.h"
#include "app/shell/tabs.h"
#include "app/shell/window_chrome.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor {
namespace {

// Works from the documentArea that Relayout has just stored: the vertical bar stands along its
// right edge, the horizontal one under its bottom edge. A hidden horizontal bar keeps its old
// place, as it isn't seen.
void PlaceScrollBars(int barWidth, int barHeight) {
    const WindowState& window = App().window;
    const RECT& area = window.documentArea;
    const int height = area.bottom - area.top, width = area.right - area.left;
    SetWindowPos(window.verticalBar, nullptr, area.right, area.top, barWidth, height, SWP_NOACTIVATE | SWP_NOZORDER);
    ShowWindow(window.horizontalBar, window.horizontalBarShown ? SW_SHOWNOACTIVATE : SW_HIDE);
    if (!window.horizontalBarShown) return;
    SetWindowPos(window.horizontalBar, nullptr, area.left, area.bottom, width, barHeight,
                 SWP_NOACTIVATE | SWP_NOZORDER);
}

// Does nothing for an empty area, such as when the window is too small to leave any room, so the
// view keeps its last layout and the scroll position survives.
void FitViewToArea() {
    ApplicationState& app = App();
    if (!app.hasDocument || app.ViewWidth() <= 0 || app.ViewHeight() <= 0) return;
    app.view.SetFrameSize(app.ViewWidth(), app.ViewHeight());
    app.view.Relayout(app.document.rotation, app.document.zoom);
    // ScrollMax depends on the layout just made, so the clamp has to follow Relayout. A position
    // of 900 becomes 700 if the pages now end at 700.
    app.document.scroll = std::clamp(app.document.scroll, 0, app.view.ScrollMax());
    app.view.SetScrollX(app.view.ScrollX());
}

std::string Percent(float zoom) {
    return base::FormatInt(ZoomPercent(zoom)) + "%";
}

// Each number is put after its name with a space between, as in " dpi 96". The scroll range is
// asked of the view only while a document is open.
std::string DiagTitleSuffix() {
    const ApplicationState& app = App();
    const PageStoreStats stats = app.store->GetStats();
    const auto number = [](const char* name, auto value) {
        return std::string(" ") + name + " " + base::FormatInt(static_cast<int64_t>(value));
    };
    return "  [view" + number("", app.ViewWidth()) + number("x", app.ViewHeight()) + number("dpi", app.window.dpi) +
           number("scroll", app.document.scroll) + number("of", app.hasDocument ? app.view.ScrollMax() : 0) +
           number("| rendered", stats.bitmapsInserted) + number("cached", stats.bitmapsCached) +
           number("bytes", stats.bytesUsed) + number("| paints", app.diagnostics.compositions) +
           number("exact", app.diagnostics.lastFrame.pagesExact) +
           number("placeholder", app.diagnostics.lastFrame.pagesPlaceholder) +
           number("missing", app.diagnostics.lastFrame.pagesMissing) + "]";
}

}  // namespace

// Turns a length at 96 dpi into device pixels, where adding 48 before dividing by 96 rounds to the
// nearest. At 120 dpi a length of 15 gives (1800 + 48) / 96 = 19. A dpi of zero or less counts as
// 1.
int Scaled(int length) {
    return (std::max(App().window.dpi, 1) * length + 48) / 96;
}

void Relayout() {
    ApplicationState& app = App();
    WindowState& window = app.window;
    RECT client;
    GetClientRect(window.main, &client);
    // The strip takes room only from the second tab on, and none in full screen or before the UI
    // is ready. It is settled first because chrome::Layout and the top of the document area both
    // need it.
    app.tabs.stripHeight = window.uiReady && !window.fullScreen && TabCount() > 1 ? Scaled(kTabStripHeight) : 0;
    const chrome::Bands bands = chrome::Layout(client, app.tabs.stripHeight, window.fullScreen, app.hasDocument);

    const int barWidth = GetSystemMetrics(SM_CXVSCROLL);
    const int barHeight = window.horizontalBarShown ? GetSystemMetrics(SM_CYHSCROLL) : 0;
    RECT& area = window.documentArea;
    area.left = bands.sidebar + window.leftInset;
    area.top = bands.ribbon + app.tabs.stripHeight + window.topInset;
    // The area never gets a negative width or height. With left at 200, a client width of 1000, no
    // inset and a bar of 17, right is 983; in a window 150 wide it stays at 200 and the area is
    // empty.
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

// PtInRect counts the left and top edges as inside, the right and bottom ones as outside.
bool IsInDocumentArea(int x, int y) {
    return PtInRect(&App().window.documentArea, {x, y});
}

// Composed in UTF-8 and decoded at the end. A dirty document reads like "a.pdf*  —  page 3 of 12
// —  125%"; while a page number is being typed, the number typed so far takes the place of the
// star and the page count.
void UpdateTitle() {
    const ApplicationState& app = App();
    const TabRecord& document = app.document;
    std::string title = "RirerIredor";
    if (app.hasDocument) {
        title = base::EncodeUtf8(FileNameOfPath(document.path));
        if (app.pointer.typedPage > 0) {
            title += "  \u2014  go to page " + base::FormatInt(app.pointer.typedPage) + "\u2026";
        } else {
            title += std::string(document.dirty ? "*" : "") + "  \u2014  page " + base::FormatInt(app.CurrentPage()) +
                     " of " + base::FormatInt(document.working.pageCount);
        }
        title += "  \u2014  " + Percent(document.zoom);
    }
    if (IsDiagEnabled()) title += DiagTitleSuffix();
    SetWindowTextW(app.window.main, base::DecodeUtf8(title).c_str());
}

}  // namespace rireriredor
