/*
 * Builds the table that ties command ids to what the shell does for them. An entry holds an id and
 * an action, and may add a test for whether the command can be used now and another for whether it
 * shows as switched on. Both tests and actions read the shared state through App(), so an answer
 * holds only for the moment it is asked. The small functions ahead of the table serve entries
 * whose action or test takes more than one call.
 */
#include "app/shell/shell_commands.h"

#include "app/chrome/command_names.h"
#include "app/shell/documents/editing/undo.h"
#include "app/shell/documents/printing/printing.h"
#include "app/shell/documents/saving/email.h"
#include "app/shell/documents/saving/saving.h"
#include "app/shell/documents/tabs/tabs.h"
#include "app/shell/feature_hooks.h"
#include "app/shell/help/default_reader.h"
#include "app/shell/help/help.h"
#include "app/shell/navigation/find.h"
#include "app/shell/navigation/navigation.h"
#include "app/shell/navigation/reading_bookmarks.h"
#include "app/shell/navigation/selection.h"
#include "app/shell/navigation/view_mapping.h"
#include "app/shell/services/tools.h"
#include "app/shell/settings/preferences_dialog.h"
#include "app/shell/settings/settings.h"
#include "app/shell/state.h"
#include "app/shell/window/bands.h"
#include "app/shell/window/window_chrome.h"

namespace rireriredor {
namespace {

// Backs both kHand and kSelectText. Their switched-on tests also demand that no tool is active, so
// setting the mode alone would not be enough to mark either of them.
void ChooseMouseMode(bool hand) {
    SetHandMode(hand);
    features::DeselectAll();
}

// While an outline is being drawn, undo takes back its last corner and leaves the history alone.
// The cast drops what Undo() returns, because both arms of the conditional must be void.
void UndoLast() {
    tools::IsDrawing() ? tools::TakeBackCorner() : static_cast<void>(Undo());
}

// Text still being typed and a closed outline count as changes besides the dirty flag, so that
// Save and Revert are offered for them too.
bool HasChanges() {
    return IsDocumentDirty() || IsTyping() || tools::HasClosedOutline();
}

// Works on the page that CurrentPage() picks, which in a continuous layout depends on the scroll
// position.
void ToggleBookmark() {
    TogglePageMark(App().CurrentPage());
    InvalidateWindow();
}
// The document is tested first because CurrentPage() is 0 without one, which is no page to look
// up.
bool IsBookmarked() {
    return HasDocument() && IsPageMarked(App().CurrentPage());
}

// A page that has no place in the view yields an empty rectangle at 0. Its top is not below 0 and
// its bottom does not exceed the view's height, so CanGoToFirst and CanGoToLast then see nothing
// left to scroll to.
RECT PlaceOf(int32_t page) {
    RECT rect;
    return PageRectInView(page, rect) ? rect : RECT();
}
// Whether the first page isn't reached yet: within it the way leads on to its top, and within the last one to its foot.
bool CanGoToFirst() {
    // CurrentPage() is 0 without a document, so the first half needs no test of its own.
    return App().CurrentPage() > 1 || (App().hasDocument && PlaceOf(1).top < 0);
}
void GoToFirst() {
    if (App().CurrentPage() > 1) return GoToPage(1);
    // The scroll position plus the page's top in the view gives its top in the whole layout:
    // scrolled to 300 with the top at -290, the page begins at 10.
    ScrollToY(App().view.ScrollInRowOf(1, ScrollY() + PlaceOf(1).top));
    // Comes after the scrolling, so that page 1 is chosen for the position where the view ended
    // up.
    ChoosePage(1);
}
int32_t LastPage() {
    return App().document.working.pageCount;
}
bool CanGoToLast() {
    // Without this test, a current page of 0 could pass as lying before the last page.
    if (!App().hasDocument) return false;
    return App().CurrentPage() < LastPage() || PlaceOf(LastPage()).bottom > App().ViewHeight();
}
// From an earlier page this goes to the top of the last one. Used again there, it goes on to the
// foot.
void GoToLast() {
    const int32_t last = LastPage();
    if (App().CurrentPage() < last) return GoToPage(last);
    // Puts the page's foot at the lower edge of the view: scrolled to 5000, with the bottom at
    // 1100 in a view 800 high, the target is 5000 + 1100 - 800 = 5300.
    ScrollToY(App().view.ScrollInRowOf(last, ScrollY() + PlaceOf(last).bottom - App().ViewHeight()));
    ChoosePage(last);
}

// Stricter than CanGoToFirst: scrolled down within page 1 there is no previous page, though there
// is still a way to the first one's top.
bool IsBehindFirstPage() {
    return App().CurrentPage() > 1;
}
// Keeps kNextPage from asking for a page past the end, as its action adds 1 unchecked.
bool IsBeforeLastPage() {
    return App().hasDocument && App().CurrentPage() < App().document.working.pageCount;
}
bool CanFindNext() {
    return App().hasDocument && !App().find.text.empty();
}
// The fit is optional, and an empty one equals no value, so after a free choice of zoom neither
// fit shows as switched on.
bool IsFitted(Fit fit) {
    return App().hasDocument && App().document.fit == fit;
}
bool HasLayout(LayoutMode mode) {
    return App().hasDocument && App().view.Mode() == mode;
}

}  // namespace

// The list is built at the first call and lives until the program ends, so callers may keep the
// reference.
const std::vector<PackageCommand>& ShellCommands() {
    // The order within an entry is id, action, usable, switched on. Later parts may be left out,
    // but a switched-on test needs a usable test before it, which is why Always or HasDocument is
    // spelled out there.
    static const std::vector<PackageCommand> commands = {
        {cmd::kOpen, [] { PromptOpenDocument(); }, Always},
        {cmd::kClose, [] { CloseTab(App().tabs.active); }},
        {cmd::kProperties, chrome::ShowDocumentProperties},
        {cmd::kSave, SaveDocument, HasChanges},
        {cmd::kSaveAs, SaveAsDialog},
        {cmd::kRevert, RevertDocument, HasChanges},
        {cmd::kUndo, UndoLast, [] { return CanUndo() || IsTyping() || tools::IsDrawing(); }},
        {cmd::kRedo, Redo, [] { return CanRedo() && !tools::HasClosedOutline(); }},
        {cmd::kPrint, PrintDocument},
        {cmd::kEmailCurrentTab, EmailCurrentTab},
        {cmd::kEmailAllTabs, EmailAllOpenTabs, CanEmail},
        {cmd::kExit, [] { PostMessageW(App().window.main, WM_CLOSE, 0, 0); }, Always},
        {cmd::kHand, [] { ChooseMouseMode(true); }, Always,
         [] { return App().pointer.handMode && !features::IsToolActive(); }},
        {cmd::kSelectText, [] { ChooseMouseMode(false); }, Always,
         [] { return !App().pointer.handMode && !features::IsToolActive(); }},
        {cmd::kCopy, [] { HasTextSelection() ? CopySelection() : tools::CopyAnnotations(); },
         [] { return HasTextSelection() || tools::CanCopyAnnotations(); }},
        {cmd::kSelectAll, SelectAll},
        {cmd::kFind, OpenFindDialog},
        {cmd::kFindNext, [] { FindNext(true); }, CanFindNext},
        {cmd::kFindPrevious, [] { FindNext(false); }, CanFindNext},
        {cmd::kZoomIn, [] { StepZoom(1); }, [] { return CanStepZoom(1); }},
        {cmd::kZoomOut, [] { StepZoom(-1); }, [] { return CanStepZoom(-1); }},
        {cmd::kActualSize, [] { SetZoom(ZoomOfShownPercent(100)); }},
        {cmd::kFitWidth, [] { ZoomToFit(Fit::Width); }, HasDocument, [] { return IsFitted(Fit::Width); }},
        {cmd::kFitPage, [] { ZoomToFit(Fit::Page); }, HasDocument, [] { return IsFitted(Fit::Page); }},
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
        {cmd::kFullScreen, ToggleFullScreen, Always, [] { return App().window.fullScreen; }},
        {cmd::kZoomTo,
         [](int32_t percent) {
             // The percentage arrives as the command's argument; 0 and negative numbers leave the
             // zoom as it is.
             if (percent > 0) SetZoom(ZoomOfShownPercent(percent));
         }},
        {cmd::kFirstPage, GoToFirst, CanGoToFirst},
        {cmd::kPreviousPage, [] { GoToPage(App().CurrentPage() - 1); }, IsBehindFirstPage},
        {cmd::kNextPage, [] { GoToPage(App().CurrentPage() + 1); }, IsBeforeLastPage},
        {cmd::kLastPage, GoToLast, CanGoToLast},
        {cmd::kGoToPage, chrome::FocusPageBox},
        {cmd::kReadingBookmark, ToggleBookmark, HasDocument, IsBookmarked},
        {cmd::kAbout, chrome::ShowAbout, Always},
        {cmd::kPreferences, PreferencesDialog, Always},
        {cmd::kHelpUserManual, OpenUserManual, Always},
        {cmd::kHelpCenter, OpenHelpCenter, Always},
        {cmd::kHelpCommandLine, CommandLineHelpDialog, Always},
        {cmd::kHelpSetDefault, SetAsDefaultPdfReader, Always},
    };

    return commands;
}

}  // namespace rireriredor
