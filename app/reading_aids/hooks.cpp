/*
 * Binds the viewing aids to the window: rulers, marquee, loupe, automatic scrolling, tints, text
 * views, read mode, view history and the start page. The aids do their own work; this code decides
 * which of them gets a key or a mouse event first, in what order they paint, and when they end.
 * They live together in `state`, from Init until onDestroy. Commands, hooks and the functions
 * offered to other packages look it up at each call. A change of document ends the fleeting aids
 * at once, while the loss of the last one is handled later.
 */
#include "app/reading_aids/hooks.h"

#include <optional>
#include <utility>

#include "app/chrome/command_names.h"
#include "app/reading_aids/magnifying/loupe.h"
#include "app/reading_aids/magnifying/zooming.h"
#include "app/reading_aids/measuring/rulers.h"
#include "app/reading_aids/reading/read_mode.h"
#include "app/reading_aids/reading/reading_aids.h"
#include "app/reading_aids/start_page.h"
#include "app/reading_aids/text/reflow_view.h"
#include "app/reading_aids/text/text_viewer.h"
#include "app/rendering/document_view.h"
#include "app/shell/services/reading_aids.h"
#include "app/shell/window/window_chrome.h"
#include "engine/api/render.h"

namespace rireriredor::reading_aids {
namespace {

// About 30 ticks a second.
constexpr uint32_t kViewTickMilliseconds = 33;

// The two settings are on by default, and the history is kept for each tab, so going back never
// leads into another tab's document.
struct ViewPackageState {
    Setting lineWeights{u"view.lineWeights", 1}, startPageShown{u"view.startPage", 1};
    Rulers rulers;
    Marquee marquee;
    AutoScroll autoScroll;
    PageTint tint;
    StatusBarAutoHide autoHide;
    PerTab<ViewHistory> history;
    DocumentWatch document;
    Timer ticks;  // of the loupe and of scrolling
    Loupe loupe;
    ReadBar readBar;
    StartPage startPage;
    // At most one of the text views exists, and only while it is shown.
    std::optional<ReflowView> reflow;
    std::optional<TextViewer> textViewer;
};

std::optional<ViewPackageState> state;

bool IsMagnifying() {
    return state->loupe.CurrentMode() != Loupe::Mode::Off;
}

// Loupe and scrolling share one timer, so neither may stop it while the other still runs. The tick
// also checks for itself, which covers scrolling that ended by `running` being cleared directly.
void UpdateViewTimer() {
    if (!state->autoScroll.running && !IsMagnifying()) return state->ticks.Stop();
    state->ticks.Start(kViewTickMilliseconds, [] {
        if (state->autoScroll.running) state->autoScroll.Step();
        if (IsMagnifying()) state->loupe.Tick();
        if (!state->autoScroll.running && !IsMagnifying()) state->ticks.Stop();
    });
}

void SetAutoScroll(bool running) {
    state->autoScroll.running = running;
    UpdateViewTimer();
}

// Asking for the mode that is already on turns it off, which makes the commands toggles. Asking
// for Off is harmless at any time, since Off stays Off.
void SetLoupeMode(Loupe::Mode mode) {
    state->loupe.SetMode(mode == state->loupe.CurrentMode() ? Loupe::Mode::Off : mode);
    UpdateViewTimer();
}

// Returns whether there was a view to close, by which Escape knows if the key was used up.
bool CloseTextViews() {
    if (!state->reflow && !state->textViewer) return false;
    state->reflow.reset();
    state->textViewer.reset();
    FocusPages();
    InvalidateWindow();
    return true;
}

// Shows one text view in place of the other, or closes it if it was the one shown.
template <class TextView>
void ToggleTextView(std::optional<TextView>& view, void (*fill)(TextView&)) {
    // Remembered first, because CloseTextViews empties `view` as well, whichever of the two it is.
    const bool wasShown = view.has_value();
    CloseTextViews();
    if (wasShown) return;
    view.emplace().Place(DocumentAreaWithScrollBars());
    fill(*view);
    view->TakeFocus();
}

void ApplyLineWeights() {
    if (!HasDocument()) return;
    // The setting and the flag are opposites: with line weights on, kRenderThinLines is cleared,
    // otherwise it is set, and the other flags stay as they are. The flags belong to the
    // document's store, so another document needs them set anew.
    PageStore& store = *View().Store();
    store.SetRenderFlags((store.RenderFlags() & ~tavro::kRenderThinLines) |
                         (state->lineWeights.IsOn() ? 0 : tavro::kRenderThinLines));
}

void ToggleLineWeights() {
    state->lineWeights.Toggle();
    ApplyLineWeights();
    SettleRender();
    InvalidateWindow();
}

void UpdateStartPage() {
    state->startPage.Show(!HasDocument() && state->startPageShown.IsOn());
}

void ShowFromHistory(DocumentPlace place) {
    // The rotation of the moment wins over the remembered one, so going back or forward does not
    // turn the pages.
    place.rotation = ViewRotation();
    ShowPlace(place);
    SettleRender();
}

void ShowContextMenu(int x, int y) {
    PopupMenu menu;
    menu.Command(cmd::kViewRulers).Command(cmd::kViewGuides).Command(cmd::kViewCursorCoord);
    state->rulers.AddUnitRows(menu);
    menu.Line()
        .Add(chrome::IsSidebarShown() ? u"Hide Navigation Panels" : u"Show Navigation Panels",
             [] { RunCommand(cmd::kNavigationPanels); })
        .KeyOf(cmd::kNavigationPanels);
    menu.Show(MainWindow(), {x, y});
}

// The rulers are asked only when the marquee had no drag to cancel.
bool CancelDrags() {
    return state->marquee.CancelDrag() || state->rulers.CancelDrag();
}

// Ends one aid, the most fleeting first.
bool OnEscape() {
    if (CancelDrags()) return true;
    if (state->autoScroll.running) {
        SetAutoScroll(false);
    } else if (IsMagnifying()) {
        SetLoupeMode(Loupe::Mode::Off);
    } else {
        // Each press ends just one of these: with the marquee on in read mode over a text view,
        // the first turns the marquee off, the second closes the view and the third leaves read
        // mode. False lets the key go on to others.
        return std::exchange(state->marquee.on, false) || CloseTextViews() || state->readBar.LeaveReadMode();
    }
    return true;
}

bool OnKey(const KeyPress& press) {
    if (press.key == kKeyEscape) return OnEscape();
    // Keys held with Control are left to others, but Escape works either way.
    return !press.control && (state->autoScroll.OnKey(press.key) || state->loupe.ZoomByKey(press.key));
}

// The first aid to return true takes the event. On a press the rulers come before the loupe and
// the marquee, so a guide or ruler can still be grabbed while another aid is on.
bool OnMouse(const MouseInput& mouse) {
    if (!HasDocument()) return false;
    const POINT point = mouse.at;
    switch (mouse.action) {
        case MouseAction::Move:
            // The loupe follows the pointer whoever takes the move, so its call stands outside the
            // chain.
            state->loupe.OnMove(point);
            return state->rulers.OnMove(point) || state->marquee.OnMove(point);
        case MouseAction::Press:
            return state->rulers.OnLeftDown(point) || state->loupe.OnLeftDown(point) ||
                   state->marquee.OnLeftDown(point);
        case MouseAction::Release:
            return state->marquee.OnLeftUp(point) || state->rulers.OnLeftUp(point);
        case MouseAction::RightClick:
            return state->marquee.CancelDrag();
        default:
            return false;
    }
}

// The counterpart of OnMouse for a pane, with fewer takers: presses skip the rulers, moves skip
// the marquee, and other actions are not taken.
bool OverPane(const MouseInput& mouse) {
    const POINT point = mouse.at;
    if (mouse.action == MouseAction::Press) return state->loupe.OnLeftDown(point) || state->marquee.OnLeftDown(point);
    if (mouse.action != MouseAction::Move) return false;
    state->loupe.OnMove(point);
    return state->rulers.OnMove(point);
}

void PaintOverlay(const Painter& painter) {
    const RECT area = DocumentArea();
    for (const int32_t page : VisiblePages()) {
        // A page without a rectangle, or one outside the document area, gives an empty
        // intersection and is not tinted.
        if (RECT shown = PageRectInClient(page).value_or(RECT()); IntersectRect(&shown, &shown, &area))
            state->tint.Paint(painter, shown);
    }
    // Later calls cover earlier ones: guides lie over the tint, the marquee over the guides, and
    // the rulers with the coordinate on top.
    state->rulers.PaintGuides(painter);
    state->marquee.Paint(painter);
    state->rulers.PaintRulers(painter);
    state->rulers.PaintCursorCoordinate(painter);
    // Whatever changes the pages or moves them paints them.
    state->loupe.MarkDirty();
    state->readBar.Repaint();
}

void OnLayout() {
    // The rulers claim their bands before the text views are placed by the document area.
    state->rulers.ReserveBands();
    if (state->reflow) state->reflow->Place(DocumentAreaWithScrollBars());
    if (state->textViewer) state->textViewer->Place(DocumentAreaWithScrollBars());
    state->readBar.FollowWindow();
    state->loupe.LayOut();
    UpdateStartPage();
}

// A place counts once one has rested there, which nothing else tells the buttons.
void WatchPlace() {
    ViewHistory& history = *state->history;
    // Taken before Watch, so that the window is repainted only when one of the two buttons has to
    // change, not at every tick.
    const bool couldGoBack = history.CanGoBack(), couldGoForward = history.CanGoForward();
    history.Watch(CurrentPlace());
    if (history.CanGoBack() != couldGoBack || history.CanGoForward() != couldGoForward) InvalidateWindow();
}

void OnTimer() {
    if (HasDocument()) WatchPlace();
    if (HasDocument() && state->reflow) state->reflow->FollowView();
    state->autoHide.Tick();
}

// Runs later, when the last document is really gone: between two tabs, and while a file is opened anew, there is none
// for a moment.
void OnLastDocumentGone() {
    if (HasDocument()) return;
    state->readBar.LeaveReadMode();
    CloseTextViews();
    // Besides placing the aids again, this brings up the start page if its setting is on, now that
    // the text views no longer cover the area.
    OnLayout();
}

void OnDocChanged() {
    if (state->document.Changed()) {
        CancelDrags();
        // Cleared directly, as the SetLoupeMode below brings the shared timer up to date for both.
        state->autoScroll.running = false;
        SetLoupeMode(Loupe::Mode::Off);
        ApplyLineWeights();
    }
    if (!HasDocument()) return RunLater(OnLastDocumentGone);
    // An open text view survives a change of document and is filled anew, also after a mere edit.
    if (state->reflow) state->reflow->Reload();
    if (state->textViewer) state->textViewer->FillTextViewer();
    UpdateStartPage();
}

// The state has to exist before anything is offered, because nearly all of these functions use it
// without a test.
void Init() {
    state.emplace();
    ShowViewContextMenu.Offer(ShowContextMenu);
    OnRulerDown.Offer([](int x, int y) { state->rulers.OnLeftDown({x, y}); });
    TintPage.Offer([](const Painter& painter, const RECT& page) { state->tint.Paint(painter, page); });
    ColourOnPage.Offer([](COLORREF colour) { return state->tint.Shown(colour); });
    HasTint.Offer([] { return state->tint.IsOn(); });
    TakeTintOff.Offer([] { state->tint.TakeOff(); });
    OnLinkFollowed.Offer([](const DocumentPlace& place) { state->history->Leave(place); });
    ReflowedParagraphs.Offer(ParagraphsOf);
    UncoverPages.Offer([] { CloseTextViews(); });
    StopHidingStatusBar.Offer([] { state->autoHide.TakeOff(); });
    OnPaneMouse.Offer(OverPane);
    PaintOverPane.Offer([](const Painter& painter, POINT corner) {
        state->marquee.Paint(painter, corner);
        state->rulers.PaintCursorCoordinate(painter, corner);
        state->loupe.MarkDirty();
    });
}

// The mark beside the command shows the active mode, and running the marked command again switches
// it off.
PackageCommand LoupeCommand(int32_t command, Loupe::Mode mode) {
    return {command, [mode] { SetLoupeMode(mode); }, HasDocument,
            [mode] { return state->loupe.CurrentMode() == mode; }};
}

PackageCommand TintCommand(int32_t command, PageTint::Tint tint) {
    return {command, [tint] { state->tint.Toggle(tint); }, Always, [tint] { return state->tint.IsChosen(tint); }};
}

// Takes a pointer to a member rather than to the setting itself, so a command can be built while
// there is no state, and one toggle serves several settings.
PackageCommand OverlayCommand(int32_t command, Setting Rulers::*setting, std::function<bool()> enabled) {
    const auto toggle = [setting] {
        (state->rulers.*setting).Toggle();
        InvalidateDocumentArea();
    };
    return {command, toggle, std::move(enabled), [setting] { return (state->rulers.*setting).IsOn(); }};
}

void ToggleReadMode() {
    // LeaveReadMode returns false when there was no read mode to leave, and only then is it
    // entered.
    if (!state->readBar.LeaveReadMode()) state->readBar.EnterReadMode();
}

// Serves as the deselectAll hook too, so it has to be harmless when the marquee is already off.
void EndMarquee() {
    state->marquee.CancelDrag();
    state->marquee.on = false;
}

void ToggleMarquee() {
    if (state->marquee.on) return EndMarquee();
    features::DeselectAll();  // another tool would take the mouse first
    // Set after DeselectAll: EndMarquee is this package's own deselectAll hook and would clear it
    // again.
    state->marquee.on = true;
}

void ToggleStartPage() {
    state->startPageShown.Toggle();
    UpdateStartPage();
}

// Called from Hooks, whose result is what carries Init, so `state` may be used inside the lambdas
// but not while the list is built. Guides can be switched only while the rulers are shown. Back is
// given the current place, whereas Forward needs none.
std::vector<PackageCommand> Commands() {
    return {
        {cmd::kViewReadMode, ToggleReadMode, HasDocument, [] { return state->readBar.IsShown(); }},
        {cmd::kViewReflow, [] { ToggleTextView<ReflowView>(state->reflow, [](ReflowView& view) { view.Reload(); }); },
         HasDocument, [] { return state->reflow.has_value(); }},
        {cmd::kViewTextViewer,
         [] { ToggleTextView<TextViewer>(state->textViewer, [](TextViewer& view) { view.FillTextViewer(); }); },
         HasDocument, [] { return state->textViewer.has_value(); }},
        {cmd::kViewAutoScroll, [] { SetAutoScroll(!state->autoScroll.running); }, HasDocument,
         [] { return state->autoScroll.running; }},
        {cmd::kViewMarquee, ToggleMarquee, HasDocument, [] { return state->marquee.on; }},
        LoupeCommand(cmd::kViewLoupe, Loupe::Mode::Loupe),
        LoupeCommand(cmd::kViewMagnifier, Loupe::Mode::Magnifier),
        {cmd::kViewWordCount, ShowWordCount},
        {cmd::kViewRulers, [] { state->rulers.Toggle(); }, HasDocument, [] { return state->rulers.shown.IsOn(); }},
        OverlayCommand(cmd::kViewGuides, &Rulers::guidesShown,
                       [] { return HasDocument() && state->rulers.shown.IsOn(); }),
        OverlayCommand(cmd::kViewCursorCoord, &Rulers::coordinateShown, HasDocument),
        {cmd::kViewLineWeights, ToggleLineWeights, Always, [] { return state->lineWeights.IsOn(); }},
        TintCommand(cmd::kViewEyeComfort, PageTint::EyeComfort),
        TintCommand(cmd::kViewSepia, PageTint::Sepia),
        {cmd::kViewStartPage, ToggleStartPage, Always, [] { return state->startPageShown.IsOn(); }},
        {cmd::kViewFitVisible, FitVisible},
        {cmd::kViewPrevView, [] { ShowFromHistory(state->history->Back(CurrentPlace())); },
         [] { return HasDocument() && state->history->CanGoBack(); }},
        {cmd::kViewNextView, [] { ShowFromHistory(state->history->Forward()); },
         [] { return HasDocument() && state->history->CanGoForward(); }},
        {cmd::kViewStatusBarAutoHide, [] { state->autoHide.Toggle(); }, Always, [] { return state->autoHide.IsOn(); }},
    };
}

}  // namespace

// Of all the aids only the marquee counts as a tool, so isToolActive and deselectAll concern it
// alone. Losing the mouse capture cancels a drag but leaves the marquee on for the next one.
FeatureHooks Hooks() {
    return {
        .name = "reading_aids",
        .commands = Commands(),
        .init = Init,
        .onDocChanged = OnDocChanged,
        .onLayout = OnLayout,
        .onThemeChanged =
            [] {
                UpdateStartPage();
                if (state->reflow) state->reflow->Repaint();
            },
        .onTimer = OnTimer,
        .paintOverlay = PaintOverlay,
        .onDestroy = [] { state.reset(); },
        .onKey = OnKey,
        .onMouse = OnMouse,
        .onCaptureLost = [] { CancelDrags(); },
        .isToolActive = [] { return state->marquee.on; },
        .deselectAll = EndMarquee,
    };
}

}  // namespace rireriredor::reading_aids
