/*
 * Keeps the undo and redo stacks of a tab. PushUndo takes an entry after a change, or gathers it
 * while an UndoStep stands, and the outermost UndoStep pushes what was gathered as one. Undo and
 * Redo take the last entry off one stack, run it inside an edit scope, and put it on the other
 * stack, or back on its own if it failed. Changes that no step covers are counted beside the
 * stacks, so that a document counts as unedited only when everything was really taken back.
 */
#include "app/shell/documents/editing/undo.h"

#include <algorithm>
#include <memory>
#include <ranges>
#include <utility>

#include "app/shell/dialogs/messages.h"
#include "app/shell/documents/editing/edit_scope.h"
#include "app/shell/documents/saving/saving.h"
#include "app/shell/documents/tabs/disk_of_tab.h"
#include "app/shell/documents/tabs/held_work.h"
#include "app/shell/feature_hooks.h"
#include "app/shell/navigation/navigation.h"
#include "app/shell/navigation/view_mapping.h"
#include "app/shell/services/forms.h"
#include "app/shell/state.h"
#include "app/shell/window/bands.h"
#include "engine/api/pages.h"

namespace rireriredor {
namespace {

using Stack = std::vector<UndoEntry>;

void BringIntoView(int32_t page) {
    const ApplicationState& app = App();
    RECT rect;
    if (!PageRectInView(page, rect)) return;
    // In single-page mode only the current page is on show, whatever rectangle another one has.
    // Otherwise at least 40 of the page has to reach into the view: at a height of 600, a top at
    // 550 will do and one at 570 will not.
    const bool isLaidOut = app.view.Mode() != LayoutMode::SinglePage || app.CurrentPage() == page;
    if (!isLaidOut || rect.top > app.ViewHeight() - 40 || rect.bottom < 40) GoToPage(page);
}

bool ApplyUndoStep(Stack TabRecord::*from, Stack TabRecord::*to, std::function<bool()> UndoEntry::*step,
                   const char16_t* done) {
    if (!DoesDiskAnswer(App().document.working)) return false;
    ApplicationState& app = App();
    const std::function<void()> goOnInField = forms::HoldField();
    HeldWork held;  // for when there is nothing to be undone
    if (!CommitTyping()) return false;
    // Looked at only now, since committing what was typed may push a step of its own.
    Stack& source = app.document.*from;
    if (!app.hasDocument || source.empty()) return false;
    held.Forget();
    // Moved out before it runs, so that nothing the step does to the stacks can pull it away.
    UndoEntry entry = std::move(source.back());
    source.pop_back();
    if (!(entry.*step)) return false;
    bool ok = false;
    {
        EditScope scope(entry.label, entry.page);
        // Undoing is a change in a scope too. Claimed, it does not count as one that no step takes
        // back.
        app.document.unclaimed.isScopeClaimed = true;
        if (entry.keepsClean) scope.KeepClean();
        ok = scope.IsOpen() && (entry.*step)();
        if (!ok) scope.Cancel();
    }
    const std::u16string label = entry.label;
    const int32_t page = entry.page;
    (app.document.*(ok ? to : from)).push_back(std::move(entry));
    if (ok) {
        // The scope has closed by now, so the view already has the new layout.
        BringIntoView(page);
        if (goOnInField) goOnInField();
    } else {
        Warn(u"\"" + label + u"\" could not be " + done);
    }
    InvalidateWindow();
    return ok;
}

// The step that stands, with what was pushed inside it.
struct Gathered {
    std::u16string label;
    std::vector<UndoEntry> entries;
    int32_t scopes = 0;
};
Gathered gathered;

// Runs entries one after the other, each in a scope that draws its page anew. After a failure those that were done are
// put back.
template <class Entries>
bool RunAll(Entries&& entries, std::function<bool()> UndoEntry::*step, std::function<bool()> UndoEntry::*back) {
    const auto run = [](const UndoEntry& entry, const std::function<bool()>& change) {
        EditScope scope(entry.label, entry.page);
        const bool isDone = scope.IsOpen() && change && change();
        if (!isDone) scope.Cancel();
        return isDone;
    };
    // Pointers to the entries that succeeded, so that a rollback runs from the newest to the
    // oldest: if C fails after A and B, B is put back first, then A.
    std::vector<const UndoEntry*> done;
    for (const UndoEntry& entry : entries) {
        if (!run(entry, entry.*step)) {
            for (const UndoEntry* earlier : done | std::views::reverse) run(*earlier, earlier->*back);
            return false;
        }
        done.push_back(&entry);
    }
    return true;
}

// Needs at least one entry, since the first gives the page. Undo runs the parts backwards, as
// later ones may build on earlier ones.
UndoEntry OneStep(std::u16string label, std::vector<UndoEntry> entries) {
    // A std::function may be copied, and through the shared list undo and redo go on using the
    // same entries.
    const auto parts = std::make_shared<const std::vector<UndoEntry>>(std::move(entries));
    return {.label = std::move(label),
            .undo = [=] { return RunAll(*parts | std::views::reverse, &UndoEntry::undo, &UndoEntry::redo); },
            .redo = [=] { return RunAll(*parts, &UndoEntry::redo, &UndoEntry::undo); },
            .page = parts->front().page,
            .keepsClean = std::ranges::all_of(*parts, &UndoEntry::keepsClean)};
}

}  // namespace

namespace {

// A step takes back the changes that were made since the one before it: the scope that it is pushed in, or the last one
// that has closed.
void ClaimChange() {
    ApplicationState& app = App();
    UnclaimedChanges& changes = app.document.unclaimed;
    // Inside a scope the change is only marked. After it, one counted change is taken off, and the
    // rest can never be undone: of 3 since the last step, 1 is claimed and 2 go to forGood.
    if (app.openEditScopes) {
        changes.isScopeClaimed = true;
    } else if (changes.sinceStep > 0) {
        --changes.sinceStep;
    }
    changes.forGood += std::exchange(changes.sinceStep, 0);
}

void Push(UndoEntry entry) {
    TabRecord& document = App().document;
    Stack& undo = document.undo;
    static uint64_t lastNumber = 0;
    entry.number = ++lastNumber;
    // An entry that goes on with the last series is dropped, because the first one takes back all.
    // After an undo the redo stack is not empty, so a new step begins.
    const bool goesOn = entry.series && document.redo.empty() && !undo.empty() && undo.back().series == entry.series;
    if (!goesOn) undo.push_back(std::move(entry));
    document.redo.clear();
    // The oldest steps go first, and the bytes are measured again after each. One step stays
    // however much it keeps. A dropped step can no longer be undone, so it counts in forGood.
    while (undo.size() > kUndoSteps || (undo.size() > 1 && tavro::pdfSnapshotBytes(ActiveDocument()) > kUndoBytes)) {
        undo.erase(undo.begin());
        ++document.unclaimed.forGood;
    }
    InvalidateWindow();
}

// Forgets the changes once all are undone: then the document is as its file has it.
void ForgetChangesThatWereUndone() {
    TabRecord& document = App().document;
    // Steps with keepsClean may remain, as they leave nothing to save.
    const bool isAsItWas = std::ranges::all_of(document.undo, &UndoEntry::keepsClean);
    if (!isAsItWas || document.unclaimed.sinceStep || document.unclaimed.forGood) return;
    document.edited = false;
    UpdateDirty();
}

}  // namespace

UndoStep::UndoStep(std::u16string label) {
    if (gathered.scopes++ == 0) gathered.label = std::move(label);
}

UndoStep::~UndoStep() {
    // A single entry is pushed as it is, with its own label and series. Several become one entry
    // with the label of the outermost step.
    if (--gathered.scopes > 0 || gathered.entries.empty()) return;
    std::vector<UndoEntry> entries = std::exchange(gathered.entries, {});
    Push(entries.size() == 1 ? std::move(entries.front()) : OneStep(gathered.label, std::move(entries)));
}

void PushUndo(UndoEntry entry) {
    ClaimChange();
    if (gathered.scopes > 0) {
        std::vector<UndoEntry>& entries = gathered.entries;
        if (!entry.series || entries.empty() || entries.back().series != entry.series) {
            entries.push_back(std::move(entry));
        }
        return;
    }
    Push(std::move(entry));
}

void LeaveToLastStep() {
    ClaimChange();
    App().document.redo.clear();
}

bool Undo() {
    if (!ApplyUndoStep(&TabRecord::undo, &TabRecord::redo, &UndoEntry::undo, u"undone.")) return false;
    ForgetChangesThatWereUndone();
    return true;
}

bool Redo() {
    return ApplyUndoStep(&TabRecord::redo, &TabRecord::undo, &UndoEntry::redo, u"redone.");
}

void MakeAndUndo(const std::function<void()>& change) {
    const uint64_t before = LastStep();
    change();
    // Numbers are compared and not sizes: at 200 steps a push drops the oldest, and the size stays
    // the same.
    if (LastStep() != before) Undo();
}

uint64_t LastStep() {
    const Stack& undo = App().document.undo;
    return undo.empty() ? 0 : undo.back().number;
}

void UndoForGood() {
    // A successful Undo has just put its entry at the end of the redo stack, so this removes that
    // one.
    if (Undo()) App().document.redo.pop_back();
}

bool CanUndo() {
    return App().hasDocument && !App().document.undo.empty();
}

bool CanRedo() {
    return App().hasDocument && !App().document.redo.empty();
}

}  // namespace rireriredor
