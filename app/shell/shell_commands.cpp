#include "app/shell/shell_commands.h"

#include "app/shell/documents/tabs.h"
#include "app/shell/feature_hooks.h"
#include "app/shell/reading/find.h"
#include "app/shell/reading/navigation.h"
#include "app/shell/reading/selection.h"
#include "app/shell/settings/settings.h"
#include "app/shell/state.h"
#include "app/shell/window/layout.h"
#include "app/shell/window/window_chrome.h"

namespace rireriredor {
namespace {

void RelayoutAll() {
    Relayout();
    InvalidateWindow();
}

void ChooseMouseMode(bool hand) {
    App().pointer.handMode = hand;
    if (hand) ClearSelection();
    features::DeselectAll();
    InvalidateWindow();
}

bool Always() {
    return true;
}
bool Never() {
    return false;
}
bool HasDocument() {
    return App().hasDocument;
}
bool IsBehindFirstPage() {
    return App().CurrentPage() > 1;
}
bool IsBeforeLastPage() {
    return App().hasDocument && App().CurrentPage() < App().document.working.pageCount;
}
bool HasSelection() {
    return App().hasDocument && App().selection.shown;
}
bool CanFindNext() {
    return App().hasDocument && !App().find.text.empty();
}
bool HasLayout(LayoutMode mode) {
    return App().hasDocument && App().view.Mode() == mode;
}

struct ShellCommand {
    int32_t number;
    void (*run)();
    bool (*isEnabled)();
    bool (*isChecked)() = Never;
};

// Commands that are not in the table yet (printing, saving a copy, e-mail) are never enabled.
const ShellCommand kShellCommands[] = {
    {1, [] { PromptOpenDocument(); }, Always},
    {2, [] { CloseTab(App().tabs.active); }, HasDocument},
    {4, chrome::ShowDocumentProperties, HasDocument},
    {5, [] { PostMessageW(App().window.main, WM_CLOSE, 0, 0); }, Always},
    {8, [] { ChooseMouseMode(true); }, Always, [] { return App().pointer.handMode; }},
    {9, [] { ChooseMouseMode(false); }, Always, [] { return !App().pointer.handMode && !features::IsToolActive(); }},
    {10, CopySelection, HasSelection},
    {11, SelectAll, HasDocument},
    {12, ClearSelection, HasSelection},
    {13, OpenFindDialog, HasDocument},
    {14, [] { FindNext(true); }, CanFindNext},
    {15, [] { FindNext(false); }, CanFindNext},
    {16, [] { StepZoom(1); }, [] { return CanStepZoom(1); }},
    {17, [] { StepZoom(-1); }, [] { return CanStepZoom(-1); }},
    {18, [] { SetZoom(ZoomOfShownPercent(100)); }, HasDocument},
    {19, [] { ZoomToFit(Fit::Width); }, HasDocument},
    {20, [] { ZoomToFit(Fit::Page); }, HasDocument},
    {21, [] { RotateView(90); }, HasDocument},
    {22, [] { RotateView(-90); }, HasDocument},
    {23, [] { chrome::TogglePanel(0); }, HasDocument, [] { return chrome::IsPanelShown(0); }},
    {24, [] { chrome::TogglePanel(1); }, HasDocument, [] { return chrome::IsPanelShown(1); }},
    {25, [] { chrome::ShowSidebar(!chrome::IsSidebarShown()); }, HasDocument},
    {26, [] { SetPageLayout(LayoutMode::SinglePage); }, HasDocument, [] { return HasLayout(LayoutMode::SinglePage); }},
    {27, [] { SetPageLayout(LayoutMode::Continuous); }, HasDocument, [] { return HasLayout(LayoutMode::Continuous); }},
    {28, [] { SetNightMode(true); }, Always, chrome::IsDark},
    {29, [] { SetNightMode(false); }, Always, [] { return !chrome::IsDark(); }},
    {30, [] { chrome::ShowStatusBar(true); }, Always, chrome::IsStatusBarShown},
    {31, [] { chrome::ShowStatusBar(false); }, Always, [] { return !chrome::IsStatusBarShown(); }},
    {32, ToggleFullScreen, Always, [] { return App().window.fullScreen; }},
    {33, [] {}, HasDocument},  // its menu sets the zoom itself
    {34, [] { GoToPage(1); }, IsBehindFirstPage},
    {35, [] { GoToPage(App().CurrentPage() - 1); }, IsBehindFirstPage},
    {36, [] { GoToPage(App().CurrentPage() + 1); }, IsBeforeLastPage},
    {37, [] { GoToPage(App().document.working.pageCount); }, IsBeforeLastPage},
    {38, chrome::FocusPageBox, HasDocument},
    {39, chrome::ShowAbout, Always},
};

const ShellCommand* Find(int32_t number) {
    for (const ShellCommand& command : kShellCommands) {
        if (command.number == number) return &command;
    }
    return nullptr;
}

}  // namespace

void RunShellCommand(int32_t number) {
    if (const ShellCommand* command = Find(number)) command->run();
}

bool IsShellCommandEnabled(int32_t number) {
    const ShellCommand* command = Find(number);
    return command && command->isEnabled();
}

bool IsShellCommandChecked(int32_t number) {
    const ShellCommand* command = Find(number);
    return command && command->isChecked();
}

void SetNightMode(bool dark) {
    WriteSettingBool(u"dark", dark);
    chrome::SetDark(dark);
    RelayoutAll();
    RedrawWindow(App().window.main, nullptr, nullptr, RDW_INVALIDATE | RDW_ERASE | RDW_ALLCHILDREN);
}

}  // namespace rireriredor
