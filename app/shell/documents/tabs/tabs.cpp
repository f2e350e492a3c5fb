/*
 * Opens, switches, reopens and closes documents in tabs. The active one lives in `app.document`,
 * while its entry in `records` stays empty; ParkActive puts it back and ActivateTab takes another
 * out, with the unbinding before and the binding after such a move. TabAt hides the difference. A
 * new document is read into a WorkingDocument before a tab changes, and an old one goes to
 * CloseWhenIdle, since a parked thread may still read it.
 */
#include "app/shell/documents/tabs/tabs.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "app/shell/diagnostics.h"
#include "app/shell/dialogs/messages.h"
#include "app/shell/dialogs/pickers.h"
#include "app/shell/documents/saving/saving.h"
#include "app/shell/documents/tabs/binding.h"
#include "app/shell/documents/tabs/disk_of_tab.h"
#include "app/shell/documents/tabs/held_work.h"
#include "app/shell/documents/tabs/parked_stores.h"
#include "app/shell/documents/tabs/working_document.h"
#include "app/shell/feature_hooks.h"
#include "app/shell/navigation/navigation.h"
#include "app/shell/navigation/page_ids.h"
#include "app/shell/navigation/reading_bookmarks.h"
#include "app/shell/paths.h"
#include "app/shell/running_reader.h"
#include "app/shell/services/tools.h"
#include "app/shell/settings/preferences.h"
#include "app/shell/settings/remembered.h"
#include "app/shell/shown_names.h"
#include "app/shell/state.h"
#include "app/shell/window/bands.h"
#include "app/shell/window/title.h"
#include "app/shell/window/window_chrome.h"
#include "engine/api/fields.h"
#include "engine/api/listings.h"
#include "platform/base/disk_answer.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor {
namespace {

void TellOfMissingPages() {
    const TabRecord& document = App().document;
    std::u16string damage = DamageOf(document.working);
    if (damage.empty()) return;
    // Added for absent pages alone, not for pages that are there but blank or incomplete.
    if (document.working.file.missingPages) {
        damage += u"\n\nA saved copy will not have the others.";
    }
    Warn(ShownName(document.path) + u" is damaged: " + damage);
}

// Asks about the copy of an interrupted save. There is one after a save that was killed while it wrote over the file.
std::optional<std::u16string> AskForInterruptedSave(const std::u16string& path) {
    const std::string target = base::EncodeUtf8(path);
    const auto copy = std::make_shared<std::string>();
    if (!base::AskDisk(target, [=] { *copy = base::FindInterruptedSave(target); }) || copy->empty()) return {};
    // Done before the question, which names the path that this returns.
    const std::u16string kept = base::DecodePath(base::KeepInterruptedSave(*copy, target));
    const bool isWanted = Ask(u"The last save of " + ShownName(path) +
                              u" was interrupted, and may have damaged the file.\n\nWhat was to be "
                              u"saved is whole in\n" +
                              ShownPath(kept) + u"\n\nOpen that?");
    return isWanted ? std::optional(kept) : std::nullopt;
}

std::vector<std::u16string>& FilesToRemember() {
    // Paths of opened documents wait here until FinishOpening writes them to the lists of recent
    // files.
    static std::vector<std::u16string> files;
    return files;
}

// The active document goes back into its tab.
void ParkActive(Next next) {
    ApplicationState& app = App();
    if (app.tabs.active < 0) return;
    // Unbinding comes while the document is still in `app.document`. The next line needs `active`,
    // so that is set to -1 last.
    UnbindActive(next);
    app.tabs.records[static_cast<size_t>(app.tabs.active)] = std::exchange(app.document, {});
    app.tabs.active = -1;
}

// Closes a tab without asking. When it was the active one, the tab at `next` becomes active, or the nearest that there
// is.
void RemoveTab(int32_t index, int32_t next) {
    ApplicationState& app = App();
    // While the program closes, each tab counts as the last, so that no other is bound just to be
    // closed next.
    const bool wasActive = index == app.tabs.active, isLast = TabCount() == 1 || app.closing;
    if (wasActive) ParkActive(isLast ? Next::Nothing : Next::AnotherDocument);
    // Takes the document out of the record; the rest of the record is destroyed at the end of this
    // line, and the document is closed further down.
    WorkingDocument working = std::exchange(TabAt(index), {}).working;  // what packages keep of it goes first
    app.tabs.records.erase(app.tabs.records.begin() + index);
    // Takes off 1 when the tab was left of the active one: with 3 active, closing 1 leaves 2. A
    // parked -1 stays as it is.
    app.tabs.active -= index < app.tabs.active;
    app.tabs.hovered = -1;
    // `next` counts in the shortened list. Closing tab 0 may ask for -1, which becomes 0.
    if (wasActive && !isLast) ActivateTab(std::clamp(next, 0, TabCount() - 1));
    CloseWhenIdle(std::move(working));
    if (app.closing) return;
    Relayout();
    UpdateTitle();
    InvalidateWindow();
}

// Makes a tab at the right end and binds the document there. On false the tab is still there and
// active, and OpenDocument has to remove it.
bool ShowNewDocument(WorkingDocument working, const std::u16string& path, const PhaseTimer& timer) {
    ApplicationState& app = App();
    ParkActive(Next::AnotherDocument);
    timer.Phase("ParkActive");
    app.tabs.records.emplace_back();
    app.tabs.active = TabCount() - 1;
    app.document.serial = working.serial;
    app.document.working = std::move(working);
    app.document.path = path;
    app.document.layout = PreferredLayout();
    if (ReadPreference("restoreView")) app.document.place = LoadDocState(path);
    app.fitPending = !app.document.place;
    timer.Phase("LoadDocState");
    if (!BindOrComplain()) return false;
    FocusPages();
    timer.Phase("BindActive");
    FilesToRemember().push_back(path);
    return true;
}

// The file has what the document has, and no signature holds any more.
void DescribeRewrittenFile(WorkingDocument& working) {
    FileOnDisk& file = working.file;
    // Starts from an unsigned file; the loop below then finds the signature fields that the
    // document still has, and counts those with a signature.
    file.isOpenedFile = file.hasSignatureFields = false;
    file.signatures = file.missingPages = 0;
    file.holding = 0;
    file.isCutOff = false;
    for (const int32_t number : tavro::pdfGetFieldNumbers(working.document)) {
        tavro::TFieldInfo field;
        if (!tavro::pdfGetFieldInfo(working.document, number, &field) || field.type != tavro::kFieldSignature) continue;
        file.hasSignatureFields = true;
        file.signatures += field.signature != nullptr;
    }
}

// The document is as its file has it.
void EndHistory(TabRecord& tab) {
    tab.undo.clear();
    tab.redo.clear();
    tab.dirty = tab.edited = false;
    tab.unclaimed = {};
}

}  // namespace

void ReadSavedFile() {
    // What was taken back can be done again: such a document is signed like one with changes.
    if (!HasDocument() || IsDocumentDirty() || CanRedo() || FileOf().isOpenedFile || tools::HasClosedOutline()) return;
    // Unasked, so that a password that no longer fits brings up no prompt.
    if (IsFileUnchanged(App().document.working)) ReopenActive(ActivePath(), FileOf().password, Accept::Unasked);
}

void FinishOpening() {
    RenderBookmarkedPages();
    if (FilesToRemember().empty()) return;
    std::vector<std::u16string> opened;
    // The list is emptied first, so that a later call writes nothing twice. Pruning waits for the
    // loop's end and uses the result of the last path.
    for (const std::u16string& path : std::exchange(FilesToRemember(), {})) {
        AddRecentFile(path);
        opened = RememberOpenedFile(path);
    }
    PruneDocStates(opened);
}

int32_t TabCount() {
    return static_cast<int32_t>(App().tabs.records.size());
}

int32_t ActiveTab() {
    return App().tabs.active;
}

std::vector<TabInfo> Tabs() {
    std::vector<TabInfo> tabs;
    for (int32_t index = 0; index < TabCount(); ++index) {
        const TabRecord& tab = TabAt(index);
        tabs.push_back({tab.path, tab.working.document, tab.working.pageCount, tab.dirty, tab.serial});
    }
    return tabs;
}

// The index must be in range. The reference holds until tabs are added, removed or switched, since
// a switch moves the record between `app.document` and `records`.
TabRecord& TabAt(int32_t index) {
    ApplicationState& app = App();
    return index == app.tabs.active ? app.document : app.tabs.records[static_cast<size_t>(index)];
}

bool OpenDocument(const std::u16string& givenPath, std::string password) {
    const std::u16string path = AbsolutePath(givenPath);
    for (int32_t tab = 0; tab < TabCount(); ++tab) {
        if (SameFile(TabAt(tab).path, path)) {
            chrome::ShowBackstage(false);
            return ActivateTab(tab);
        }
    }
    const HeldWork held;
    SetTypingAside();
    const PhaseTimer timer("[open] %-22s %5u ms\n");
    if (password.empty() && HasDocument()) password = FileOf().password;
    WorkingDocument working;
    const OpenResult result = OpenWorking(path, false, working, nullptr, std::move(password));
    timer.Phase("OpenWorking");
    if (result != OpenResult::Opened) {
        if (result != OpenResult::Cancelled)
            Warn(u"Could not open\n" + ShownPath(path) + u"\n\n" + WhyNotOpened(result));
        const std::optional<std::u16string> copy = AskForInterruptedSave(path);
        return copy && OpenDocument(*copy);
    }
    chrome::ShowBackstage(false);
    if (!ShowNewDocument(std::move(working), path, timer)) {
        // The new tab is the last, so its own index is clamped to the tab before it: of 4 tabs, 3
        // becomes 2.
        RemoveTab(App().tabs.active, App().tabs.active);
        return false;
    }
    TellOfMissingPages();
    // Even a file that opens may have a copy from an interrupted save. The answer stays true, as
    // the file itself is open.
    if (const std::optional<std::u16string> copy = AskForInterruptedSave(path)) OpenDocument(*copy);
    return true;
}

bool ReopenActive(const std::u16string& path, const std::string& password, Accept accept) {
    ApplicationState& app = App();
    // The file is read into a record of its own, so that a failure to open it leaves the tab
    // untouched.
    WorkingDocument working;
    const bool singlePage = app.view.Mode() == LayoutMode::SinglePage;
    if (!app.hasDocument || OpenWorking(path, singlePage, working, nullptr, password, accept) != OpenResult::Opened)
        return false;
    // Needs both documents, so it comes before the exchange.
    KeepLayersShown(tavro::pdfListLayers(app.document.working.document), working.document);
    const HeldWork held;
    UnbindActive(Next::AnotherDocument);
    TabRecord& tab = app.document;
    EndHistory(tab);
    // State bound to the document goes before the document does; `tabState` stays.
    tab.documentState.clear();
    WorkingDocument old = std::exchange(tab.working, std::move(working));
    tab.path = path;
    const bool isBound = BindOrComplain();
    CloseWhenIdle(std::move(old));
    if (!isBound) return false;
    TellOfMissingPages();
    return true;
}

void FollowRenamedFile(const std::u16string& path) {
    SavePageMarks(path);
    App().document.path = path;
    // The path is kept twice, in UTF-16 for the tab and in UTF-8 for the file, and both must
    // change together.
    FileOf().path = base::EncodeUtf8(path);
    UpdateTitle();
}

void GoOnAsSaved(const std::u16string& path, const base::FileVersion& version, WrittenHow how) {
    SavePageMarks(path);
    KeepPageIdsOfFile();
    TabRecord& tab = App().document;
    tab.path = path;
    FileOnDisk& file = tab.working.file;
    file.path = base::EncodeUtf8(path);
    file.version = version;
    file.isWritten = true;
    // Copied keeps `holding`, Anew ends with the 0 from DescribeRewrittenFile, and another way
    // just resets it.
    if (how != WrittenHow::Copied) file.holding.reset();
    if (how == WrittenHow::Anew) DescribeRewrittenFile(tab.working);
    EndHistory(tab);
    features::OnDocChanged();  // it is the same, but the panels tell of its file too
    UpdateTitle();
    InvalidateWindow();
}

bool PromptOpenDocument(const std::u16string& givenFolder) {
    std::u16string folder = givenFolder;
    if (const std::vector<std::u16string> recent = ReadRecentFiles(); folder.empty() && !recent.empty()) {
        folder = base::DecodePath(base::Directory(base::EncodeUtf8(recent.front())));
    }
    return OpenForUser(ChooseOpenFiles({.folder = folder}));
}

bool ActivateTab(int32_t index) {
    ApplicationState& app = App();
    if (index < 0 || index >= TabCount()) return false;
    if (index == app.tabs.active && app.hasDocument) return true;
    // Asked before anything is moved, so that a refusal leaves the active tab as it is.
    if (!DoesDiskAnswer(TabAt(index).working)) return false;
    const HeldWork held;
    SetTypingAside();
    ParkActive(Next::AnotherDocument);
    app.document = std::exchange(app.tabs.records[static_cast<size_t>(index)], {});
    app.tabs.active = index;
    FocusPages();
    return BindOrComplain();
}

void ActivateNextTab(int32_t step) {
    // The count is added since the remainder of a negative number is negative: from tab 0 of 3 a
    // step of -1 gives 2.
    if (TabCount() > 1) ActivateTab((App().tabs.active + step + TabCount()) % TabCount());
}

bool AskSaveTab(int32_t index) {
    const HeldWork held(HeldWork::Text::Ends);
    if (index < 0 || index >= TabCount()) return true;
    // Typing is ended before `dirty` is read, as the typed text may make the document dirty. That
    // works on the active tab, hence the switch.
    if (TabAt(index).isHalfTyped && !ActivateTab(index)) return false;
    if (index == ActiveTab() && !CommitTyping()) return false;
    const bool isDrawing = index == ActiveTab() && tools::IsDrawing();
    if (isDrawing && !Ask(u"A shape in " + ShownName(TabAt(index).path) +
                              u" is not drawn to its end, and will be lost.\nDo you want to close the document?",
                          kMessageTitle, Tone::Warning, Enter::Declines))
        return false;
    if (!TabAt(index).dirty) return true;
    // SaveDocument takes the active document, so the tab has to be in front before the answer is
    // acted on.
    if (!ActivateTab(index)) return false;
    switch (AskOrCancel(u"Save changes to " + ShownName(App().document.path) + u"?")) {
        case Answer::No:
            return true;
        case Answer::Cancel:
            return false;
        default:
            return SaveDocument();
    }
}

// The question is asked over the tab that it is about. Then the one that was read before is in front again.
void CloseTab(int32_t index) {
    if (index < 0 || index >= TabCount()) return;
    const int32_t shown = ActiveTab();
    const bool mayClose = App().closing || AskSaveTab(index);
    const bool comesBack = shown != index && ActiveTab() == index;
    if (!mayClose) {
        if (comesBack) ActivateTab(shown);
        return;
    }
    // Tabs right of the closed one move down by 1: with 3 shown before, closing 1 activates 2.
    // Otherwise the left neighbour follows, if the closed tab was the active one.
    RemoveTab(index, comesBack ? shown - (shown > index) : index - 1);
}

}  // namespace rireriredor
