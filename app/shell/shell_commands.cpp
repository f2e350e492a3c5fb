#include "app/shell/shell_commands.h"

#include "app/chrome/command_names.h"
#include "app/shell/documents/email.h"
#include "app/shell/documents/printing.h"
#include "app/shell/documents/saving.h"
#include "app/shell/documents/tabs.h"
#include "app/shell/feature_hooks.h"
#include "app/shell/help/default_reader.h"
#include "app/shell/help/help.h"
#include "app/shell/reading/find.h"
#include "app/shell/reading/navigation.h"
#include "app/shell/reading/selection.h"
#include "app/shell/settings/preferences_dialog.h"
#include "app/shell/settings/settings.h"
#include "app/shell/state.h"
#include "app/shell/window/layout.h"
#include "app/shell/window/window_chrome.h"

namespace rireriredor {
namespace {

void ChooseMouseMode(bool hand) {
    SetHandMode(hand);
    features::DeselectAll();
}

bool IsBehindFirstPage() {
    return App().CurrentPage() > 1;
}
bool IsBeforeLastPage() {
    return App().hasDocument && App().CurrentPage() < App().document.working.pageCount;
}
bool CanFindNext() {
    return App().hasDocument && !App().find.text.empty();
}
bool HasLayout(LayoutMode mode) {
    return App().hasDocument && App().view.Mode() == mode;
}

}  // namespace

const std::vector<PackageCommand>& ShellCommands() {
    static const std::vector<PackageCommand> commands = {
        {cmd::kOpen, [] { PromptOpenDocument(); }, Always},
        {cmd::kClose, [] { CloseTab(App().tabs.active); }},
        {cmd::kProperties, chrome::ShowDocumentProperties},
        {cmd::kSaveAs, SaveAsDialog},
        {cmd::kPrint, PrintDocument},
        {cmd::kEmailCurrentTab, EmailCurrentTab},
        {cmd::kExit, [] { PostMessageW(App().window.main, WM_CLOSE, 0, 0); }, Always},
        {cmd::kHand, [] { ChooseMouseMode(true); }, Always, [] { return App().pointer.handMode; }},
        {cmd::kSelectText, [] { ChooseMouseMode(false); }, Always,
         [] { return !App().pointer.handMode && !features::IsToolActive(); }},
        {cmd::kCopy, CopySelection, HasTextSelection},
        {cmd::kSelectAll, SelectAll},
        {cmd::kDeselect, ClearSelection, HasTextSelection},
        {cmd::kFind, OpenFindDialog},
        {cmd::kFindNext, [] { FindNext(true); }, CanFindNext},
        {cmd::kFindPrevious, [] { FindNext(false); }, CanFindNext},
        {cmd::kZoomIn, [] { StepZoom(1); }, [] { return CanStepZoom(1); }},
        {cmd::kZoomOut, [] { StepZoom(-1); }, [] { return CanStepZoom(-1); }},
        {cmd::kActualSize, [] { SetZoom(ZoomOfShownPercent(100)); }},
        {cmd::kFitWidth, [] { ZoomToFit(Fit::Width); }},
        {cmd::kFitPage, [] { ZoomToFit(Fit::Page); }},
        {cmd::kRotateViewRight, [] { RotateView(90); }},
        {cmd::kRotateViewLeft, [] { RotateView(-90); }},
        {cmd::kBookmarksPanel, [] { chrome::TogglePanel(kBookmarksPanel); }, HasDocument,
         [] { return chrome::IsPanelShown(kBookmarksPanel); }},
        {cmd::kPagesPanel, [] { chrome::TogglePanel(kPagesPanel); }, HasDocument,
         [] { return chrome::IsPanelShown(kPagesPanel); }},
        {cmd::kNavigationPanels, [] { chrome::ShowSidebar(!chrome::IsSidebarShown()); }},
        {cmd::kSinglePage, [] { SetPageLayout(LayoutMode::SinglePage); }, HasDocument,
         [] { return HasLayout(LayoutMode::SinglePage); }},
        {cmd::kContinuous, [] { SetPageLayout(LayoutMode::Continuous); }, HasDocument,
         [] { return HasLayout(LayoutMode::Continuous); }},
        {cmd::kNightMode, [] { SetNightMode(true); }, Always, chrome::IsDark},
        {cmd::kDayMode, [] { SetNightMode(false); }, Always, [] { return !chrome::IsDark(); }},
        {cmd::kStatusBarShow, [] { chrome::ShowStatusBar(true); }, Always, chrome::IsStatusBarShown},
        {cmd::kStatusBarHide, [] { chrome::ShowStatusBar(false); }, Always, [] { return !chrome::IsStatusBarShown(); }},
        {cmd::kFullScreen, ToggleFullScreen, Always, [] { return App().window.fullScreen; }},
        {cmd::kZoomTo,
         [](int32_t percent) {
             if (percent > 0) SetZoom(ZoomOfShownPercent(percent));
         }},
        {cmd::kFirstPage, [] { GoToPage(1); }, IsBehindFirstPage},
        {cmd::kPreviousPage, [] { GoToPage(App().CurrentPage() - 1); }, IsBehindFirstPage},
        {cmd::kNextPage, [] { GoToPage(App().CurrentPage() + 1); }, IsBeforeLastPage},
        {cmd::kLastPage, [] { GoToPage(App().document.working.pageCount); }, IsBeforeLastPage},
        {cmd::kGoToPage, chrome::FocusPageBox},
        {cmd::kAbout, chrome::ShowAbout, Always},
        {cmd::kPreferences, PreferencesDialog, Always},
        {cmd::kHelpUserManual, OpenUserManual, Always},
        {cmd::kHelpCenter, OpenHelpCenter, Always},
        {cmd::kHelpCommandLine, CommandLineHelpDialog, Always},
        {cmd::kHelpSetDefault, SetAsDefaultPdfReader, Always},
    };

    return commands;
}

void SetNightMode(bool dark) {
    WriteSettingBool(u"dark", dark);
    chrome::SetDark(dark);
    ShowNewTheme();
}

void ShowNewTheme() {
    features::OnThemeChanged();
    Relayout();
    RedrawWindow(App().window.main, nullptr, nullptr, RDW_INVALIDATE | RDW_ERASE | RDW_ALLCHILDREN);
}

}  // namespace rireriredor
