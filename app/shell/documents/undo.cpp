/*
 * Takes changes of the active document back and makes them again, with two stacks of entries kept
 * in its tab record. PushUndo adds a finished change and empties the redo stack. Undo and Redo
 * share one routine with the stacks swapped: the last entry leaves one stack, its function runs
 * inside an edit scope, and it lands on the other.
 */
#include "app/shell/documents/undo.h"

#include <algorithm>

#include "app/shell/dialogs/messages.h"
#include "app/shell/documents/edit_scope.h"
#include "app/shell/feature_hooks.h"
#include "app/shell/navigation/navigation.h"
#include "app/shell/navigation/view_mapping.h"
#include "app/shell/state.h"
#include "app/shell/window/bands.h"

namespace rireriredor {
namespace {

using Stack = std::vector<UndoEntry>;

void BringIntoView(int32_t page) {
    const ApplicationState& app = App();
    RECT rect;
    if (!PageRectInView(page, rect)) return;
    const bool isLaidOut = app.view.Mode() != LayoutMode::SinglePage || app.CurrentPage() == page;
    // With less than 40 units of the page in view it counts as out of sight: in a view 800 high, a
    // page whose top is at 770 is gone to, one at 750 is left alone.
    if (!isLaidOut || rect.top > app.ViewHeight() - 40 || rect.bottom < 40) GoToPage(page);
}

bool ApplyUndoStep(Stack TabRecord::*from, Stack TabRecord::*to, std::function<bool()> UndoEntry::*step,
                   const char16_t* done) {
    ApplicationState& app = App();
    if (!CommitTyping()) return false;
    // Looked at only after CommitTyping, which can itself change the document and so the stacks.
    Stack& source = app.document.*from;
    if (!app.hasDocument || source.empty()) return false;
    UndoEntry entry = std::move(source.back());
    source.pop_back();
    if (!(entry.*step)) return false;
    bool ok = false;
    {
        EditScope scope(entry.label, entry.page);
        ok = scope.IsOpen() && (entry.*step)();
        // A cancelled scope leaves the dirty mark and the page count alone; the entry then returns
        // to the stack it came from and can be tried again.
        if (!ok) scope.Cancel();
    }
    // Copied because the entry is moved away before they are used.
    const std::u16string label = entry.label;
    const int32_t page = entry.page;
    (app.document.*(ok ? to : from)).push_back(std::move(entry));
    if (ok) {
        BringIntoView(page);
    } else {
        Warn(u"\"" + label + u"\" could not be " + done);
    }
    InvalidateWindow();
    return ok;
}

}  // namespace

void PushUndo(UndoEntry entry) {
    TabRecord& document = App().document;
    Stack& undo = document.undo;
    // While a series goes on, the new entry is dropped and the one on top stands for both.
    // Anything undone in between ends the series, as the redo stack is then not empty.
    const bool goesOn = entry.series && document.redo.empty() && !undo.empty() && undo.back().series == entry.series;
    if (!goesOn) undo.push_back(std::move(entry));
    document.redo.clear();
    // The oldest entries go first. The byte limit spares the newest entry, however large its
    // snapshot; the size is asked for again after each removal.
    while (undo.size() > kUndoSteps || (undo.size() > 1 && tavro::pdfSnapshotBytes(ActiveDocument()) > kUndoBytes)) {
        undo.erase(undo.begin());
    }
    InvalidateWindow();
}

bool Undo() {
    return ApplyUndoStep(&TabRecord::undo, &TabRecord::redo, &UndoEntry::undo, u"undone.");
}

bool Redo() {
    return ApplyUndoStep(&TabRecord::redo, &TabRecord::undo, &UndoEntry::redo, u"redone.");
}

bool CanUndo() {
    return App().hasDocument && !App().document.undo.empty();
}

bool CanRedo() {
    return App().hasDocument && !App().document.redo.empty();
}

void DropUndoHistory() {
    DropUndoSteps([](const UndoEntry&) { return true; });
}

void DropUndoSteps(const std::function<bool(const UndoEntry&)>& isVoid) {
    std::erase_if(App().document.undo, isVoid);
    std::erase_if(App().document.redo, isVoid);
    InvalidateWindow();
}

}  // namespace rireriredor
