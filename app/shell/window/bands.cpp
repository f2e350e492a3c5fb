/*
 * Divides the client area of the main window among ribbon, tab strip, sidebar, reserved bands,
 * scroll bars and pages. Relayout takes what the chrome leaves and cuts strips from it, outermost
 * first; what remains is the document area, to which the view is then fitted. ReserveBand changes
 * the list of bands, lays out again, and remembers the band that came last so that the pages can
 * go back when it goes. The rectangles are kept in the shared window state, so the functions that
 * ask for them answer for the last layout.
 */
#include "app/shell/window/bands.h"

#include <algorithm>
#include <utility>

#include "app/shell/documents/tabs/tabs.h"
#include "app/shell/feature_hooks.h"
#include "app/shell/navigation/navigation.h"
#include "app/shell/state.h"
#include "app/shell/window/mouse.h"
#include "app/shell/window/tab_strip.h"
#include "app/shell/window/window_chrome.h"

namespace rireriredor {
namespace {

// Takes a strip from the side of a rectangle, as much as there is.
RECT CutOff(RECT& rest, Side side, int thickness) {
    // The strip and the rest get their common edge in one assignment, so they meet without a gap.
    // The clamp keeps the rest from turning inside out: with left 100, right 130 and a thickness
    // of 50, a strip at the left takes 100 to 130 and leaves a width of 0.
    RECT strip = rest;
    switch (side) {
        case Side::Left:
        case Side::LeftRuler:
            strip.right = rest.left = std::min(rest.left + thickness, rest.right);
            break;
        case Side::Top:
        case Side::TopRuler:
            strip.bottom = rest.top = std::min(rest.top + thickness, rest.bottom);
            break;
        case Side::Right:
        case Side::RightPane:
            strip.left = rest.right = std::max(rest.right - thickness, rest.left);
            break;
        case Side::Bottom:
        case Side::BottomPane:
            strip.top = rest.bottom = std::max(rest.bottom - thickness, rest.top);
            break;
    }
    return strip;
}

// Compares enumerators, so it depends on their order in Side. Within the range the list decides: a
// Top band that came before a Left one spans the full width, and the Left one begins below it.
void CutOffBands(RECT& rest, Side first, Side last) {
    for (ReservedBand& band : App().window.bands) {
        if (band.side >= first && band.side <= last) band.rect = CutOff(rest, band.side, band.thickness);
    }
}

void PlaceScrollBars(int barWidth, int barHeight) {
    const WindowState& window = App().window;
    const RECT& area = window.documentArea;
    const int height = area.bottom - area.top, width = area.right - area.left;
    // The bars stand just outside the document area, in the room that Relayout has cut off for
    // them.
    SetWindowPos(window.verticalBar, nullptr, area.right, area.top, barWidth, height, SWP_NOACTIVATE | SWP_NOZORDER);
    ShowWindow(window.verticalBar, App().hasDocument ? SW_SHOWNOACTIVATE : SW_HIDE);
    ShowWindow(window.horizontalBar, window.horizontalBarShown ? SW_SHOWNOACTIVATE : SW_HIDE);
    if (!window.horizontalBarShown) return;
    SetWindowPos(window.horizontalBar, nullptr, area.left, area.bottom, width, barHeight,
                 SWP_NOACTIVATE | SWP_NOZORDER);
}

// Where the pages stand, to the pixel.
struct Outlook {
    uint64_t tab = 0;
    int32_t page = 0, scroll = 0, scrollX = 0;
    float zoom = 0;
    friend bool operator==(const Outlook&, const Outlook&) = default;
};

Outlook PresentOutlook() {
    const ApplicationState& app = App();
    if (!app.hasDocument) return {};
    return {app.document.serial, app.CurrentPage(), app.document.scroll, app.view.ScrollX(), app.document.zoom};
}

// A panel that comes for a click moves the pages. When it goes, they go back, unless the reader has moved on.
struct BroughtBy {
    std::string band;
    // One is taken before the band came, the other after the layout it caused. While the present
    // outlook still equals the second, the pages have not been moved since.
    Outlook before, since;
} broughtBy;

void GoBackTo(const Outlook& before) {
    // Scroll offsets are pixels at one zoom; at another they would lead to a different place.
    if (!App().hasDocument || App().document.zoom != before.zoom) return;
    ScrollToY(before.scroll);
    ScrollToX(before.scrollX);
    ChoosePage(before.page);
}

void FitViewToArea() {
    ApplicationState& app = App();
    if (!app.hasDocument) return;
    // The Right bands are added back to the view, so that a panel opening there does not pass for
    // a new width of the window.
    int32_t whole = app.ViewWidth();
    for (const ReservedBand& band : app.window.bands) {
        if (band.side == Side::Right) whole += band.rect.right - band.rect.left;
    }
    // A panel of 300 in a view of 1100 leaves the whole at 1100 and the view at 800: the stage
    // stays 1100, and the pages keep their layout with a part covered. A stage that began at 800
    // beside the panel grows to 1100 when the panel goes.
    const bool isNewWidth = std::exchange(app.document.wholeWidth, whole) != whole;
    // Pages that were fitted beside a panel get its room when it goes.
    if (isNewWidth || app.ViewWidth() > app.document.stageWidth) app.document.stageWidth = app.ViewWidth();
    app.view.SetStage(app.document.stageWidth);
    app.view.SetFrameSize(std::max(app.ViewWidth(), 1), std::max(app.ViewHeight(), 1));
    app.view.Relayout(app.document.rotation, app.document.zoom);
    // The pages may be shorter after the new layout, which would leave the old offset beyond the
    // end.
    app.document.scroll = std::clamp(app.document.scroll, 0, app.view.ScrollMax());
    app.view.SetScrollX(app.view.ScrollX());
    FitAgain();
}

}  // namespace

HWND MainWindow() {
    return App().window.main;
}

int WindowDpi() {
    return App().window.dpi;
}

Sidebar& AppSidebar() {
    return App().chrome.sidebar;
}

IconCache& AppIcons() {
    return App().chrome.icons;
}

POINT PointerInWindow() {
    POINT point{-1, -1};
    if (GetCursorPos(&point)) ScreenToClient(MainWindow(), &point);
    return point;
}

int Scaled(int length) {
    // Adding half of 96 rounds to the nearest pixel: 15 at 120 dpi is 1848 / 96, which gives 19
    // for 18.75.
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
    const int top = bands.ribbon + app.tabs.stripHeight;
    RECT& area = window.documentArea;
    // In a window smaller than its chrome the lower bounds make the area empty instead of inside
    // out.
    area = window.belowTabs = {bands.sidebar, top, std::max(bands.sidebar, client.right),
                               std::max(top, client.bottom - bands.status)};
    // The order of the cuts decides what lies outside what: bands, split panes, scroll bars, then
    // rulers. The area is saved as pagesAndRulers before the rulers go, which lets
    // InvalidateDocumentArea reach them too. Scroll bars and view come after the last cut, since
    // both read the finished area.
    CutOffBands(area, Side::Left, Side::Bottom);
    CutOffBands(area, Side::RightPane, Side::BottomPane);
    CutOff(area, Side::Right, barWidth);
    CutOff(area, Side::Bottom, barHeight);
    window.pagesAndRulers = area;
    BringActiveTabIntoStrip();
    CutOffBands(area, Side::LeftRuler, Side::TopRuler);
    PlaceScrollBars(barWidth, barHeight);
    FitViewToArea();
    UpdateScrollBars();
    // Comes last, so that packages asking for their rectangles in the hook get the new ones.
    if (window.uiReady) features::OnLayout();
}

void ReserveBand(std::string_view name, Side side, int thickness) {
    std::vector<ReservedBand>& bands = App().window.bands;
    const auto band = std::ranges::find(bands, name, &ReservedBand::name);
    const Outlook before = PresentOutlook();
    // Only the sides up to Bottom are remembered as having moved the pages; split panes and rulers
    // are not.
    const bool comes = band == bands.end() && side <= Side::Bottom;
    // Must be settled before Relayout, which may itself move the pages and so change the outlook.
    const bool goesUnmoved = thickness <= 0 && broughtBy.band == name && broughtBy.since == before;
    if (band == bands.end()) {
        if (thickness <= 0) return;
        bands.push_back({std::string(name), side, thickness, {}});
    } else if (thickness <= 0) {
        bands.erase(band);
    } else if (band->side != side || band->thickness != thickness) {
        // The band keeps its place in the list, and with it its rank among the bands of one side.
        band->side = side;
        band->thickness = thickness;
    } else {
        return;
    }
    const LONG right = DocumentArea().right;
    Relayout();
    // How far the right edge has moved in: from 1100 to 800 makes 300. It is negative when a band
    // on the right gets narrower or goes.
    const int covered = side == Side::Right ? right - DocumentArea().right : 0;
    RevealPressedPlace(covered);
    if (goesUnmoved) GoBackTo(broughtBy.before);
    // Taken after the layout and the reveal, so that their own movement does not count as the
    // reader's. One band is remembered at a time; the next to come replaces it.
    if (comes) broughtBy = {std::string(name), before, PresentOutlook()};
    InvalidateWindow();
}

std::function<void()> HoldPagesBesidePanels() {
    // Copies are taken now, at the call. The record of the last band is put back after the place,
    // because bands that came in the meantime have overwritten it.
    return [place = CurrentPlace(), chosen = LastChosenPage(), by = broughtBy] {
        ShowPlace(place, chosen);
        broughtBy = by;
    };
}

RECT BandRect(std::string_view name) {
    const std::vector<ReservedBand>& bands = App().window.bands;
    const auto band = std::ranges::find(bands, name, &ReservedBand::name);
    return band == bands.end() ? RECT() : band->rect;
}

RECT DocumentArea() {
    return App().window.documentArea;
}

RECT DocumentAreaWithScrollBars() {
    RECT area = DocumentArea();
    if (App().hasDocument) area.right += GetSystemMetrics(SM_CXVSCROLL);
    if (App().window.horizontalBarShown) area.bottom += GetSystemMetrics(SM_CYHSCROLL);
    for (const ReservedBand& band : App().window.bands) {
        // The panes lie beyond the scroll bars, so their far edges widen the area past the bars
        // added above.
        if (band.side != Side::RightPane && band.side != Side::BottomPane) continue;
        area.right = std::max(area.right, band.rect.right);
        area.bottom = std::max(area.bottom, band.rect.bottom);
    }
    return area;
}

RECT WindowArea() {
    RECT client;
    GetClientRect(App().window.main, &client);
    return client;
}

void InvalidateWindow(Repainted what) {
    RedrawWindow(App().window.main, nullptr, nullptr,
                 RDW_INVALIDATE | (what == Repainted::WithChildren ? RDW_ALLCHILDREN : 0));
}

void InvalidatePart(const RECT& rect) {
    InvalidateRect(App().window.main, &rect, FALSE);
}

void InvalidateDocumentArea() {
    InvalidateRect(App().window.main, &App().window.pagesAndRulers, FALSE);
}

bool IsInDocumentArea(int x, int y) {
    return PtInRect(&App().window.documentArea, {x, y});
}

}  // namespace rireriredor
