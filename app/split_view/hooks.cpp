/*
 * Offers the facing layouts and the split views as commands and keeps the panes in step with the
 * document. The chosen split outlives the panes: ShowSplit builds them anew from it when a
 * document is there, and OnDestroy forgets both. Init lets the rest of the shell find the pane at
 * a point, close the split and tell of rendered pages. Keys go to the pane under the pointer
 * first, then to the main view.
 */
#include "app/split_view/hooks.h"

#include <algorithm>
#include <memory>

#include "app/chrome/command_names.h"
#include "app/rendering/document_view.h"
#include "app/shell/documents/tabs/held_work.h"
#include "app/shell/services/reading_aids.h"
#include "app/shell/services/split_view.h"
#include "app/shell/settings/settings.h"
#include "app/split_view/split_view.h"
#include "app/split_view/spreads.h"

namespace rireriredor::split_view {
namespace {

constexpr char16_t kCoverSetting[] = u"LayoutSeparateCover";

// The split stays chosen while tabs come and go; its panes are there while a document is shown.
Split split = Split::None;
SplitRatios ratios;
std::unique_ptr<SplitView> panes;

void ShowSplit() {
    // The old panes go before new ones are built, so two sets don't exist together; without a
    // split or a document it stays at that.
    panes.reset();
    if (split == Split::None || !HasDocument()) return;
    panes = std::make_unique<SplitView>(split, ratios);
    panes->LayOut();
}

// Choosing the split that is shown closes it.
void SetSplit(Split mode) {
    LayoutLog("SetSplit(%d) was %d open=%d", static_cast<int>(mode), static_cast<int>(split), HasDocument());
    split = mode == split ? Split::None : mode;
    reading_aids::UncoverPages();
    ShowSplit();
}

PackageCommand SplitCommand(int32_t command, Split mode) {
    // split is read at each call, not when the command is made, so the mark follows the choice.
    return {command, [mode] { SetSplit(mode); }, HasDocument, [mode] { return split == mode; }};
}

bool HasSeparateCover() {
    return ReadSettingBool(kCoverSetting, false);
}

bool IsFacing() {
    return HasDocument() && ShowsOneSpread(View().Mode());
}

bool IsContinuousFacing() {
    return HasDocument() && HasTwoPagesInARow(View().Mode()) && IsContinuous(View().Mode());
}

void ShowFacing() {
    SetPageLayout(HasSeparateCover() ? LayoutMode::FacingCover : LayoutMode::Facing);
}

void ShowContinuousFacing() {
    SetPageLayout(HasSeparateCover() ? LayoutMode::ContinuousFacingCover : LayoutMode::ContinuousFacing);
}

void ToggleSeparateCover() {
    // Written first, because ShowFacing and ShowContinuousFacing read the setting to choose their
    // layout.
    WriteSettingBool(kCoverSetting, !HasSeparateCover());
    if (IsFacing()) ShowFacing();
    if (IsContinuousFacing()) ShowContinuousFacing();
}

void ToggleReverse() {
    // Kept before the order is turned, since the new layout may put another page at the old scroll
    // position.
    const int32_t page = CurrentPage();
    View().SetReverse(!View().Reverse());
    Relayout();
    GoToPage(page);
    InvalidateWindow();
}

bool StepMainView(int32_t delta) {
    // With one spread at a time a step counts as taken even if the view can't move further; other
    // layouts leave the key to others.
    if (delta == 0 || !IsFacing()) return false;
    ScrollToY(StepScroll(View(), ScrollY(), delta));
    return true;
}

void ForEachPane(const std::function<void(SplitPane&)>& call) {
    if (panes) std::ranges::for_each(panes->Panes(), call);
}

bool OnKey(const KeyPress& press) {
    if (press.control || !HasDocument()) return false;
    bool taken = false;
    // Once one pane has taken the key, the short circuit keeps the rest from scrolling too.
    ForEachPane([&](SplitPane& pane) { taken = taken || (pane.IsUnderPointer() && pane.ScrollByKey(press.key)); });
    return taken || StepMainView(KeyStep(press.key, View(), ScrollY()));
}

// The panes go with the document that they show, and come anew with the next.
std::function<void()> HoldPanes() {
    if (!panes) return {};
    // The place is copied into the function, as these panes may be gone when it runs; it goes to
    // whatever panes stand then, or nowhere.
    return [place = panes->PlaceNow()] {
        if (panes) panes->GoTo(place);
    };
}

void Init() {
    HoldWith(HoldPanes);
    CloseSplit.Offer([] {
        if (split != Split::None) SetSplit(Split::None);
    });
    PaneAt.Offer([](POINT at) -> Pane* {
        if (!panes) return nullptr;
        const auto pane = std::ranges::find_if(panes->Panes(), [&](const SplitPane& each) {
            // A point outside the pages of all panes, as on a divider, finds none.
            const RECT area = each.PagesArea();
            return PtInRect(&area, at);
        });
        return pane == panes->Panes().end() ? nullptr : &*pane;
    });
    OnPagesRendered.Offer(
        [](std::span<const int32_t> pages) { ForEachPane([&](SplitPane& pane) { pane.OnPagesRendered(pages); }); });
}

void OnDestroy() {
    panes.reset();
    split = Split::None;
    ratios = {};
}

}  // namespace

FeatureHooks Hooks() {
    return {
        .name = "split_view",
        .commands = {{cmd::kViewFacing, ShowFacing, HasDocument, IsFacing},
                     {cmd::kViewContinuousFacing, ShowContinuousFacing, HasDocument, IsContinuousFacing},
                     {cmd::kViewSeparateCover, ToggleSeparateCover, [] { return IsFacing() || IsContinuousFacing(); },
                      HasSeparateCover},
                     {cmd::kViewReverse, ToggleReverse, HasDocument, [] { return HasDocument() && View().Reverse(); }},
                     SplitCommand(cmd::kViewSplitV, Split::SideBySide),
                     SplitCommand(cmd::kViewSplitH, Split::Stacked),
                     SplitCommand(cmd::kViewSplitSpreadsheet, Split::Quadrants)},
        .init = Init,
        .onDocChanged = [] { HasDocument() && panes ? ForEachPane(&SplitPane::ReadPages) : ShowSplit(); },
        .onLayout =
            [] {
                if (panes) panes->LayOut();
            },
        .onThemeChanged = [] { ForEachPane(&SplitPane::Repaint); },
        // Whatever moves the main view paints it.
        .paintOverlay =
            [](const Painter&) {
                if (panes) panes->FollowMainView();
            },
        .onDestroy = OnDestroy,
        .onKey = OnKey,
    };
}

}  // namespace rireriredor::split_view
