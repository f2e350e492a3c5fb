/*
 * Connects the page commands, text recognition and object editing with the shell. Hooks hands over
 * the command table and the event handlers in one structure; Init registers the work that can be
 * held and fills the service slots through which other code reaches this package. Every command of
 * the table is wrapped by AfterTyping, so its handler runs only when CommitTyping has succeeded.
 */
#include "app/pages/hooks.h"

#include "app/chrome/command_names.h"
#include "app/pages/objects/object_mode.h"
#include "app/pages/ocr/languages.h"
#include "app/pages/ocr/ocr_commands.h"
#include "app/pages/ocr/scanned_pages.h"
#include "app/pages/organise/batch_print.h"
#include "app/pages/organise/insert_pages.h"
#include "app/pages/organise/page_order.h"
#include "app/pages/organise/page_sources.h"
#include "app/pages/organise/pages_into_files.h"
#include "app/pages/watermark/watermark_commands.h"
#include "app/shell/documents/tabs/held_work.h"
#include "app/shell/services/pages.h"

namespace rireriredor::pages {
namespace {

// Deleting has to leave a page behind, and moving needs a second place to move to.
bool HasSeveralPages() {
    return PageCount() >= 2;
}

// A field's value that is refused stops a command before its dialog comes up. After the dialog the user goes on typing.
std::vector<PackageCommand> AfterTyping(std::vector<PackageCommand> commands) {
    for (PackageCommand& command : commands) {
        const bool isTool = command.command == cmd::kEditText || command.command == cmd::kEditObject;
        // The capture copies the old handler before the assignment replaces it, so the wrapper
        // calls that one and not itself.
        command.run = [isTool, run = command.run](int32_t argument) {
            // Made before the typing is committed, and alive until the command and its dialog have
            // returned.
            HeldWork held;
            // The two edit tools start a mode of their own, so they let go of the held work before
            // they run.
            if (isTool) held.Forget();
            if (CommitTyping()) run(argument);
        };
    }
    return commands;
}

// A row names the command and its handler, then, where needed, the test for when it can be used
// and the test for its check mark. Both edit commands toggle the same mode: the one for text
// always passes kTextObjects, the other hands on the argument it was called with.
std::vector<PackageCommand> Commands() {
    return {
        {cmd::kPagesInsertFile, InsertPagesFromFileCommand},
        {cmd::kPagesInsertFolder, InsertPagesFromFolderCommand},
        {cmd::kPagesInsertOpen, InsertPagesFromOpenFilesCommand, [] { return !OtherTabPaths().empty(); }},
        {cmd::kPagesInsertClipboard, InsertPageFromClipboardCommand},  // asking the clipboard now could take seconds
        {cmd::kPagesInsertBlank, InsertBlankPageCommand},
        {cmd::kPagesInsertIntoFile, InsertPagesIntoFileCommand},
        {cmd::kPagesDelete, DeletePagesCommand, HasSeveralPages},
        {cmd::kPagesExtract, ExtractPagesCommand},
        {cmd::kPagesRotate, RotatePagesCommand},
        {cmd::kPagesMove, MovePageCommand, HasSeveralPages},
        {cmd::kWatermarkAdd, AddWatermarkCommand},
        {cmd::kWatermarkUpdate, UpdateWatermarkCommand},
        {cmd::kWatermarkRemoveAll, RemoveWatermarksCommand},
        {cmd::kOcrRecognize, QuickRecognitionCommand, [] { return HasDocument() && HasRecogniser(); }},
        {cmd::kBatchPrint, BatchPrintCommand, Always},
        {cmd::kEditText, [] { ToggleObjectEditMode(kTextObjects); }, HasDocument,
         [] { return IsEditKindChecked(kTextObjects); }},
        {cmd::kEditObject, ToggleObjectEditMode, HasDocument, IsObjectEditModeOn, IsEditKindChecked},
    };
}

void Init() {
    HoldWith(HoldObject);
    HoldWith(HoldNewPages);
    LookForRecogniser();
    HasUnreadPages.Offer(ProbeForUnreadPages);
    // The active document is looked up at each call, so the answer follows a change of tabs.
    IsPageUnread.Offer([](int32_t page) { return IsUnread(ActiveDocument(), page); });
    RecognitionLanguage.Offer(LanguageOfRecognition);
    MakeSearchable.Offer(MakeDocumentSearchable);
    RecognisedLanguages.Offer(LanguageProposals);
    IsEditingObjects.Offer(IsObjectEditModeOn);
}

}  // namespace

FeatureHooks Hooks() {
    // The comma in `commitTyping` drops whatever FinishObjectMove gives and returns true, so an
    // unfinished move is ended but never refuses. EndObjectEditMode serves both `onDestroy` and
    // `deselectAll`. The initialisers have to keep the order in which FeatureHooks declares its
    // members.
    return {.name = "pages",
            .commands = AfterTyping(Commands()),
            .init = Init,
            .onDocChanged = OnObjectsDocChanged,
            .onEdited = OnObjectsEdited,
            .paintOverlay = PaintObjectFrames,
            .onDestroy = EndObjectEditMode,
            .onKey = OnObjectsKey,
            .onMouse = OnObjectsMouse,
            .cursorAt = ObjectsCursor,
            .onCaptureLost = OnObjectsCaptureLost,
            .isTyping = HasUnfinishedObjectMove,
            .commitTyping = [] { return FinishObjectMove(), true; },
            .isToolActive = IsObjectEditModeOn,
            .deselectAll = EndObjectEditMode,
            .dropSelection = DropObjectSelection};
}

}  // namespace rireriredor::pages
