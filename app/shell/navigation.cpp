/*
 * Moves, zooms, turns and lays out the view of the open document, with scroll, zoom and rotation
 * kept in App().document and the page geometry in App().view. Zooming, turning and changing the
 * layout take one path: the state changes, LayOut rebuilds the geometry, the scroll is corrected
 * to suit it, and ShowNewView requests pages and repaints. Plain vertical scrolling needs no new
 * layout and goes through MoveToY, either at once or in timer steps towards glideTarget.
 * SettleRender renders what is visible within a time limit.
 */
#include "app/shell/navigation.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <optional>
#include <utility>

#include "app/shell/layout.h"
#include "app/shell/preferences.h"
#include "app/shell/state.h"
#include "app/shell/view_mapping.h"
#include "platform/base/system.h"
#include "platform/ui/controls.h"

namespace rireriredor {
namespace {

constexpr float kSmallestZoom = 0.1f, kLargestZoom = 8;
// Must stay in ascending order, since StepZoom searches it by bisection. The steps end at 4,
// though SetZoom accepts up to 8.
constexpr std::array kZoomSteps = {0.25f, 0.33f, 0.5f, 0.67f, 0.75f, 1.0f, 1.25f, 1.5f, 2.0f, 3.0f, 4.0f};
// Keeps a zoom that equals a step, but for float error, from being found as its own neighbour.
constexpr float kZoomRounding = 0.001f;
constexpr int32_t kFitMarginX = 32, kFitMarginY = 16, kSmallestFit = 50, kFacingGap = 14;

POINT MiddleOfView() {
    return {App().ViewWidth() / 2, App().ViewHeight() / 2};
}

void LayOut() {
    const TabRecord& document = App().document;
    App().view.Relayout(document.rotation, document.zoom);
}

void RequestView() {
    const TabRecord& document = App().document;
    App().store->RequestView(App().CurrentPage(), document.zoom, document.rotation);
}

// Reads the scroll, zoom and rotation as they stand, so it comes after the layout and the scroll
// have been set.
void ShowNewView() {
    RequestView();
    UpdateScrollBars();
    UpdateTitle();
    InvalidateDocumentArea();
}

int32_t ClampedScroll(int32_t y) {
    return std::clamp(y, 0, App().view.ScrollMax());
}

// Leaves a running glide alone, because Glide itself moves through here. An unchanged position
// returns before anything is requested or repainted.
void MoveToY(int32_t y) {
    ApplicationState& app = App();
    if (!app.hasDocument) return;
    y = ClampedScroll(y);
    if (y == app.document.scroll) return;
    app.document.scroll = y;
    RequestView();
    UpdateScrollBars();
    UpdateTitle();
    InvalidateDocumentArea();
}

// Smooth scrolling: a third of the way at each step.
constexpr UINT_PTR kGlideTimer = 2;
constexpr UINT kGlideMilliseconds = 12;
std::optional<int32_t> glideTarget;

// The timer runs only while there is a target, so this can be called whether or not a glide is
// under way.
void StopGliding() {
    if (std::exchange(glideTarget, {})) KillTimer(App().window.main, kGlideTimer);
}

// From 100 towards 110 the steps are 103, 105, 106, 107, 108 and 110. A rest below 3 is taken
// whole, because a third of it is 0 in integers and the target would never be reached. A step that
// moves nothing, as when the clamp holds it at an end, stops the timer too.
void Glide(HWND, UINT, UINT_PTR, DWORD) {
    const int32_t scroll = App().document.scroll, left = glideTarget.value_or(scroll) - scroll;
    MoveToY(scroll + (std::abs(left) < 3 ? left : left / 3));
    if (App().document.scroll == glideTarget || App().document.scroll == scroll) StopGliding();
}

void GlideTo(int32_t y) {
    glideTarget = y;
    // Setting a timer with the same window and id replaces the old one, so a new target during a
    // glide just redirects it.
    SetTimer(App().window.main, kGlideTimer, kGlideMilliseconds, Glide);
}

// Changes how the pages are laid out and brings the place that was at the point `fixed` of the view back there.
template <class Change>
void ChangeLayout(POINT fixed, const Change& change) {
    ApplicationState& app = App();
    StopGliding();
    // The page and its rectangle are taken before the change, as they are the only record of what
    // was at `fixed`.
    const int32_t page = PageNear(fixed.x, fixed.y);
    RECT before, after;
    const bool known = PageRectInView(page, before);
    change();
    LayOut();
    // The correction below is added to this scroll, so it is brought into the new range before the
    // page is measured again.
    app.document.scroll = ClampedScroll(app.document.scroll);
    if (!known || !PageRectInView(page, after)) return;
    const auto place = [](int32_t at, LONG from, LONG to, LONG newFrom, LONG newTo) {
        // Keeps the share of the page that lies before the point. With `at` 300 on a page from 100
        // to 900 the share is a quarter; if the page then runs from 50 to 1650, the result is 450,
        // and the scroll grows by 150.
        return newFrom + std::lround(static_cast<double>(at - from) / (to - from) * (newTo - newFrom));
    };
    const auto y = place(fixed.y, before.top, before.bottom, after.top, after.bottom);
    const auto x = place(fixed.x, before.left, before.right, after.left, after.right);
    app.document.scroll = ClampedScroll(app.document.scroll + static_cast<int32_t>(y) - fixed.y);
    app.view.SetScrollX(app.view.ScrollX() + static_cast<int32_t>(x) - fixed.x);
}

void SetBar(HWND bar, int32_t view, int32_t maximum, int32_t position) {
    SCROLLINFO info;
    info.fMask = SIF_RANGE | SIF_PAGE | SIF_POS | SIF_DISABLENOSCROLL;
    // Windows lets the thumb go no further than nMax - nPage + 1. With a view of 600 and a maximum
    // of 1400, nMax is 1999 and the last position is 1400, the same as the maximum scroll.
    info.nMax = App().hasDocument ? view + maximum - 1 : 0;
    info.nPage = static_cast<UINT>(std::max(view, 0));
    info.nPos = position;
    SetScrollInfo(bar, SB_CTL, &info, TRUE);
}

}  // namespace

void GoToPage(int32_t page) {
    ApplicationState& app = App();
    if (!app.hasDocument) return;
    page = std::clamp(page, 1, app.document.working.pageCount);
    if (app.view.Mode() == LayoutMode::SinglePage) {
        // The page is already shown, so its scroll position and the earlier choice stay as they
        // are.
        if (page == app.view.CurrentPage()) return;
        app.view.SetCurrentPage(page);
        app.document.scroll = 0;
        ShowNewView();
    } else {
        int32_t top = 0;
        // In the other modes the page is chosen below even where no scroll target is found.
        if (app.view.PageScrollTarget(page, &top)) ScrollToY(top);
    }
    ChoosePage(page);
    SettleRender();
}

void GoToPlace(int32_t page, double y) {
    // Going to the page first means that the rectangle is measured with the page already in place.
    GoToPage(page);
    RECT rect;
    const auto height = static_cast<float>(y);
    if (!PageToClientRect({page, 0, height, 1, height}, rect)) return;
    ScrollToY(App().document.scroll + rect.top - Scaled(12));
    // GoToPage has recorded the scroll of the page's top, so the choice is recorded again at the
    // final scroll.
    ChoosePage(page);
    SettleRender();
}

// Stores the page together with the present scroll, so it has to be called after the scrolling.
void ChoosePage(int32_t page) {
    App().document.chosenPage = page;
    App().document.chosenScroll = App().document.scroll;
    UpdateTitle();
}

void ScrollToY(int32_t y) {
    // Otherwise the next timer step would pull the view back towards the old target.
    StopGliding();
    MoveToY(y);
}

void ScrollToX(int32_t x) {
    if (!App().hasDocument) return;
    App().view.SetScrollX(x);
    UpdateScrollBars();
    InvalidateDocumentArea();
}

void ScrollBy(int32_t dy) {
    ApplicationState& app = App();
    if (!app.hasDocument) return;
    // Counts from where a glide will end, so quick turns of the wheel add up: at 100 on the way to
    // 220, another 120 leads to 340.
    const int32_t from = glideTarget.value_or(app.document.scroll), to = ClampedScroll(from + dy);
    if (to != from) return ReadPreference("smooth") ? GlideTo(to) : ScrollToY(to);
    if (app.view.Mode() != LayoutMode::SinglePage) return;
    const int32_t page = app.view.CurrentPage();
    GoToPage(page + (dy > 0 ? 1 : -1));
    // Going back enters the previous page at its foot, as INT32_MAX is clamped to the largest
    // scroll. On the first page the number does not change, and the view stays where it is.
    if (dy < 0 && app.view.CurrentPage() != page) ScrollToY(INT32_MAX);
}

void SetZoom(float zoom, POINT fixed, Settle settle) {
    ApplicationState& app = App();
    if (!app.hasDocument) return;
    // Going through whole percents and back gives equal percents the same float, which makes the
    // exact comparison below meaningful.
    zoom = ZoomFromPercent(ZoomPercent(std::clamp(zoom, kSmallestZoom, kLargestZoom)));
    if (zoom == app.document.zoom) return;
    ChangeLayout(fixed, [&] { app.document.zoom = zoom; });
    if (settle == Settle::Now) SettleRender();
    ShowNewView();
}

void SetZoom(float zoom) {
    SetZoom(zoom, MiddleOfView());
}

void StepZoom(int32_t direction, POINT fixed) {
    const float zoom = App().document.zoom;
    if (direction > 0) {
        const auto* step = std::ranges::upper_bound(kZoomSteps, zoom + kZoomRounding);
        if (step != kZoomSteps.end()) SetZoom(*step, fixed);
    } else {
        const auto* step = std::ranges::lower_bound(kZoomSteps, zoom - kZoomRounding);
        if (step != kZoomSteps.begin()) SetZoom(*(step - 1), fixed);
    }
}

void StepZoom(int32_t direction) {
    StepZoom(direction, MiddleOfView());
}

void ZoomToFit(Fit fit) {
    ApplicationState& app = App();
    RECT page;
    if (!PageRectInView(app.CurrentPage(), page)) return;
    int32_t width = page.right - page.left;
    // Relies on the facing modes coming last in LayoutMode, and takes both pages to be as wide as
    // the current one.
    if (app.view.Mode() >= LayoutMode::ContinuousFacing) width = 2 * width + kFacingGap;
    const auto factor = [](int32_t room, int32_t length) {
        return static_cast<float>(std::max(room, kSmallestFit)) / static_cast<float>(length);
    };
    // Scales the present zoom by room over length: in a view 832 wide, a page 400 wide at zoom 0.5
    // gives 800 / 400 = 2, so zoom 1. kSmallestFit keeps the factor positive in a tiny window.
    float change = factor(app.ViewWidth() - kFitMarginX, width);
    if (fit == Fit::Page) change = std::min(change, factor(app.ViewHeight() - kFitMarginY, page.bottom - page.top));
    SetZoom(FloorZoom(app.document.zoom * change), {app.ViewWidth() / 2, 0});
}

void RotateView(int32_t degrees) {
    ApplicationState& app = App();
    if (!app.hasDocument) return;
    const int32_t page = app.CurrentPage();
    // The second remainder brings negative angles back into range: 0 - 90 gives -90, then 270.
    app.document.rotation = ((app.document.rotation + degrees) % 360 + 360) % 360;
    LayOut();
    app.document.scroll = 0;
    int32_t top = 0;
    if (app.view.PageScrollTarget(page, &top)) app.document.scroll = ClampedScroll(top);
    ShowNewView();
    SettleRender();
}

void SetPageLayout(LayoutMode mode) {
    ApplicationState& app = App();
    if (mode == app.view.Mode()) return;
    if (!app.hasDocument) return app.view.SetLayoutMode(mode);
    // Read before the mode changes, since the new layout is to open at the page that was being
    // read.
    const int32_t page = app.CurrentPage();
    app.view.SetLayoutMode(mode);
    app.view.SetCurrentPage(page);
    LayOut();
    app.document.scroll = 0;
    int32_t top = 0;
    if (mode != LayoutMode::SinglePage && app.view.PageScrollTarget(page, &top))
        app.document.scroll = ClampedScroll(top);
    ShowNewView();
    SettleRender();
}

void ToggleFullScreen() {
    WindowState& window = App().window;
    constexpr LONG_PTR kFrame = WS_CAPTION | WS_THICKFRAME | WS_SYSMENU | WS_MINIMIZEBOX | WS_MAXIMIZEBOX;
    window.fullScreen = !window.fullScreen;
    if (window.fullScreen) {
        // Placement and style are saved before the style is changed, for the way back.
        GetWindowPlacement(window.main, &window.placementBefore);
        window.styleBefore = GetWindowLongPtrW(window.main, GWL_STYLE);
        SetWindowLongPtrW(window.main, GWL_STYLE, (window.styleBefore & ~kFrame) | WS_POPUP | WS_VISIBLE);
        MONITORINFO monitor;
        GetMonitorInfoW(MonitorFromWindow(window.main, MONITOR_DEFAULTTONEAREST), &monitor);
        const RECT& all = monitor.rcMonitor;
        SetWindowPos(window.main, HWND_TOP, all.left, all.top, all.right - all.left, all.bottom - all.top,
                     SWP_NOOWNERZORDER | SWP_FRAMECHANGED);
    } else {
        SetWindowLongPtrW(window.main, GWL_STYLE, window.styleBefore);
        SetWindowPlacement(window.main, &window.placementBefore);
        // Moves and resizes nothing; SWP_FRAMECHANGED makes Windows apply the restored frame
        // style.
        SetWindowPos(window.main, nullptr, 0, 0, 0, 0,
                     SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOOWNERZORDER | SWP_FRAMECHANGED);
    }
    Relayout();
    InvalidateWindow();
}

void SettleRender(int32_t milliseconds) {
    ApplicationState& app = App();
    if (!app.hasDocument || app.ViewHeight() <= 0) return;
    const uint64_t begin = base::MonotonicMilliseconds();
    std::vector<int32_t> pages;
    app.view.VisiblePages(app.document.scroll, &pages);
    for (const int32_t page : pages) {
        // The pages share one time budget, so each gets only what the earlier ones have left.
        const int64_t left = milliseconds - static_cast<int64_t>(base::MonotonicMilliseconds() - begin);
        RECT rect;
        if (left <= 0 || !PageRectInView(page, rect)) break;
        // Only the rows in view are rendered: for a page from -300 to 900 in a view 600 high,
        // these are rows 300 to 900.
        app.store->RenderNow(page, app.document.zoom, app.document.rotation, std::max(-rect.top, 0),
                             std::min(app.ViewHeight() - rect.top, rect.bottom - rect.top), static_cast<int32_t>(left));
    }
}

void UpdateScrollBars() {
    ApplicationState& app = App();
    WindowState& window = app.window;
    if (!window.verticalBar) return;
    const int32_t maximumX = app.hasDocument ? app.view.ScrollXMax() : 0;
    SetBar(window.verticalBar, app.ViewHeight(), app.hasDocument ? app.view.ScrollMax() : 0, app.document.scroll);
    SetBar(window.horizontalBar, app.ViewWidth(), maximumX, app.hasDocument ? app.view.ScrollX() : 0);
    static bool layingOut = false;  // the layout comes back here
    if (window.horizontalBarShown == (maximumX > 0) || layingOut) return;
    // Set before Relayout, so that the nested call finds it matching. The flag also stops a second
    // round if the new layout changes the answer again.
    window.horizontalBarShown = maximumX > 0;
    layingOut = true;
    Relayout();
    layingOut = false;
}

}  // namespace rireriredor
