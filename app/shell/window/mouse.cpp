/*
 * Shares out mouse, wheel and scroll bar input among the tab strip, the chrome, the feature
 * packages and the pages. OnLeftDown records the press in lastPress and may start a pan or a
 * selection; OnMouseMove carries it on, and OnLeftUp ends it by following a link or running what
 * WhenClicked was given. Changes handed to AfterClick in the meantime wait in a list that EndClick
 * empties. The pressed place is also kept as a point on its page, so that a double click or a
 * panel that opens can find it again after the pages have moved.
 */
#include "app/shell/window/mouse.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>
#include <vector>

#include "app/chrome/control_input.h"
#include "app/shell/documents/tabs/tabs.h"
#include "app/shell/feature_hooks.h"
#include "app/shell/navigation/links.h"
#include "app/shell/navigation/navigation.h"
#include "app/shell/navigation/selection.h"
#include "app/shell/navigation/view_mapping.h"
#include "app/shell/services/reading_aids.h"
#include "app/shell/settings/preferences.h"
#include "app/shell/state.h"
#include "app/shell/window/bands.h"
#include "app/shell/window/context_menus.h"
#include "app/shell/window/keyboard.h"
#include "app/shell/window/tab_strip.h"
#include "app/shell/window/timers.h"
#include "app/shell/window/window_chrome.h"
#include "engine/api/geometry.h"
#include "platform/ui/controls.h"
#include "platform/ui/mouse.h"

namespace rireriredor {
namespace {

constexpr int kClickTolerance = 2;
constexpr int kLineHeight = 16, kLineStep = 60, kDoubleClickReach = 8, kRoomBeside = 60;  // at 96 dpi
constexpr UINT kEdgeMilliseconds = 30;

// The larger of the two distances counts, not their sum: where HitReach gives 2, a release 2 right
// and 2 down is still a click, and one 3 to the right is not.
bool IsClick(POINT pressed, int x, int y) {
    return std::max(std::abs(x - pressed.x), std::abs(y - pressed.y)) <= HitReach(kClickTolerance);
}

// The last left press. `at` is a client position and stays put when the pages scroll; `onPage`
// goes with its page and is empty when the press missed the pages. `tab` tells whether that page
// still belongs to the tab in front.
struct {
    POINT at;
    std::optional<PagePoint> onPage;
    uint64_t tab = 0;
    bool isOfChrome = false;  // then its release is, too
} lastPress;

// While an object of this class lives, what comes is for the press: until its release has been answered.
class AnswerToPress {
  public:
    // A count and not a flag, because answers nest: OnDoubleClick holds one object while it calls
    // OnLeftDown, which makes another.
    AnswerToPress() { ++count; }
    ~AnswerToPress() { --count; }
    AnswerToPress(const AnswerToPress&) = delete;
    static bool IsUnderWay() { return count > 0; }

  private:
    static inline int count = 0;
};

std::vector<std::function<void()>> afterClick;
std::function<void()> clickAnswer;

// The list is emptied before its changes run, so one that calls AfterClick adds to a fresh list
// and does not disturb this loop.
void EndClick() {
    for (const auto& change : std::exchange(afterClick, {})) change();
}

// Where the pages were pressed. Nothing when that was in another tab, which a click may have opened or closed.
std::optional<PagePoint> PressedOnPage() {
    return lastPress.tab == TabSerial() ? lastPress.onPage : std::nullopt;
}

// Where a point on a page is now, in client pixels after all scrolling since. Nothing when there
// is no point or its page has no mapping.
std::optional<POINT> PlaceNow(const std::optional<PagePoint>& point) {
    const auto mapping = point ? ClientMapping(point->page) : std::nullopt;
    if (!mapping) return std::nullopt;
    const tavro::Point now = mapping->ToView(tavro::Point{point->x, point->y});
    return POINT{static_cast<LONG>(std::lround(now.x)), static_cast<LONG>(std::lround(now.y))};
}

// The first click of a double click may open a panel, which moves the pages. The second still means the same place.
POINT PlaceOfFirstClick(int x, int y) {
    const bool isSecond =
        std::max(std::abs(x - lastPress.at.x), std::abs(y - lastPress.at.y)) <= Scaled(kDoubleClickReach);
    return (isSecond ? PlaceNow(PressedOnPage()) : std::nullopt).value_or(POINT{x, y});
}

bool FollowLinkAt(int x, int y) {
    const LinkSpot* link = LinkAt(x, y);
    if (link) FollowLink(link->target, link->top);
    return link;
}

// Reckons from where the pan began and not from the last move, so rounding and limits don't add
// up. Begun at y 400 with scroll 1000, a pointer at 350 gives 1050.
void Pan(int x, int y) {
    const PointerState& pointer = App().pointer;
    ScrollToY(pointer.panStartScroll + pointer.panStart.y - y);
    if (App().view.ScrollXMax() > 0) ScrollToX(pointer.panStartScrollX + pointer.panStart.x - x);
}

Timer edgeTimer;

// While a selection is dragged beyond the edge of the view the pages come along, the faster the further out it is.
void ScrollAtEdge() {
    // Runs on edgeTimer and stops it once the selection is over, so whatever ends a drag needs
    // only to clear `selecting`. Each turn scrolls by the distance outside: with the bottom at 800
    // and the pointer at 850, by 50. A direction in which the pointer is still within the area
    // adds 0.
    const ApplicationState& app = App();
    if (!app.selection.selecting) return edgeTimer.Stop();
    const POINT at = PointerInWindow();
    const RECT& area = app.window.documentArea;
    if (IsInDocumentArea(at.x, at.y)) return;
    ScrollToY(app.document.scroll + at.y - std::clamp(at.y, area.top, area.bottom));
    ScrollToX(app.view.ScrollX() + at.x - std::clamp(at.x, area.left, area.right));
    MoveSelection(at.x, at.y);
}

// What a panel covers that has come over a pressed place: the pages give way by as much, so that what stood round the
// place is in view with it. Answers how far.
int Uncover(int x, int covered) {
    const RECT area = DocumentArea();
    if (covered <= 0 || x < area.right || x >= area.right + covered) return 0;
    const int before = App().view.ScrollX();
    // Scrolls by the panel's width, but by less where the place would come nearer than kRoomBeside
    // to the left edge. At 96 dpi with the area from 0 to 150 and 300 covered, x 200 scrolls by
    // 140 and lands at 60. The scroll is read back because ScrollToX may stop short.
    ScrollToX(before + std::min<int>(covered, x - area.left - Scaled(kRoomBeside)));
    return App().view.ScrollX() - before;
}

}  // namespace

// Puts a change off until EndClick when a press, double click or release is being answered, so
// that it can't move things under the click. Otherwise it runs at once.
void AfterClick(std::function<void()> change) {
    AnswerToPress::IsUnderWay() ? afterClick.push_back(std::move(change)) : change();
}

// Holds one answer, and a later call replaces it. OnLeftDown clears it first, so it has to be set
// while the press is answered or after. OnLeftUp drops it when the pointer has moved too far or a
// link was followed.
void WhenClicked(std::function<void()> answer) {
    clickAnswer = std::move(answer);
}

// Moves the remembered press along with something dragged, so that the release and a second click
// are measured from the new place. Off the pages the old place stays.
void DragPressedPlace(POINT to) {
    const std::optional<PagePoint> place = PagePointAt(to.x, to.y);
    if (!place) return;  // beside the pages
    lastPress.at = to;
    lastPress.onPage = place;
}

int ArrowStep() {
    return Scaled(kLineStep);
}

// The distance for one notch. A preference of 0 means the system's setting: 3 lines give 3 * 16 =
// 48 pixels at 96 dpi, and WHEEL_PAGESCROLL gives the whole pageLength.
int NotchPixels(int pageLength) {
    auto lines = static_cast<UINT>(PreferredWheelLines());
    if (!lines) SystemParametersInfoW(SPI_GETWHEELSCROLLLINES, 0, &lines, 0);
    return lines == WHEEL_PAGESCROLL ? pageLength : static_cast<int>(lines) * Scaled(kLineHeight);
}

std::optional<POINT> PressedInView() {
    if (!AnswerToPress::IsUnderWay() || !PressedOnPage()) return std::nullopt;
    return POINT{lastPress.at.x - DocumentArea().left, lastPress.at.y - DocumentArea().top};
}

void RevealPressedPlace(int covered) {
    std::optional<POINT> place = PressedInView() ? PlaceNow(PressedOnPage()) : std::nullopt;
    const RECT area = DocumentArea();
    // In a view no wider than two arrow steps, a place set one step inside one edge would lie at
    // or beyond the other.
    if (!place || area.right - area.left <= 2 * ArrowStep()) return;
    // No panel moves a place by more than a view: the answer has led elsewhere, as a link does.
    const LONG height = area.bottom - area.top;
    if (place->y < area.top - height || place->y >= area.bottom + height) return;
    // `place` was worked out before Uncover scrolled, so what it scrolled by is taken off before
    // the edges are looked at.
    place->x -= Uncover(place->x, covered);
    // How far to scroll so that a place outside comes to lie one arrow step inside; 0 when it is
    // in view. With edges 100 and 700 and a step of 60, a place at 740 gives 100 and lands at 640.
    const auto beyond = [](LONG at, LONG from, LONG to) {
        return at < from ? at - from - ArrowStep() : at >= to ? at - to + ArrowStep() : 0;
    };
    if (const LONG x = beyond(place->x, area.left, area.right)) ScrollToX(App().view.ScrollX() + x);
    if (const LONG y = beyond(place->y, area.top, area.bottom)) ScrollToY(App().document.scroll + y);
}

void OnMouseMove(const MouseInput& mouse) {
    ApplicationState& app = App();
    const auto [x, y] = mouse.at;
    if (chrome::IsDragging()) return chrome::OnMouseMove(x, y);
    if (app.pointer.panning) return Pan(x, y);
    if (app.selection.selecting) {
        // A hand that shakes within the click tolerance starts no selection, so OnLeftUp finds
        // none shown and can still follow a link. Once one is shown, small moves count too.
        if (app.selection.shown || !IsClick(app.selection.pressed, x, y)) MoveSelection(x, y);
        return;
    }
    if (!mouse.pressed) EndClick();  // the release went elsewhere
    TRACKMOUSEEVENT track;
    track.dwFlags = TME_LEAVE;
    track.hwndTrack = app.window.main;
    TrackMouseEvent(&track);
    if (features::OnMouse(mouse)) return;
    bool onClose = false;
    HoverTab(TabHitTest(x, y, onClose));
    chrome::OnMouseMove(x, y);
}

void OnLeftDown(const MouseInput& mouse) {
    const AnswerToPress answer;
    // Runs what an earlier click left behind when its release never came. That may move the pages,
    // so it has to come before the place is recorded below.
    EndClick();
    ApplicationState& app = App();
    const auto [x, y] = mouse.at;
    clickAnswer = nullptr;
    if (IsInDocumentArea(x, y)) ScrollToY(app.document.scroll);  // ends smooth scrolling: the pressed place stays there
    lastPress = {{x, y}, IsInDocumentArea(x, y) ? PagePointAt(x, y) : std::nullopt, TabSerial()};
    FocusPages();
    ForgetTypedPage();
    // The serial above was taken before this line, so if the click changes tabs, PressedOnPage
    // gives nothing instead of a place in the wrong document.
    lastPress.isOfChrome = ClickTabStrip(x, y) || chrome::OnLeftDown(x, y);
    if (lastPress.isOfChrome) return PassKeyboardOn(app.window.main);
    LeaveTyping();
    if (!app.hasDocument || !PtInRect(&app.window.pagesAndRulers, {x, y})) return;
    if (!IsInDocumentArea(x, y)) return reading_aids::OnRulerDown(x, y);
    if (!features::OnMouse(mouse)) BeginPageDrag(x, y);
}

void BeginPageDrag(int x, int y) {
    ApplicationState& app = App();
    if (!app.pointer.handMode) return BeginTextDrag(x, y);
    // Capture brings the release here even when it happens outside the window. The flag is set
    // after it, since OnCaptureLost would clear one that was set before.
    SetCapture(app.window.main);
    ClearSelection();
    app.pointer.panning = true;
    app.pointer.panStart = {x, y};
    app.pointer.panStartScroll = app.document.scroll;
    app.pointer.panStartScrollX = app.view.ScrollX();
}

void BeginTextDrag(int x, int y) {
    SetCapture(App().window.main);
    edgeTimer.Start(kEdgeMilliseconds, ScrollAtEdge);
    BeginSelection(x, y);
}

// GetMessageTime wraps round after about 49.7 days. Unsigned differences between two of these
// values stay right across the wrap.
uint32_t InputMilliseconds() {
    return GetMessageTime();
}

void OnDoubleClick(const MouseInput& mouse) {
    const AnswerToPress answer;
    const auto [x, y] = mouse.at;
    MouseInput meant = mouse;
    // The packages get the place the first click meant. If a panel has since moved the pages 300
    // to the left, a second click at 600 is handed on as 300.
    meant.at = PlaceOfFirstClick(x, y);
    if (IsInDocumentArea(meant.at.x, meant.at.y) && features::OnMouse(meant)) return;
    const bool pagesMoved = std::max(std::abs(meant.at.x - x), std::abs(meant.at.y - y)) > Scaled(kDoubleClickReach);
    // The pointer is now over something else than what was clicked first, so a plain press here
    // would hit the wrong place.
    if (pagesMoved) return;
    MouseInput press = mouse;
    press.action = MouseAction::Press;
    OnLeftDown(press);
}

void OnLeftUp(const MouseInput& mouse) {
    const AnswerToPress answer;
    ApplicationState& app = App();
    const auto [x, y] = mouse.at;
    // Taken out before anything else runs, so that it is called once at most and an answer set
    // meanwhile is not lost.
    const auto answerToClick = std::exchange(clickAnswer, nullptr);
    const bool isClick = IsClick(lastPress.at, x, y);
    bool isLink = false;
    // The flags are read and cleared before ReleaseCapture, which sends WM_CAPTURECHANGED at once:
    // OnCaptureLost clears them as well, and the kind of drag would be forgotten.
    if (std::exchange(app.pointer.panning, false)) {
        ReleaseCapture();
        isLink = isClick && FollowLinkAt(x, y);
    } else if (std::exchange(app.selection.selecting, false)) {
        ReleaseCapture();
        if (features::IsToolActive()) {
            features::OnMouse(mouse);
        } else if (!app.selection.shown) {
            isLink = FollowLinkAt(x, y);
        }
    } else if (std::exchange(lastPress.isOfChrome, false) || !features::OnMouse(mouse)) {
        chrome::OnLeftUp(x, y);
        LetMouseGo();
    }
    // Comes after the link has been looked up at the pointer, because the waiting changes may move
    // the pages.
    EndClick();
    if (answerToClick && isClick && !isLink) answerToClick();
}

// Selected text goes before the packages: over the document its menu opens without asking them.
// Returns whether something took the click.
bool OnRightClick(const MouseInput& mouse) {
    const auto [x, y] = mouse.at;
    const bool inDocument = IsInDocumentArea(x, y);
    if (inDocument && !App().selection.lines.empty()) {
        ShowTextMenu(x, y);
        return true;
    }
    if (features::OnMouse(mouse)) return true;
    if (inDocument) reading_aids::ShowViewContextMenu(x, y);
    return inDocument;
}

// Ends a drag without following a link or running the click's answer. Text selected so far stays,
// and edgeTimer stops itself on its next turn.
void OnCaptureLost() {
    App().pointer.panning = App().selection.selecting = false;
    chrome::OnCaptureLost();
    features::OnCaptureLost();
}

void OnMouseLeave() {
    HoverTab(-1);
    chrome::OnMouseLeave();
}

void OnWheel(const MouseInput& mouse) {
    ApplicationState& app = App();
    const auto [x, y] = mouse.at;
    const int delta = mouse.wheel;
    if (TurnWheelOverTabs(x, y, delta) || chrome::OnWheel(x, y, delta) || !app.hasDocument) return;
    if (IsInDocumentArea(x, y) && features::OnMouse(mouse)) return;
    if (mouse.control) {
        const int notches = app.pointer.zoomWheel.Notches(delta);
        if (notches)
            StepZoom(notches < 0 ? 1 : -1, {x - app.window.documentArea.left, y - app.window.documentArea.top});
    } else if (mouse.shift && app.view.ScrollXMax() > 0) {
        // OnHorizontalWheel turns the sign round again, so the wheel's own delta arrives at the
        // pixels. Windows counts a tilt to the right as positive but a turn towards the user as
        // negative.
        OnHorizontalWheel(-delta);
    } else {
        app.pointer.wheel.Scroll(delta, NotchPixels(app.ViewHeight()), ScrollWithinPage, TurnPage);
    }
}

void OnHorizontalWheel(int delta) {
    ApplicationState& app = App();
    if (!app.hasDocument || app.view.ScrollXMax() <= 0) return;
    const int pixels = app.pointer.horizontalWheel.Pixels(-delta, NotchPixels(app.ViewWidth()));
    if (pixels) ScrollToX(app.view.ScrollX() + pixels);
}

// Serves both bars and works out a target from the bar's own position: at 1000 with a view 700
// high, SB_PAGEDOWN gives 1700 and SB_PAGEUP 300. Codes not listed, such as SB_ENDSCROLL, scroll
// nothing.
void OnScrollBar(int code, HWND bar) {
    ApplicationState& app = App();
    const bool vertical = bar == app.window.verticalBar;
    if (!app.hasDocument || (!vertical && bar != app.window.horizontalBar)) return;
    SetFocus(app.window.main);
    SCROLLINFO info;
    info.fMask = SIF_POS | SIF_TRACKPOS;
    GetScrollInfo(bar, SB_CTL, &info);
    const int page = vertical ? app.ViewHeight() : app.ViewWidth();
    int target = info.nPos;
    switch (code) {
        case SB_LINEUP:
        case SB_LINEDOWN:
            target += ArrowStep() * (code == SB_LINEDOWN ? 1 : -1);
            break;
        case SB_PAGEUP:
        case SB_PAGEDOWN:
            target += code == SB_PAGEDOWN ? page : -page;
            break;
        case SB_TOP:
            target = 0;
            break;
        case SB_BOTTOM:
            // The far end is left to ScrollToY or ScrollToX to limit.
            target = INT32_MAX;
            break;
        case SB_THUMBPOSITION:
        case SB_THUMBTRACK:
            // Read from the bar because the scroll message itself carries only 16 bits of the
            // position, too few for a long document.
            target = info.nTrackPos;
            break;
        default:
            return;
    }
    if (vertical) {
        ScrollToY(target);
    } else {
        ScrollToX(target);
    }
}

// The chrome chooses first, then the packages, then the pages. Returns false, with no cursor set,
// when the pointer is outside the document and the chrome has no wish.
bool OnSetCursor() {
    const ApplicationState& app = App();
    const POINT at = PointerInWindow();
    std::optional<Cursor> cursor = chrome::CursorAt(at.x, at.y);
    if (!cursor) {
        if (!app.hasDocument || !IsInDocumentArea(at.x, at.y)) return false;
        cursor = features::CursorAt(at);
    }
    if (!cursor) {
        // Links are not looked up while text is being selected, so the text cursor doesn't flicker
        // as the drag crosses them.
        const bool overLink = !app.selection.selecting && LinkTargetAt(at.x, at.y) > 0;
        cursor = app.pointer.panning    ? Cursor::Grabbing
                 : overLink             ? Cursor::Link
                 : app.pointer.handMode ? Cursor::Hand
                                        : Cursor::Text;
    }
    ShowCursor(*cursor);
    return true;
}

}  // namespace rireriredor
