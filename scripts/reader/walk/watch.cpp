/*
 * Judges the reader between the steps of a walk, above all by comparing the Look of a document at
 * one moment or place with that at another: in its tab, in a copy written as a save would write
 * it, and in its file. Heed notes what a line may touch before the line is done. For a save or a
 * step, Check remembers the state of the tab and puts the comparison off until one more line is
 * done, when BetweenSteps runs it. What is known of a document is kept under its serial. The first
 * thing that does not hold ends the process through Fault.
 */
#include "watch.h"
#include "app/shell/documents/tabs/working_document.h"

#include <malloc.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <thread>
#include <tuple>
#include <utility>

#include "app/protect/pending_protection.h"
#include "app/shell/documents/saving/saving.h"
#include "app/shell/documents/tabs/binding.h"
#include "app/shell/documents/tabs/held_work.h"
#include "app/shell/documents/tabs/parked_stores.h"
#include "app/shell/documents/tabs/tabs.h"
#include "app/shell/services/comments.h"
#include "app/shell/state.h"
#include "engine/api/fields.h"
#include "engine/api/loose_annotations.h"
#include "engine/api/signatures.h"
#include "platform/base/numbers.h"
#include "platform/base/process.h"
#include "platform/base/text.h"
#include "platform/ui/dialog_testing.h"
#include "platform/ui/window.h"

namespace rireriredor::walk {
namespace {

constexpr const char* kCopy = "../copy.pdf";
constexpr int kCoarseCell = 6;
// How much of two pictures may differ, in percent.
constexpr double kBetweenRenderers = 5, kBetweenDrawings = 0.01;
constexpr size_t kKeptHeap = size_t{96} << 20;  // fonts, icons and the clipboard stay

// A document that no tab knows of.
struct Opened : WorkingDocument {
    explicit Opened(const std::u16string& path, const std::string& password = {}) {
        if (OpenWorking(path, false, *this, nullptr, password) != OpenResult::Opened) {
            Fault(base::EncodeUtf8(path) + " cannot be opened");
        }
    }
    ~Opened() { CloseWorking(*this); }
};

// What a save of the tab would write, or what it gives to others: its layers are then as they are shown.
Look LookAsSaved(int32_t tab = ActiveTab(), Layers layers = Layers::AsSaved, bool hidesComments = false) {
    std::u16string error;
    const std::u16string copy = base::DecodeUtf8(kCopy);
    const tavro::Handle document = CompleteDocument(tab, &error);
    const tavro::TSaveOptions options{.layersAsShown = layers == Layers::AsShown};
    if (!document || WriteCopy(document, copy, options, &error) != Written::Yes) {
        Fault("the document cannot be saved: " + base::EncodeUtf8(error));
    }
    const Opened file(copy);
    tavro::pdfHideComments(file.document, hidesComments);
    return LookOf(file.document);
}

void ExpectSame(const Look& expected, const Look& found, const std::string& otherwise) {
    if (const std::string difference = Difference(expected, found); !difference.empty()) {
        Fault(otherwise + ": " + difference);
    }
}

// A file that was only touched is the same: the tab then knows its new stamp.
bool IsSameFile(const base::FileVersion& a, const base::FileVersion& b) {
    // Two digests decide alone. When one is missing the stamps do, and then a file that was only
    // touched counts as another.
    return a.digest && b.digest ? a.digest == b.digest : a.stamp == b.stamp;
}

// Libraries give their threads names; ours have that of the program.
size_t OwnThreads() {
    const auto nameIn = [](const std::filesystem::path& folder) {
        std::string name;
        std::getline(std::ifstream(folder / "comm"), name);
        return name;
    };
    size_t count = 0;
    for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task")) {
        count += nameIn(thread) == nameIn("/proc/self");
    }
    return count;
}

size_t HeapInUse() {
    const struct mallinfo2 heap = mallinfo2();
    return heap.uordblks + heap.hblkhd;
}

// The pages in view without what the packages paint over them.
Picture PagesInView() {
    ApplicationState& app = App();
    ComposedFrame frame;
    if (!app.view.Compose(app.document.scroll, app.document.zoom, app.document.rotation, &frame)) return {};
    if (frame.pagesExact != frame.pagesDrawn) return {};
    Picture picture{frame.width, frame.height, {}};
    for (int32_t y = 0; y < frame.height; ++y) {
        const auto* row = reinterpret_cast<const char*>(frame.pixels) + ptrdiff_t{y} * frame.stride;
        picture.pixels.append(row, static_cast<size_t>(3 * frame.width));
    }
    return picture;
}

}  // namespace

void Fault(const std::string& what) {
    std::cerr << "readertool: " << what << "; the files are in " << std::filesystem::current_path().string()
              << std::endl;
    // quick_exit runs no destructors, so the folder of the walk stays for whoever reads the
    // message.
    std::quick_exit(1);
}

std::u16string TextInEditor() {
    const HWND editor = GetFocus();
    if (editor == App().window.main) return {};
    std::u16string text(static_cast<size_t>(GetWindowTextLengthW(editor)) + 1, 0);
    text.resize(static_cast<size_t>(GetWindowTextW(editor, text.data(), static_cast<int>(text.size()))));
    return text;
}

// Measures how far the reader and mutool differ on the files as they came, before the walk has
// changed them. The largest distance stays in sourcesDistance_ as an allowance for later saves; a
// page that mutool does not draw counts as 100. judges_ has to be declared above folder_, which
// takes qpdf from it.
Watch::Watch(Judges judges) : judges_(std::move(judges)), folder_(judges_.qpdf) {
    for (const std::string& name : FilesInFolder()) {
        if (base::Extension(name) != ".pdf") continue;
        const std::vector<Look::Page> ours = LookOf(Opened(base::DecodeUtf8(name)).document).pages;
        const std::vector<Picture> theirs = JudgesPictures(name, ours.size(), {});
        for (size_t page = 0; page < ours.size(); ++page) {
            const double distance =
                page < theirs.size() ? Distance(ours[page].picture, theirs[page], kCoarseCell) : 100;
            sourcesDistance_ = std::max(sourcesDistance_, distance);
        }
    }
}

std::vector<Picture> Watch::JudgesPictures(const std::string& path, size_t pages, const std::string& password) const {
    const std::string size = base::FormatInt(kPictureSize);
    // With -f both sides are met exactly, whatever the shape of the page. An absolute path begins
    // with a slash, so a file name that begins with a dash is not read as an option. There may be
    // fewer pictures than pages, for which callers have to test.
    return ReadPictures(base::RunProgram({judges_.mutool,
                                          {"draw", "-q", "-p", password, "-F", "ppm", "-f", "-w", size, "-h", size,
                                           "-o", "-", base::AbsolutePath(path), "1-" + std::to_string(pages)}})
                            .output);
}

// The first call comes before the first line is done, and its counts are what CheckRest measures
// against. The folder is checked before the postponed comparison runs, since CheckSave and
// CheckStep ask it what was last written.
void Watch::BetweenSteps() {
    if (!threadsAtStart_) {
        threadsAtStart_ = OwnThreads();
        heapAtStart_ = HeapInUse();
    }
    if (App().openEditScopes) Fault("an edit scope is still open");
    for (int32_t index = 0; index < TabCount(); ++index) FollowTab(index);
    folder_.Check();
    CheckTyping();
    // The first call after a check only marks the comparison as due, and the next one runs it:
    // after "check step" and a click, it runs when the click is over. It is taken out before it
    // runs, so it runs once.
    if (later_.first && std::exchange(later_.second, true)) std::exchange(later_.first, nullptr)();
}

void Watch::HeedTyping(const std::string& line) {
    if (desktop::testing::WaitingForUser().identity) return;
    const bool isSaveOrTab =
        line == "key Ctrl+S" || line == "key Ctrl+Tab" || line == "command f-file-save" || line.starts_with("tab ");
    const bool mayEditOther = line.starts_with("command f-pages-insert-into-file");
    // A text is held against the editor only as long as nothing could rightly change it. A further
    // line in the same tab, other than a save or a change of tabs, lets it go.
    if (typed_ && (mayEditOther || (typed_->tab == TabSerial() && !isSaveOrTab))) typed_.reset();
    if (line.starts_with("meanwhile ")) isToBeGivenUp_ = line.ends_with(" key Esc");
    if (isSaveOrTab && IsTyping() && !isToBeGivenUp_) typed_ = {TabSerial(), TextInEditor()};
}

void Watch::CheckTyping() {
    if (!typed_ || typed_->tab != TabSerial()) return;
    const std::u16string text = TextInEditor();
    // Scripts of the form may rewrite a value, so a different text passes when there are some. An
    // empty one does not: scripts excuse a changed text but not a lost one.
    const bool mayBeCalculated = !text.empty() && !tavro::pdfGetFieldScripts(ActiveDocument()).empty();
    if (text != typed_->text && !mayBeCalculated) {
        Fault("\"" + base::EncodeUtf8(typed_->text) + "\" was being typed, and now \"" + base::EncodeUtf8(text) + "\"" +
              (GetFocus() ? "" : ", and nothing has the keyboard") + (IsTyping() ? "; the editor is open" : ""));
    }
}

void Watch::Heed(const std::string& line) {
    HeedTyping(line);
    const std::string verb = line.substr(0, line.find(' ')), rest = line.substr(line.find(' ') + 1);
    // The most steps to undo that one line may leave, for CheckStep: "type abc" may leave 3, a
    // double click 2. Bytes are counted, so letters of more than one byte only raise the limit.
    presses_ = verb == "type" ? rest.size() : line.ends_with(" double") ? 2 : 1;
    if (verb == "command") command_ = rest.substr(0, rest.find(' '));
    // An empty set tells CheckOtherPages that nothing is known, and it does not look. Commands,
    // other tabs and other files go back to that, while pages named by later lines add up.
    if (verb == "command" || verb == "tab" || verb == "open") touchedPages_.clear();
    if (verb == "page")
        touchedPages_.insert(static_cast<size_t>(base::ParseInteger(rest.substr(0, rest.find(' '))).value_or(0)));
    const bool mayTouchAny = verb == "click" || verb == "drag";  // somewhere in the window
    for (int32_t page = 1; mayTouchAny && page <= PageCount(); ++page) touchedPages_.insert(static_cast<size_t>(page));
    if (line.ends_with(" Ctrl+S") && HasDocument()) folder_.ExpectSaveOf(App().document.working);
    if (verb == "file") folder_.Name(rest);
    if (verb == "set") folder_.Name(rest.substr(rest.find(" = ") + 3));
}

void Watch::FollowTab(int32_t index) {
    TabRecord& tab = TabAt(index);
    // Made at the first sight of a document and kept until CheckRest. The serial is the key,
    // because an index may come to stand for another document.
    Document& document = documents_[tab.working.serial];
    // A save begins a new history on the same document.
    if (std::exchange(document.file, tab.working.file.version.stamp) != tab.working.file.version.stamp) {
        document.start.reset();
        // From a document of its own: looking imports what the tab's may not have imported yet.
        if (IsFileUnchanged(tab.working)) document.start = LookOf(Opened(tab.path, tab.working.file.password).document);
        if (index == ActiveTab() && document.start && !tab.dirty && !IsTyping()) {
            const HeldWork held;  // an editor may be open again
            ExpectSame(LookAsSaved(), *document.start, "the tab does not show what its file is");
        }
    }
    handles_.insert(tab.working.document);
    // Undo and redo move a step from one list to the other and leave the sum as it is. At the
    // limit the oldest steps may be gone, so undoing all need not reach the start, which is then
    // forgotten.
    const size_t history = tab.undo.size() + tab.redo.size();
    if (history >= kUndoSteps) document.start.reset();
    if (document.inBackground && command_ == "f-pages-insert-into-file") {
        // The comments that come along show hidden ones again.
        const Look now = LookOf(tab.working.document);
        // This is the command after which a tab in the background may have changed, because its
        // document can be the file that takes the pages. A new page count shows it. The old look
        // is dropped either way and taken anew below.
        const bool hasTaken = now.pageCount != document.inBackground->pageCount;
        if (hasTaken && !document.hidesComments) CheckTakenPages(*document.inBackground, now, index);
        document.inBackground.reset();
    }
    if (document.inBackground && history != document.history) Fault("the history of another tab has changed");
    document.history = history;
    if (index == ActiveTab()) {
        // A comment that is added to a tab shows all of them again, if need be when the tab comes back.
        if (std::exchange(document.hidesComments, comments::AreHidden()) == comments::AreHidden())
            CheckBackground(index);
        document.inBackground.reset();
    } else if (!document.inBackground) {
        document.inBackground = LookOf(tab.working.document);
    }
}

void Watch::CheckBackground(int32_t index) {
    const WorkingDocument& working = TabAt(index).working;
    if (const std::optional<Look>& before = documents_[working.serial].inBackground) {
        ExpectSame(*before, LookOf(working.document), "a tab has changed in the background");
    }
}

Watch::Awaited Watch::AwaitedNow() {
    const protect::Protection protection = protect::ActiveProtection();
    const auto hasPassword = [](const protect::EncryptionSettings& settings) {
        return !settings.openPassword.empty() || !settings.permissionsPassword.empty();
    };
    return {protection.signatures.size(), protection.encryption && hasPassword(*protection.encryption)};
}

void Watch::CheckSave(const BeforeSave& before) {
    WorkingDocument& now = App().document.working;
    if (TabSerial() != before.tab) return;
    // The same file means that no save came through. After a save command the document must then
    // be as it was, and the signatures and the password must still wait; after other commands
    // there is nothing to judge.
    if (IsSameFile(KnownVersion(now), before.file)) {
        const bool isUndone = App().document.undo.size() != before.history;  // by a key that came meanwhile
        if (command_.find("save") == std::string::npos || isUndone) return;
        ExpectSame(before.look, LookAsSaved(), "a save that did not come to its end has changed the document");
        if (AwaitedNow() != before.awaited) Fault("a save that did not come to its end has dropped what waited for it");
        return;
    }
    const auto isIt = [&](const Folder::Written& file) { return base::SamePath(file.name, now.file.path); };
    if (std::ranges::none_of(folder_.LastWritten(), isIt)) return;  // what another program has put there was read
    // A file with a new stamp gets its start here if BetweenSteps has not given it one; value()
    // below throws without it.
    FollowTab(ActiveTab());
    const std::string password = now.file.password;
    const Opened file(base::DecodePath(now.file.path), password);
    const Look saved = LookOf(file.document);
    if (before.awaited.isPassword && !file.file.isEncrypted) Fault("the file has no password");
    // Signing adds to the document, so equality would ask too much. CheckSigned looks for losses
    // and counts signatures, and such a file does not go to mutool.
    if (before.awaited.signatures) return CheckSigned(before, saved, tavro::pdfImportSignatureCount(file.document));
    ExpectSame(before.look, saved, "the saved file is not what was shown");
    CheckAgainstJudges(now.file.path, documents_[now.serial].start.value(), password);
}

// The boxes of signatures are in the file alone.
void Watch::CheckSigned(const BeforeSave& before, const Look& saved, int32_t signatures) const {
    const std::string loss = LossBySigning(before.look, saved);
    if (!loss.empty()) Fault("the signed file has lost " + loss);
    if (signatures != before.signatures + static_cast<int32_t>(before.awaited.signatures)) {
        Fault("the file has " + base::FormatInt(signatures) + " signatures and had " +
              base::FormatInt(before.signatures));
    }
    std::cout << "# signed" << std::endl;
}

void Watch::CheckStep(const BeforeStep& before) {
    if (command_ == "f-pages-extract" || command_ == "f-pages-insert-into-file") CheckGivenPages(before.given);
    if (TabSerial() != before.tab || DocumentSerial() != before.document || IsTyping()) return;
    if (!IsSameFile(KnownVersion(App().document.working), before.file)) return;  // a save begins a new history
    const std::vector<UndoEntry>&undo = App().document.undo, &redo = App().document.redo;
    if (undo.size() < before.undo || undo.size() >= kUndoSteps) return;  // the step was an undo
    const Look now = LookAsSaved();
    if (undo.size() == before.undo) {
        // An entry that is a series can take in further changes, so the document may differ
        // although the count is the same.
        const bool goesOnWithLast = !undo.empty() && undo.back().series;
        if (!goesOnWithLast) ExpectSame(before.look, now, "something has changed without a step to undo");
        return;
    }
    const std::string label = base::EncodeUtf8(undo.back().label);
    const size_t steps = undo.size() - before.undo;
    if (steps > presses_) Fault("one command has left several steps to undo, the last \"" + label + "\"");
    if (command_.starts_with("f-pages-insert-") && redo.empty()) CheckTakenPages(before.look, now, ActiveTab());
    CheckOtherPages(before.look, now);
    // Undone as often as steps were added and then redone as often, so the tab ends where it was
    // and the walk can go on from there.
    for (size_t step = 0; step < steps; ++step) {
        if (!Undo()) Fault("\"" + label + "\" cannot be undone");
    }
    ExpectSame(before.look, LookAsSaved(), "undoing \"" + label + "\" does not give what was before");
    for (size_t step = 0; step < steps; ++step) {
        if (!Redo()) Fault("\"" + label + "\" cannot be redone");
    }
    ExpectSame(now, LookAsSaved(), "redoing \"" + label + "\" does not give what was there");
}

// Scripts may change any page when a field has a new value.
void Watch::CheckOtherPages(const Look& before, const Look& now) {
    if (touchedPages_.empty() || before.values != now.values || before.pageCount != now.pageCount) return;
    // The touched pages are put back to what they were, and the rest must then be equal. With page
    // 2 touched, pages[1] comes from before, while pages 1 and 3 are compared as they are now. A
    // difference in ways is let pass.
    Look others = now;
    for (const size_t page : touchedPages_) {
        if (page <= now.pages.size()) others.pages[page - 1] = before.pages[page - 1];
    }
    others.ways = before.ways;
    ExpectSame(before, others, "a step has changed a page that it did not touch");
}

// Checks pages that went into files.
void Watch::CheckGivenPages(const Look& given) {
    std::vector<const Look*> sources = folder_.Looks();
    sources.push_back(&given);
    for (const Folder::Written& file : folder_.LastWritten()) {
        if (!file.now) continue;
        if (file.before) sources.push_back(&*file.before);
        const bool isExtract = command_ == "f-pages-extract";
        // An extract is held against the given pages alone, whatever the file had before. A file
        // that pages are inserted into must keep what it had, and its new pages may come from any
        // of the sources, its own earlier state included.
        const std::string loss = LossBySharing(isExtract ? Look() : file.before.value_or(Look()), *file.now,
                                               isExtract ? std::vector{&given} : sources);
        if (!loss.empty()) Fault(file.name + " does not have what it was given: " + loss);
    }
}

// Checks pages that came from files and tabs.
void Watch::CheckTakenPages(const Look& before, const Look& now, int32_t taker) {
    std::vector<const Look*> sources = folder_.Looks();
    // Filled completely before pointers into it are taken, since a push_back may move the looks
    // and leave earlier pointers hanging. The taker comes in as it was before, because its present
    // state already has the new pages.
    std::vector<Look> tabs{before};
    for (int32_t tab = 0; tab < TabCount(); ++tab) {
        if (tab != taker) tabs.push_back(LookAsSaved(tab, Layers::AsShown));
    }
    for (const Look& tab : tabs) sources.push_back(&tab);
    // Blank pages and those from the clipboard come from no file or tab, so the result serves as
    // its own source.
    if (command_ == "f-pages-insert-blank" || command_ == "f-pages-insert-clipboard") sources.push_back(&now);
    const std::string loss = LossBySharing(before, now, sources);
    if (!loss.empty()) Fault("inserting pages: " + loss);
}

void Watch::CheckAgainstJudges(const std::string& path, const Look& shown, const std::string& password) const {
    if (base::Extension(path) != ".pdf") return;  // they go by the name
    folder_.ExpectSound(path);
    const std::vector<Picture> theirs = JudgesPictures(path, shown.pages.size(), password);
    for (size_t page = 0; page < shown.pages.size(); ++page) {
        if (shown.disputedPages.contains(static_cast<int32_t>(page) + 1)) continue;
        const Picture other = page < theirs.size() ? theirs[page] : Picture();
        const double distance = Distance(shown.pages[page].picture, other, kCoarseCell);
        // The allowance is what the sources differed by plus 5 between renderers: with 3 measured
        // at the start, 7.5 passes and 8.5 does not.
        if (distance <= sourcesDistance_ + kBetweenRenderers) continue;
        KeepPictures(shown.pages[page].picture, other);
        Fault("in mutool " + base::FormatFixed(distance, 1) + " % of page " + std::to_string(page + 1) + " of " + path +
              " look different");
    }
}

void Watch::CheckHistory() {
    if (!CommitTyping()) return;  // a value that the form refuses stops every save
    for (int32_t index = 0; index < TabCount(); ++index) CheckBackground(index);
    // The box of a signature that waits for the save is on the screen alone.
    if (!AwaitedNow().signatures) {
        ExpectSame(LookOf(ActiveDocument()), LookAsSaved(ActiveTab(), Layers::AsShown, comments::AreHidden()),
                   "a copy is not what is shown");
    }
    const Look end = LookAsSaved();
    CheckAgainstJudges(kCopy, end);

    std::optional<Look>& start = documents_[DocumentSerial()].start;
    if (start && !IsDocumentDirty()) ExpectSame(*start, end, "a tab without changes differs from its file");
    const size_t steps = App().document.undo.size();
    std::cout << "# to undo:";
    for (const UndoEntry& entry : App().document.undo) std::cout << " " << base::EncodeUtf8(entry.label) << ";";
    std::cout << std::endl;
    for (size_t step = 0; step < steps; ++step) {
        if (!Undo()) Fault("a step cannot be undone");
    }
    const Look undone = steps ? LookAsSaved() : end;
    // Without a known start the state after undoing all is compared with itself, which cannot
    // fail, and it becomes the start for the next check.
    ExpectSame(start.value_or(undone), undone, "undoing all does not give the start");
    start = undone;
    for (size_t step = 0; step < steps; ++step) {
        if (!Redo()) Fault("a step cannot be redone");
    }
    if (steps) ExpectSame(end, LookAsSaved(), "redoing does not give the end");
}

// The player waits between the two until the pages are drawn.
std::vector<driver::Step> Watch::ScreenSteps() {
    const auto drawAnew = [this] {
        screen_ = PagesInView();
        App().store->Pause();
        App().store->Resume({true, {}, {}});
    };
    // scroll is copied when the steps are planned. If the view has moved or changed its size
    // since, or no finished picture is there, the two cannot be compared and nothing is said.
    const auto compare = [this, scroll = App().document.scroll] {
        const Picture fresh = PagesInView();
        if (!fresh.width || fresh.width != screen_.width || scroll != App().document.scroll) return;
        if (fresh.height != screen_.height || Distance(screen_, fresh, kCoarseCell) <= kBetweenDrawings) return;
        KeepPictures(fresh, screen_);
        Fault("the window shows an old picture of a page");
    };
    return {drawAnew, compare};
}

void Watch::CheckRest() {
    // Joined first, or threads of these stores could be counted below as left over.
    JoinAllParkedStores();
    for (const tavro::Handle handle : std::exchange(handles_, {})) {
        if (tavro::pdfPageCount(handle) > 0) Fault("a document outlives its tab");
    }
    // The looks and the picture that the watch itself keeps go before the heap is measured, or
    // they would count as growth.
    documents_.clear();
    screen_ = {};
    // A thread that has been joined is still listed for a moment.
    for (int tries = 1000; OwnThreads() > threadsAtStart_; std::this_thread::sleep_for(std::chrono::milliseconds(10))) {
        if (!--tries) Fault(std::to_string(OwnThreads() - threadsAtStart_) + " threads outlive the last tab");
    }
    // Unsigned numbers cannot go below zero, so the smaller of the two is taken off: a heap that
    // has shrunk from 50 to 40 MiB has grown by 0.
    const size_t grown = HeapInUse() - std::min(HeapInUse(), heapAtStart_);
    std::cout << "# the heap has grown by " << (grown >> 20) << " MiB" << std::endl;
    if (grown > kKeptHeap) Fault("memory outlives the last tab");
}

// Called while a line is planned, so the state before a save or a step is read inside the lambdas,
// when they run. An empty list means that the check cannot be done now, and Walk::Next takes
// another line.
std::vector<driver::Step> Watch::Check(const std::string& name) {
    if (!TabCount() && name == "rest") return {[this] { CheckRest(); }};
    if (!HasDocument()) return {};
    if (name == "screen") return ScreenSteps();
    if (name == "history") return {[this] { CheckHistory(); }};
    if (name == "shown") {
        return {[this] {
            if (!CommitTyping()) return;  // the save does not happen either
            // Taken after CommitTyping, so a value that was being typed is already part of the
            // look. The lambda below holds a copy, as this step is over when CheckSave runs.
            const BeforeSave before{TabSerial(),         KnownVersion(App().document.working),
                                    LookAsSaved(),       AwaitedNow(),
                                    FileOf().signatures, App().document.undo.size()};
            Later([=, this] { CheckSave(before); });
        }};
    }
    if (name != "step") return {};
    return {[this] {
        if (!CommitTyping()) return;
        // CheckStep goes by command_, and a gesture sets none. The name of an earlier command
        // would make it look for pages that were never given or taken.
        command_.clear();  // a gesture may come
        TabRecord& tab = App().document;
        // Two looks are taken: one with the layers as saved, to compare with after undoing, and
        // one with the layers as shown, for pages that go into other files.
        const BeforeStep before{TabSerial(),
                                DocumentSerial(),
                                KnownVersion(tab.working),
                                tab.undo.size(),
                                tab.redo.size(),
                                LookAsSaved(),
                                LookAsSaved(ActiveTab(), Layers::AsShown)};
        Later([=, this] { CheckStep(before); });
    }};
}

}  // namespace rireriredor::walk
