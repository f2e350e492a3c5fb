/*
 * Holds the reading position of the current tab and changes it: page, scroll, zoom, rotation,
 * layout and full screen. Scrolling passes through MoveToY, directly or by the glide timer, while
 * changes of zoom or layout rebuild the geometry with LayOut and then place the page again,
 * through ChangeLayout to keep a point still or PutPageAtTop to start at a page. A fit chosen by
 * the user is remembered in document.fit and worked out again by FitAgain. CurrentPlace and
 * ShowPlace save and restore a position in terms that do not depend on window size or screen
 * resolution.
 */
#include "app/shell/navigation/navigation.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <optional>
#include <utility>

#include "app/shell/documents/tabs/tab_state.h"
#include "app/shell/navigation/page_ids.h"
#include "app/shell/navigation/view_mapping.h"
#include "app/shell/services/forms.h"
#include "app/shell/services/reading_aids.h"
#include "app/shell/services/split_view.h"
#include "app/shell/settings/preferences.h"
#include "app/shell/state.h"
#include "app/shell/window/bands.h"
#include "app/shell/window/mouse.h"
#include "app/shell/window/timers.h"
#include "app/shell/window/title.h"
#include "app/shell/window/window_chrome.h"
#include "engine/api/geometry.h"
#include "platform/base/system.h"
#include "platform/ui/controls.h"

namespace rireriredor {
namespace {

constexpr int32_t kSmallestZoom = 10, kLargestZoom = 800;  // percent
// Must ascend, as NextZoomStep searches it by bisection.
constexpr std::array kZoomSteps = {25, 33, 50, 67, 75, 100, 125, 150, 200, 300, 400, 600, kLargestZoom};
constexpr int32_t kFitMarginX = 32, kFitMarginY = 16, kSmallestFit = 50, kFacingGap = 14;

// The page that the zoom fits. Of pages of different sizes it can fit only one, and stays with that while others are
// read.
PerTab<PageId> fittedPage;

// The page is kept by id and looked up anew each time. When the id no longer leads to a page of
// the document, the current page takes over and is remembered.
int32_t FittedPage(int32_t current) {
    const int32_t page = PageWithId(*fittedPage);
    if (page > 0 && page <= App().document.working.pageCount) return page;
    *fittedPage = IdOfPage(current);
    return current;
}

// The stored zoom includes this factor, and the percentages shown do not: at 144 dpi it is 1.5, so
// 100 percent is a stored zoom of 1.5. A resolution below 96, or one not yet set, counts as 96.
float ScreenScale() {
    return static_cast<float>(std::max(App().window.dpi, 96)) / 96;
}

// 0 when there is none in that direction.
int32_t NextZoomStep(int32_t direction) {
    // Whole percents need no tolerance: from 110 the steps are 125 and 100, from 100 they are 125
    // and 75.
    if (direction > 0) {
        const auto* step = std::ranges::upper_bound(kZoomSteps, ShownZoomPercent());
        return step == kZoomSteps.end() ? 0 : *step;
    }
    const auto* step = std::ranges::lower_bound(kZoomSteps, ShownZoomPercent());
    return step == kZoomSteps.begin() ? 0 : *(step - 1);
}

POINT MiddleOfView() {
    return {App().ViewWidth() / 2, App().ViewHeight() / 2};
}

void LayOut() {
    const TabRecord& document = App().document;
    App().view.Relayout(document.rotation, document.zoom);
}

// What the user lays out anew fits into what he sees, beside any panel.
void TakeWholeView() {
    ApplicationState& app = App();
    // The exchange stores the new width and returns the old one, so an unchanged width costs no
    // new layout.
    if (!app.hasDocument || std::exchange(app.document.stageWidth, app.ViewWidth()) == app.ViewWidth()) return;
    app.view.SetStage(app.document.stageWidth);
    LayOut();
}

void ShowNewView() {
    ApplicationState& app = App();
    // Comes first because it may lay out the window again when the lower bar comes or goes; the
    // pages are then requested for the view that results.
    UpdateScrollBars();
    app.store->RequestView(app.CurrentPage(), app.document.zoom, app.document.rotation);
    UpdateTitle();
    chrome::UpdateStatusBar();
    InvalidateDocumentArea();
}

int32_t ClampedScroll(int32_t y) {
    return std::clamp(y, 0, App().view.ScrollMax());
}

// Does not stop a glide, as the glide moves through here. Other callers use ScrollToY, which does.
void MoveToY(int32_t y) {
    ApplicationState& app = App();
    if (!app.hasDocument) return;
    y = ClampedScroll(y);
    if (y == app.document.scroll) return;
    app.document.scroll = y;
    ShowNewView();
}

// Smooth scrolling: a third of the way at each step.
constexpr UINT kGlideMilliseconds = 12;
std::optional<int32_t> glideTarget;
Timer glideTimer;

void StopGliding() {
    if (std::exchange(glideTarget, {})) glideTimer.Stop();
}

void Glide() {
    const int32_t scroll = App().document.scroll, left = glideTarget.value_or(scroll) - scroll;
    // From 100 towards 94 the steps are 98, 97, 96 and 94. The last two go together, since 2 / 3
    // is 0 in integers.
    MoveToY(scroll + (std::abs(left) < 3 ? left : left / 3));
    // The second test ends a glide whose target lies beyond the scroll range: once the clamp
    // allows no more movement, the target cannot be reached.
    if (App().document.scroll == glideTarget || App().document.scroll == scroll) StopGliding();
}

void GlideTo(int32_t y) {
    glideTarget = y;
    glideTimer.Start(kGlideMilliseconds, Glide);
}

// Changes how the pages are laid out and brings the place that was at the point `fixed` of the view back there.
template <class Change>
void ChangeLayout(POINT fixed, const Change& change) {
    ApplicationState& app = App();
    // A glide target is a scroll position in the old layout and means nothing in the new one.
    StopGliding();
    const int32_t page = PageNear(fixed.x, fixed.y);
    RECT before, after;
    const bool known = PageRectInView(page, before);
    change();
    LayOut();
    // The page is measured again with this scroll, and the correction below starts from it.
    app.document.scroll = ClampedScroll(app.document.scroll);
    if (!known || !PageRectInView(page, after)) return;
    const auto place = [](int32_t at, LONG from, LONG to, LONG newFrom, LONG newTo) {
        // Keeps the point's share of the page. With `fixed` at 200 and a page from -200 to 600 it
        // is half; after doubling to -200 to 1400 that half lies at 600, so the scroll grows by
        // 400.
        return newFrom + std::lround(static_cast<double>(at - from) / (to - from) * (newTo - newFrom));
    };
    const auto y = place(fixed.y, before.top, before.bottom, after.top, after.bottom);
    const auto x = place(fixed.x, before.left, before.right, after.left, after.right);
    app.document.scroll = app.view.ScrollInRowOf(page, app.document.scroll + static_cast<int32_t>(y) - fixed.y);
    app.view.SetScrollX(app.view.ScrollX() + static_cast<int32_t>(x) - fixed.x);
}

bool IsFirstInLayout(int32_t page) {
    LayoutRow row;
    // A row may have only a right page, with leftPage 0.
    return App().view.GetRow(0, &row) && page == (row.leftPage ? row.leftPage : row.rightPage);
}

// Puts a page at the top after the layout has changed.
void PutPageAtTop(int32_t page) {
    ApplicationState& app = App();
    StopGliding();
    app.view.SetCurrentPage(page);
    // Before LayOut, which builds the geometry with this zoom.
    if (app.document.fit) app.document.zoom = ZoomThatFits(FittedPage(page), *app.document.fit);
    LayOut();
    UpdateScrollBars();  // the lower one may take room now
    int32_t top = 0;
    // The first page keeps top 0, so that the gap above it stays visible.
    if (app.view.Mode() != LayoutMode::SinglePage && !IsFirstInLayout(page)) app.view.PageScrollTarget(page, &top);
    app.document.scroll = app.document.chosenScroll = ClampedScroll(top);
    app.document.chosenPage = page;
}

void SetBar(HWND bar, int32_t view, int32_t maximum, int32_t position) {
    SCROLLINFO info;
    info.fMask = SIF_RANGE | SIF_PAGE | SIF_POS | SIF_DISABLENOSCROLL;
    // Makes the thumb's last position equal `maximum`, as Windows stops it at nMax - nPage + 1.
    // With a view of 500 and nothing to scroll, nMax is 499 and one page fills the range.
    info.nMax = App().hasDocument ? view + maximum - 1 : 0;
    info.nPage = static_cast<UINT>(std::max(view, 0));
    info.nPos = position;
    SetScrollInfo(bar, SB_CTL, &info, TRUE);
}

}  // namespace

int32_t CurrentPage() {
    return App().CurrentPage();
}

float ViewZoom() {
    return App().document.zoom;
}

int32_t ViewRotation() {
    return App().document.rotation;
}

int32_t ScrollY() {
    return App().document.scroll;
}

int32_t TypedPage() {
    return App().pointer.typedPage;
}

bool IsFullScreen() {
    return App().window.fullScreen;
}

DocumentView& View() {
    return App().view;
}

void GoToPage(int32_t page) {
    ApplicationState& app = App();
    if (!app.hasDocument) return;
    page = std::clamp(page, 1, app.document.working.pageCount);
    if (app.view.Mode() == LayoutMode::SinglePage) {
        // Returns without touching the scroll or the choice, so asking for the page already shown
        // does not jump to its top.
        if (page == app.view.CurrentPage()) return;
        // The glide was heading for a place on the page that is being left.
        StopGliding();
        app.view.SetCurrentPage(page);
        app.document.scroll = 0;
        ShowNewView();
    } else {
        int32_t top = 0;
        if (app.view.PageScrollTarget(page, &top)) ScrollToY(top);
    }
    ChoosePage(page);
    SettleRender();
}

void GoToPlace(int32_t page, double y) {
    GoToPage(page);
    // On a page that lies on its side the height is a line from its top to its bottom.
    RECT whole, line;
    // The line reaches far past both sides, so it crosses the whole page wherever its coordinates
    // begin.
    if (!PageRectInView(page, whole) || !PageToClientRect(page, {-1e5, y, 1e5, y}, line)) return;
    // Leaves a little room above the place, but stays within the page even when the height lies
    // outside it.
    const int32_t wanted = App().document.scroll + std::clamp(line.top - Scaled(12), whole.top, whole.bottom - 1);
    ScrollToY(App().view.ScrollInRowOf(page, wanted));
    // GoToPage made the choice at the top of the page; it is made again at the final scroll.
    ChoosePage(page);
    SettleRender();
}

void FollowLink(int32_t page, double y) {
    const DocumentPlace from = CurrentPlace();
    // A height of 0 is taken as none given, and leads to the page as a whole.
    y != 0 ? GoToPlace(page, y) : GoToPage(page);
    // Reported only when the view has moved, with the place that was left.
    if (CurrentPlace() != from) reading_aids::OnLinkFollowed(from);
}

bool IsInView(int32_t page, const tavro::Rect& area) {
    const std::optional<PageMapping> mapping = ClientMapping(page);
    // A mapping alone is not enough; the page must also be among those that are visible.
    if (!mapping || !std::ranges::count(VisiblePages(), page)) return false;
    const RECT rect = mapping->ToView(area), view = DocumentArea();
    RECT seen;
    // The smallest overlap counts as in view.
    return IntersectRect(&seen, &rect, &view);
}

void BringIntoView(int32_t page, const tavro::Rect& area) {
    // An area that is partly visible is left where it is.
    if (IsInView(page, area)) return;
    GoToPage(page);
    const std::optional<PageMapping> mapping = ClientMapping(page);
    if (!mapping) return;
    const RECT rect = mapping->ToView(area), view = DocumentArea();
    if (rect.right <= view.left || rect.left >= view.right)
        ScrollToX(View().ScrollX() + (rect.left + rect.right - view.left - view.right) / 2);
    // Puts the top of the area a third of the way down: for a view from 100 to 700 that is 300.
    if (rect.bottom > view.bottom) ScrollToY(ScrollY() + rect.top - (2 * view.top + view.bottom) / 3);
}

DocumentPlace CurrentPlace() {
    const ApplicationState& app = App();
    // Divided by the screen scale, so that the place looks the same on a screen of another
    // resolution. ShowPlace multiplies it back.
    DocumentPlace place{app.CurrentPage(), app.document.zoom / ScreenScale(), app.document.rotation, 0};
    place.fit = app.document.fit;
    if (RECT rect; PageRectInView(place.page, rect)) {
        // The share of the page above the view: a top at -300 on a page 1200 high gives 0.25. It
        // is negative when the page starts below the view's top.
        place.intoPage = static_cast<float>(-rect.top) / static_cast<float>(rect.bottom - rect.top);
        // Where the whole width was seen, the next view may be narrower and still begins at the left.
        if (app.view.ScrollXMax() > 0) {
            place.acrossPage =
                static_cast<float>(app.ViewWidth() / 2 - rect.left) / static_cast<float>(rect.right - rect.left);
        }
    }
    return place;
}

ChosenPage LastChosenPage() {
    const TabRecord& document = App().document;
    return {document.chosenPage, document.chosenScroll, document.scroll};
}

void ShowPlace(const DocumentPlace& place, const ChosenPage& before) {
    ApplicationState& app = App();
    if (!app.hasDocument) return;
    app.document.zoom = LimitedZoom(place.zoom * ScreenScale());
    app.document.rotation = place.rotation;
    app.document.fit = place.fit;
    // When the saved page is past the end, the last page is shown from its top, as the saved
    // shares belong to another page.
    const bool exists = place.page <= app.document.working.pageCount;
    PutPageAtTop(std::clamp(place.page, 1, std::max(app.document.working.pageCount, 1)));
    app.view.SetScrollX(0);
    if (RECT rect; exists && PageRectInView(place.page, rect)) {
        const auto into = std::lround(place.intoPage * static_cast<float>(rect.bottom - rect.top));
        // The page's top plus the saved share becomes the new top of the view: 0.25 of a page now
        // 2000 high is 500 below it.
        app.document.scroll =
            app.view.ScrollInRowOf(place.page, app.document.scroll + rect.top + static_cast<int32_t>(into));
        if (place.acrossPage) {
            const auto middle = std::lround(*place.acrossPage * static_cast<float>(rect.right - rect.left));
            app.view.SetScrollX(rect.left + static_cast<int32_t>(middle) - app.ViewWidth() / 2);
        }
    }
    // The earlier choice is put back on trial. It stands if the scroll is the one saved with it
    // and the current page is still the one asked for; otherwise the page just shown becomes the
    // chosen one.
    const int32_t page = std::exchange(app.document.chosenPage, before.page);
    app.document.chosenScroll = before.scroll;
    if (app.document.scroll != before.scrollNow || app.CurrentPage() != page) {
        app.document.chosenPage = page;
        app.document.chosenScroll = app.document.scroll;
    }
    ShowNewView();
}

// The scroll is stored with the page, so this belongs after the last scroll of a movement.
void ChoosePage(int32_t page) {
    App().document.chosenPage = page;
    App().document.chosenScroll = App().document.scroll;
    UpdateTitle();
    chrome::UpdateStatusBar();
}

void ScrollToY(int32_t y) {
    StopGliding();
    MoveToY(y);
}

void ScrollToX(int32_t x) {
    if (!App().hasDocument) return;
    App().view.SetScrollX(x);
    UpdateScrollBars();
    InvalidateDocumentArea();
}

bool ScrollWithinPage(int32_t dy) {
    ApplicationState& app = App();
    if (!app.hasDocument) return false;
    // During a glide the goal counts instead of the present position, so further steps add to it.
    const int32_t now = glideTarget.value_or(app.document.scroll), page = app.view.PageAt(now);
    const int32_t from = app.view.ScrollInRowOf(page, now), to = app.view.ScrollInRowOf(page, from + dy);
    // False tells ScrollBy that the edge has been reached and a page may be turned.
    if (to == from) return false;
    ReadPreference("smooth") ? GlideTo(to) : ScrollToY(to);
    return true;
}

// Turns pages where they are shown one at a time, or two: to the next ones from their top, and back to the foot of
// those before.
void TurnPage(int32_t direction) {
    ApplicationState& app = App();
    // While a glide is still on its way to the edge, no page is turned, so the reader sees the end
    // first.
    if (!app.hasDocument || IsContinuous(App().view.Mode()) || glideTarget) return;
    int32_t page = app.view.CurrentPage() + direction;
    if (app.view.Mode() != LayoutMode::SinglePage) {
        LayoutRow row;
        // With two pages in a row the step goes by rows, and it ends where there is no further
        // row.
        if (!app.view.GetRow(app.view.RowAt(app.document.scroll) + direction, &row)) return;
        page = row.leftPage ? row.leftPage : row.rightPage;
    }
    if (page < 1 || page > app.document.working.pageCount) return;
    GoToPage(page);
    // The largest number asks for the lowest scroll in the row, so paging back continues from the
    // foot.
    if (direction < 0) ScrollToY(app.view.ScrollInRowOf(page, INT32_MAX));
}

void ScrollBy(int32_t dy) {
    if (!ScrollWithinPage(dy)) TurnPage(dy > 0 ? 1 : -1);
}

// Takes the remaining steps at once instead of waiting for the timer. It ends because Glide clears
// the target on arrival or when a step moves nothing.
void FinishGliding() {
    while (glideTarget) Glide();
}

void ScrollByScreen(bool down) {
    ScrollBy(App().view.ScreenStep(glideTarget.value_or(App().document.scroll), down));
}

int32_t ShownZoomPercent() {
    return ZoomPercent(App().document.zoom / ScreenScale());
}

float ZoomOfShownPercent(int32_t percent) {
    return ZoomFromPercent(percent) * ScreenScale();
}

// The limits apply to the percentage shown: at 144 dpi, 10 to 800 percent means a stored zoom from
// 0.15 to 12. Rounding to whole percents lets callers compare zooms exactly.
float LimitedZoom(float zoom) {
    return ZoomFromPercent(
        ZoomPercent(std::clamp(zoom, ZoomOfShownPercent(kSmallestZoom), ZoomOfShownPercent(kLargestZoom))));
}

std::optional<float> NextZoom(int32_t direction) {
    const int32_t step = App().hasDocument ? NextZoomStep(direction) : 0;
    return step ? std::optional(ZoomOfShownPercent(step)) : std::nullopt;
}

bool CanStepZoom(int32_t direction) {
    return NextZoom(direction).has_value();
}

void SetZoom(float zoom, POINT fixed, Settle settle) {
    ApplicationState& app = App();
    if (!app.hasDocument) return;
    // A zoom set here ends the fit even if its value is the same. For this reason ZoomToFit stores
    // the fit only after its own calls.
    app.document.fit.reset();
    zoom = LimitedZoom(zoom);
    if (zoom == app.document.zoom) return;
    ChangeLayout(fixed, [&] { app.document.zoom = zoom; });
    ShowNewView();
    if (settle == Settle::Now) SettleRender();
}

void SetZoom(float zoom) {
    SetZoom(zoom, MiddleOfView());
}

void StepZoom(int32_t direction, POINT fixed) {
    if (const std::optional<float> zoom = NextZoom(direction)) SetZoom(*zoom, fixed);
}

void StepZoom(int32_t direction) {
    StepZoom(direction, MiddleOfView());
}

// Works from the page's own size and not from its present size on screen, so it can be asked
// before the layout is rebuilt. Without a document or geometry it returns the zoom unchanged.
float ZoomThatFits(int32_t page, Fit fit) {
    const ApplicationState& app = App();
    tavro::PageGeometry geometry;
    if (!app.hasDocument || !app.view.Geometry(page, &geometry)) return app.document.zoom;
    double width = geometry.Width(), height = geometry.Height();
    // At 90 and 270 degrees width and height trade places.
    if (app.document.rotation % 180) std::swap(width, height);
    const bool isFacing = HasTwoPagesInARow(app.view.Mode());
    // Uses the stage, which a panel beside the pages does not narrow, and the view itself while no
    // stage is set.
    const int32_t stage = app.document.stageWidth > 0 ? app.document.stageWidth : app.ViewWidth();
    const int32_t room = std::max(stage - kFitMarginX - (isFacing ? kFacingGap : 0), kSmallestFit);
    // A page 600 wide on a stage of 1232 has room for 1200 and gets 2. Two such pages have 1186
    // for 1200, about 0.99.
    double zoom = room / (isFacing ? 2 * width : width);
    // The lower scroll bar that leads below a panel takes no room from the page.
    const bool isCovered = stage > app.ViewWidth() && app.window.horizontalBarShown;
    const int32_t high = app.ViewHeight() + (isCovered ? GetSystemMetrics(SM_CYHSCROLL) : 0);
    // The smaller of the two zooms shows the whole page; the width alone may leave its foot out of
    // view.
    if (fit == Fit::Page) zoom = std::min(zoom, std::max(high - kFitMarginY, kSmallestFit) / height);
    return LimitedZoom(FloorZoom(static_cast<float>(zoom)));
}

void ZoomToFit(Fit fit) {
    ApplicationState& app = App();
    const int32_t page = app.CurrentPage();
    *fittedPage = IdOfPage(page);
    TakeWholeView();
    // The lower scroll bar may come or go with the first try.
    for (int tries = 0; tries < 2; ++tries) SetZoom(ZoomThatFits(page, fit), {app.ViewWidth() / 2, 0}, Settle::Later);
    RECT rect;
    if (!PageRectInView(page, rect)) return;
    if (!HasTwoPagesInARow(app.view.Mode())) {
        ScrollToX(app.view.ScrollX() + (rect.left + rect.right - app.ViewWidth()) / 2);
    }
    // Shares the vertical margin, with half of it above the page. FitAgain knows a fitted page by
    // this position.
    if (fit == Fit::Page) ScrollToY(app.view.ScrollInRowOf(page, app.document.scroll + rect.top - kFitMarginY / 2));
    // Must follow SetZoom, which clears it.
    app.document.fit = fit;
    ChoosePage(page);
    SettleRender();
}

// Works out the remembered fit for the present size of the view and keeps the reader's place. It
// requests and repaints nothing itself.
void FitAgain() {
    ApplicationState& app = App();
    if (!app.hasDocument || !app.document.fit) return;
    const int32_t page = app.CurrentPage();
    const float zoom = ZoomThatFits(FittedPage(page), *app.document.fit);
    RECT rect;
    if (zoom == app.document.zoom || !PageRectInView(page, rect)) return;
    // Noted before the layout changes: the page stood where ZoomToFit puts it, give or take a
    // pixel of rounding, and is put back there afterwards.
    const bool fillsView = app.document.fit == Fit::Page && std::abs(rect.top - kFitMarginY / 2) <= 1;
    const bool isChosen = page == app.document.chosenPage, isAtTop = app.document.scroll == 0;
    // While the mouse is pressed in the view, the point under it stays still; otherwise the middle
    // of the upper edge does.
    ChangeLayout(PressedInView().value_or(POINT{app.ViewWidth() / 2, 0}), [&] { app.document.zoom = zoom; });
    if (fillsView && PageRectInView(page, rect)) {
        app.document.scroll = app.view.ScrollInRowOf(page, app.document.scroll + rect.top - kFitMarginY / 2);
    }
    if (isAtTop && !PressedInView()) app.document.scroll = 0;  // with the gap above the first page
    // The chosen scroll follows the new layout, so that the change of size does not look like
    // scrolling away from the choice.
    if (isChosen) app.document.chosenScroll = app.document.scroll;
}

void RotateView(int32_t degrees) {
    ApplicationState& app = App();
    if (!app.hasDocument) return;
    // Taken before the layout changes, because the current page depends on it.
    const int32_t page = app.CurrentPage();
    *fittedPage = IdOfPage(page);
    TakeWholeView();
    app.document.rotation = NormalizeRotation(app.document.rotation + degrees);
    PutPageAtTop(page);
    ShowNewView();
    SettleRender();
    TellOfTurnedView();
}

void TellOfTurnedView() {
    forms::SayInPassing(ViewRotation() ? u"Only the view is turned. Rotate on the Edit tab turns the page in the file."
                                       : u"");
}

void SetPageLayout(LayoutMode mode) {
    ApplicationState& app = App();
    // Done first, so the split closes even when the mode stays the same.
    split_view::CloseSplit();
    if (mode == app.view.Mode()) return;
    const int32_t page = app.CurrentPage();
    app.view.SetLayoutMode(mode);
    if (!app.hasDocument) return;
    *fittedPage = IdOfPage(page);
    TakeWholeView();
    PutPageAtTop(page);
    ShowNewView();
    SettleRender();
}

void ToggleFullScreen() {
    WindowState& window = App().window;
    constexpr LONG_PTR kFrame = WS_CAPTION | WS_THICKFRAME | WS_SYSMENU | WS_MINIMIZEBOX | WS_MAXIMIZEBOX;
    window.fullScreen = !window.fullScreen;
    if (window.fullScreen) {
        chrome::ShowBackstage(false);
        // Saved while the window still has its normal style and place; leaving full screen
        // restores both.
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
        // Without SWP_FRAMECHANGED the window could keep the cached frame of the old style.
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
    app.view.ReportVisiblePages(app.document.scroll);  // they are rendered side by side
    std::vector<int32_t> pages;
    app.view.VisiblePages(app.document.scroll, &pages);
    for (const int32_t page : pages) {
        // One budget for the visible pages together; once it is spent, the rest are not rendered
        // here.
        const int64_t left = milliseconds - static_cast<int64_t>(base::MonotonicMilliseconds() - begin);
        RECT rect;
        if (left <= 0) break;
        if (!PageRectInView(page, rect)) continue;
        // Renders only the visible rows, counted from the page's top: a page from 200 to 1400 in a
        // view 800 high needs rows 0 to 600.
        app.store->RenderNow(page, app.document.zoom, app.document.rotation, std::max(-rect.top, 0),
                             std::min(app.ViewHeight() - rect.top, rect.bottom - rect.top), static_cast<int32_t>(left));
    }
}

void UpdateScrollBars() {
    ApplicationState& app = App();
    WindowState& window = app.window;
    // The layout can change before the bars exist.
    if (!window.verticalBar) return;
    const int32_t maximumX = app.hasDocument ? app.view.ScrollXMax() : 0;
    SetBar(window.verticalBar, app.ViewHeight(), app.hasDocument ? app.view.ScrollMax() : 0, app.document.scroll);
    SetBar(window.horizontalBar, app.ViewWidth(), maximumX, app.hasDocument ? app.view.ScrollX() : 0);
    static bool layingOut = false;  // the layout comes back here
    if (window.horizontalBarShown == (maximumX > 0) || layingOut) return;
    // Recorded before Relayout, which calls this function again. If the new layout reverses the
    // need for the bar, the flag keeps the two from calling each other without end.
    window.horizontalBarShown = maximumX > 0;
    layingOut = true;
    Relayout();
    layingOut = false;
}

}  // namespace rireriredor
