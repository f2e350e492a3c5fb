// Every row of the command table: the window leads to it, it is enabled when it should be, and it does something. What
// it does in detail is for the tests of its package.

#include <cstring>
#include <set>
#include <sstream>

#include "app/chrome/commands.h"
#include "app/chrome/ribbon_tables.h"
#include "app/chrome/theme.h"
#include "app/shell/dialogs/dialog.h"
#include "app/shell/host.h"
#include "app/shell/package.h"
#include "app/shell/settings/settings.h"
#include "app/shell/window/window_chrome.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/gdi.h"
#include "platform/ui/settings.h"
#include "platform/ui/window.h"
#include "reader/speech_service.h"

namespace rireriredor {
namespace {

using Steps = std::vector<driver::Step>;
using Ids = std::set<std::string>;

// Splits at white space, and as a set it forgets order and repetition. A list spread over several
// literals needs a blank at the end of each, or two ids run together.
Ids Words(const std::string& text) {
    std::istringstream words(text);
    return {std::istream_iterator<std::string>(words), {}};
}

// These have a place on the ribbon but are expected to be disabled in all states tested here. The
// effects test asks only that the ribbon shows them.
const Ids kNeverEnabled = Words(
    "f-pages-insert-web f-pages-insert-scanner f-help-plugins f-share-files f-share-manage-shared "
    "f-share-manage-email f-share-tracker");
// Which of their programs are there is found out once in a process.
const Ids kNeedOffice = Words("f-share-evernote f-share-one-note");

// Three pages with text, and on the first a filled field, a comment and the bead of an article.
std::string Everything(const std::string& moreFields = "") {
    // The text in `moreFields` ends up in the list of form fields. " 11 0 R" adds the unsigned
    // signature field, which is in the file in any case but belongs to the form only then. The
    // three pages share one content stream, so each has the same two words. Later clicks rely on
    // the places: 100 700 hits the field and 350 680 the comment.
    return SmallPdf({"<</Type/Catalog/Pages 2 0 R/Threads[9 0 R]/AcroForm<</DA(/Helv 10 Tf 0 g)/Fields[7 0 R" +
                         moreFields + "]>>>>",
                     "<</Type/Pages/Count 3/Kids[3 0 R 4 0 R 5 0 R]/MediaBox[0 0 612 792]"
                     "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>>>",
                     "<</Type/Page/Parent 2 0 R/Contents 6 0 R/Annots[7 0 R 8 0 R]>>",
                     "<</Type/Page/Parent 2 0 R/Contents 6 0 R>>", "<</Type/Page/Parent 2 0 R/Contents 6 0 R>>",
                     PdfStreamText(Line(72, 740, "Some words.") + "8 w 72 500 m 300 500 l S"),
                     "<</Subtype/Widget/F 4/FT/Tx/T(name)/V(Ann)/Rect[72 690 200 710]>>",
                     "<</Subtype/Square/F 4/Rect[300 650 400 720]/C[1 0 0]/IC[1 1 0]/Contents(Why?)>>", "<</F 10 0 R>>",
                     "<</P 3 0 R/R[0 0 100 700]/N 10 0 R>>", "<</FT/Sig/T(buyer)>>"});
}

void CopyPicture() {
    const BITMAPINFOHEADER header{.biWidth = 40, .biHeight = 20, .biBitCount = 24};
    // A row of 40 pixels has 120 bytes, a multiple of four, so it needs no padding. The zeroed
    // memory makes the picture black.
    const HGLOBAL memory = GlobalAlloc(GMEM_MOVEABLE | GMEM_ZEROINIT, sizeof header + 3 * 40 * 20);
    std::memcpy(GlobalLock(memory), &header, sizeof header);
    GlobalUnlock(memory);
    // The order is fixed: opening, emptying so that the window becomes the owner, then handing
    // over. From then on the clipboard owns the memory, which is why it is not freed here.
    ASSERT_TRUE(OpenClipboard(MainWindow()) && EmptyClipboard() && SetClipboardData(CF_DIB, memory) &&
                CloseClipboard());
}

// Long enough for its place to come into the history of views.
void LetViewRest() {
    // Calls the timer by hand, so that no real time has to pass.
    for (int tick = 0; tick < 4; ++tick) features::OnTimer();
}

// The service can get stuck when a text is stopped just as its synthesiser starts.
void WaitForVoice(const SpeechService& speech) {
    EXPECT_TRUE(speech.HasSpoken("0 Some words.\n"));
}

// ---- When they are enabled

Ids EnabledCommands() {
    Ids enabled;
    for (const CommandDef& command : CommandTable()) {
        // The commands that need an office program are left out, since the result would depend on
        // the machine that runs the test.
        if (AppHost()->IsEnabled(command.number) && !kNeedOffice.contains(command.id)) enabled.insert(command.id);
    }
    return enabled;
}

// Those that came with "+", those that went with "-".
Ids Changes(const Ids& before, const Ids& after) {
    // From {open, copy} to {open, exit} this gives "-copy" and "+exit". Only ids in the command
    // table are looked at, so an expected id that the table does not know goes unnoticed here.
    Ids changes;
    for (const CommandDef& command : CommandTable()) {
        const bool is = after.contains(command.id);
        if (is != before.contains(command.id)) changes.insert((is ? "+" : "-") + std::string(command.id));
    }
    return changes;
}

using Commands = ReaderTest;

TEST_F(Commands, AreEnabledInTheirStatesAndInNoOthers) {
    const SpeechService speech;
    CopyText(u"");
    // Exactly what is enabled with no tab open. It is compared at the start and again when all
    // tabs have been closed.
    const Ids withoutDocument = Words(
        "open exit hand select-text-and-image night-mode day status-bar-show status-bar-hide full-screen about-app "
        "f-tool-custom-stamp-create f-tool-custom-stamp-dynamic f-tool-custom-stamp-manage "
        "f-tool-custom-stamp-favorites f-tool-keep-selected f-tool-select-annot f-view-line-weights f-view-eye-comfort "
        "f-view-sepia f-view-start-page f-view-status-bar-auto-hide f-file-batch-print f-sign-digital-ids "
        "f-sign-trusted-certs f-qat-customize f-prefs-dialog f-skins-theme f-help-user-manual f-help-center "
        "f-help-command-line f-help-set-default f-mouse-mode f-touch-mode f-form-to-sheet-combine");
    // Comparing the difference with an empty set makes a failure name the commands at fault, each
    // with its sign.
    EXPECT_EQ(Changes(withoutDocument, EnabledCommands()), Ids());

    // The file is written at once, while the table below is built. Only the opening waits for the
    // step.
    const auto opening = [this](const std::string& pdf, const char* name) {
        return driver::Step([path = Write(name, pdf)] { OpenDocument(path); });
    };
    // Puts the sign before the commands that depend on there being a comment, so ofComments("-")
    // begins with "-f-comments-show-all". They come and go together.
    const auto ofComments = [](const char* sign) {
        std::string changes;
        for (const std::string& id :
             Words("show-all hide-all open-all-popups close-all-popups summarize export fdf-email"))
            changes += sign + ("f-comments-" + id) + " ";
        return changes;
    };
    // Each row goes on from where the row before it ended, and `changes` must name all that its
    // steps switch and nothing else. A row added or moved therefore alters what the later ones
    // have to expect. Zooming to 800, for example, takes "zoom-in" away, and the way back in the
    // history of views brings it again.
    const struct {
        Steps steps;
        std::string changes;
    } states[] = {
        {{"command select-all"}, "+copy"},
        {{"command hand", "command f-view-rulers"}, "-copy +f-view-guides"},
        {{"command search-box", "type words", "key Enter", "key Esc"}, "+find-next +find-previous"},
        {{"command f-read-current-page", [&] { WaitForVoice(speech); }}, "+f-read-stop +f-read-pause"},
        {{"command f-read-stop", LetViewRest, "command zoom-to 800", LetViewRest},
         "-f-read-stop -f-read-pause -zoom-in +f-view-prev-view +first-page"},
        {{"command f-view-prev-view"}, "+zoom-in -f-view-prev-view +f-view-next-view -first-page"},
        {{"command zoom-to 25", LetViewRest}, "-zoom-out +f-view-prev-view -f-view-next-view -last-page"},
        {{"command f-view-facing"}, "+f-view-separate-cover"},
        {{"command continuous"}, "-f-view-separate-cover"},
        {{opening(Everything(), "everything.pdf")},
         ofComments("+") +
             "+zoom-out -f-view-prev-view +next-page +last-page +f-pages-delete +f-pages-move +f-pages-insert-open "
             "+f-panel-articles "
             "+f-form-reset +f-form-to-sheet-append +f-form-import +f-form-export-file "
             "+f-form-export-email"},
        {{"command next-page"}, "+first-page +previous-page"},
        {{LetViewRest, "command last-page"}, "-next-page"},  // whose foot is still to be seen
        {{opening(Everything(" 11 0 R"), "signed.pdf")}, "-first-page -previous-page +next-page +f-sign-validate"},
        {{"page 1 click 100 700", "type Bob"}, "+f-file-save +f-file-revert +f-edit-undo"},
        {{"command f-edit-undo"}, "-f-edit-undo +f-edit-redo -f-file-save -f-file-revert"},
        {{"command f-tool-select-annot", "page 1 click 350 680"}, "+f-edit-cut +copy"},
        {{"command f-edit-cut"},
         "-f-edit-cut -copy +f-edit-paste +f-edit-undo -f-edit-redo +f-file-save +f-file-revert " + ofComments("-")},
    };

    // All that no state brings are enabled with any document.
    Ids withDocument;
    // Starts from the whole table, so a new command counts as enabled with any document until a
    // state or one of the two lists above says otherwise.
    for (const CommandDef& command : CommandTable()) withDocument.insert(command.id);
    std::erase_if(withDocument, [&](const std::string& id) {
        // The first state that mentions a command tells how it began: "copy" first comes with "+",
        // so it was off, while "zoom-in" first goes with "-", so it was on and stays in the set.
        const auto first = std::ranges::find_if(states, [&](const auto& state) {
            return Words(state.changes).contains("+" + id) || Words(state.changes).contains("-" + id);
        });
        return kNeverEnabled.contains(id) || kNeedOffice.contains(id) ||
               (first != std::end(states) && Words(first->changes).contains("+" + id));
    });
    // Two pages, of which the second is empty. The states up to the opening of everything.pdf play
    // in this document.
    Open(PagesPdf({{Line(72, 700, "Some words."), {}}}));
    EXPECT_EQ(Changes(withDocument, EnabledCommands()), Ids());

    for (const auto& [steps, changes] : states) {
        // Taken anew for each row, so only what its own steps change is counted.
        const Ids before = EnabledCommands();
        ASSERT_TRUE(Run(steps));
        EXPECT_EQ(Changes(before, EnabledCommands()), Words(changes)) << "after " << steps.back().line;
    }
    while (TabCount()) ASSERT_TRUE(IsDocumentDirty() ? Run({"command close", "press No"}) : Run({"command close"}));
    EXPECT_EQ(Changes(withoutDocument, EnabledCommands()), Ids());
    // The reader belongs to the fixture and would outlive the speech service, which is local.
    // Ended here, it is gone first.
    reader.reset();
}

TEST(OutsidePrograms, DecideOnTheirCommands) {
    const TestFiles files;
    // Runs the reader as a process of its own, because one process looks for the outside programs
    // only once. The script "commands" makes it print each command with its state.
    const auto enabledWith = [&](const std::string& variable) {
        const base::ProgramResult run =
            base::RunProgram({.program = READER_TOOL,
                              .arguments = {base::EncodeUtf8(files.Write("script", "commands\n")),
                                            base::EncodeUtf8(files.Write("a.pdf", ThreePages()))},
                              .environment = {variable}});
        EXPECT_TRUE(run.Succeeded()) << run.errors;
        Ids enabled;
        std::istringstream lines(run.output);
        // Reads an id and its state together and stops at the first incomplete pair.
        for (std::string id, state; lines >> id >> state;) {
            if (state == "enabled") enabled.insert(id);
        }
        return enabled;
    };
    // The first run finds no programs in the folder of test files, the second pretends that an
    // office is there. Just these four commands may differ.
    EXPECT_EQ(Changes(enabledWith("PATH=" + files.Path("")), enabledWith("TR_OFFICE_FAKE=1")),
              Words("+f-ocr-recognize +f-email-all-tabs +f-share-evernote +f-share-one-note"));
}

// ---- What they do

using Check = std::function<bool()>;

// A command is given by its shortcut where it has one, else by `road`, else as the ribbon gives it.
struct Effect {
    std::string id;
    // Null where the answers are proof enough, as with a dialog whose text is expected.
    Check holds = nullptr;  // afterwards and not before
    Steps answers = {};     // what the user does behind the command
    // Runs before `holds` is first asked, so it may set up a state but must not bring about the
    // effect itself.
    Steps preparation = {};
    Steps road = {};
    // Reaches the command only when it is given as the ribbon gives it; a shortcut or a `road`
    // does not carry it.
    int32_t argument = 0;
    bool showsInWindow = false;  // below the ribbon

    // Assigns and then gives back a copy of the whole effect, so After, By and With can be chained
    // on a temporary: Effect{...}.After(...).By(...).
    Effect After(Steps steps) && { return preparation = std::move(steps), *this; }
    Effect By(Steps steps) && { return road = std::move(steps), *this; }
    Effect With(int32_t value) && { return argument = value, *this; }
};

// Captures the id by value and asks the program only when called, since the reader that answers is
// started long after the check was made.
Check IsChecked(const std::string& id, int32_t argument = 0) {
    return [=] { return AppHost()->IsCheckedFor(CommandFromId(id.c_str()), argument); };
}
Check Not(const Check& check) {
    return [=] { return !check(); };
}
Check TitleHas(const std::u16string& text) {
    return [=] { return WindowText(MainWindow()).find(text) != std::u16string::npos; };
}

// For commands whose whole effect is a check mark. The argument goes into the check as well as
// into the command, so Chooses("f-tool-stamp", 5) asks about stamp 5 and no other.
Effect Chooses(const std::string& id, int32_t argument = 0) {
    return {.id = id, .holds = IsChecked(id, argument), .argument = argument};
}
// Asks for more than the check mark: the picture below the ribbon has to change too.
Effect Shows(const std::string& id, Steps answers = {}) {
    return {.id = id, .holds = IsChecked(id), .answers = std::move(answers), .showsInWindow = true};
}
// Needs no check, as the script fails if the text does not appear. The default button leaves the
// document as it was.
Effect Asks(const std::string& id, const std::string& text, const std::string& button = "Cancel") {
    return {.id = id, .answers = {"expect " + text, "press " + button}};
}

// `y`: the middle of an entry at its left.
Steps InFileView(int y, Steps further = {}) {
    // The two clicks go in front of the further steps: the first opens the file view, the second
    // hits the entry. The places hold for the window of 800 by 700 that the test sets.
    further.insert(further.begin(), {"click 30 58", "click 100 " + std::to_string(y)});
    return further;
}
Steps InFillAndSign(const std::string& row) {
    return {"command f-tool-fill-sign", "press " + row};
}

std::vector<Effect> ShellEffects() {
    // The form holds the name "Ann", so resetting it is a real change and makes the document
    // unsaved.
    const Steps changed{"command f-form-reset"}, onLastPage{"command last-page"};
    // Leaves the search at its first hit, on page 1. There is one hit on each page, so the next is
    // on page 2, and the previous one goes round to page 3.
    const Steps found{"command search-box", "type words", "key Enter", "key Esc"};
    // True when a point of page 1 lies in the visible part. The page is 612 wide, so x = 611 is
    // its right edge, and with y = 1 its lower right corner. At 200 percent these are out of view,
    // as the check requires beforehand.
    const auto fits = [](float x, float y) {
        return Check([=] { return IsInDocumentArea(Reader::Point(1, x, y).x, Reader::Point(1, x, y).y); });
    };
    return {
        Asks("open", "PDF documents"),
        {"close", Not(HasDocument)},
        Asks("save-as", "Save As"),
        Asks("print", "Printer"),
        Effect{"document-properties", chrome::IsBackstageShown}.By(InFileView(142)),
        Effect{"exit", [] { return !IsWindow(MainWindow()); }}.By({"click 780 20"}),
        Asks("email-current-tab", "so the email includes them").After(changed),
        Chooses("hand").After({"command select-text-and-image"}),
        Chooses("select-text-and-image"),
        Effect{"copy", [] { return ClipboardText().starts_with(u"Some words."); }}.After({"command select-all"}),
        {"select-all", HasTextSelection},
        {"search-box", TitleHas(u"page 2 of"), {"type words", "key Enter", "key Enter", "key Esc"}},
        Effect{"find-next", TitleHas(u"page 2 of")}.After(found),
        Effect{"find-previous", TitleHas(u"page 3 of")}.After(found),
        Effect{"zoom-in", TitleHas(u" 125%")}.After({"command actual-size"}),
        Effect{"zoom-out", TitleHas(u" 75%")}.After({"command actual-size"}),
        Effect{"zoom-to", TitleHas(u" 150%")}.With(150),
        {"actual-size", TitleHas(u" 100%")},
        Effect{"fit-width", fits(611, 400)}.After({"command zoom-to 200", "page 1 move 1 400"}),
        Effect{"fit-page", fits(611, 1)}.After({"command zoom-to 200"}),
        Effect{"rotate-view-right", [] { return ViewRotation() == 90; }}.By({"command rotate-view-right"}),
        {"rotate-view-left", [] { return ViewRotation() == 270; }},
        Shows("bookmarks-panel"),
        Shows("pages-page-thumbnails"),
        {"show-hide-navigation-panels", [] { return DocumentArea().left > 0; }},
        Shows("single-page"),
        Shows("continuous").After({"command single-page"}),
        Shows("night-mode"),
        Shows("day").After({"command night-mode"}),
        Shows("status-bar-show").After({"command status-bar-hide"}),
        Shows("status-bar-hide"),
        {"full-screen", [] { return DocumentArea().top == 0; }},
        Effect{"first-page", TitleHas(u"page 1 of")}.After(onLastPage),
        Effect{"previous-page", TitleHas(u"page 2 of")}.After(onLastPage).By({"click 45 685"}),
        Effect{"next-page", TitleHas(u"page 2 of")}.By({"click 145 685"}),
        {"last-page", TitleHas(u"page 3 of")},
        {"go-to-page", TitleHas(u"page 2 of"), {"type 2", "key Enter"}},
        {"about-app", nullptr, {"expect About RirerIredor", "key Esc"}},
        Effect{"f-file-save", Not(IsDocumentDirty)}.After(changed),
        Effect{"f-file-revert", Not(IsDocumentDirty), {"press Yes"}}.After(changed).By(InFileView(383)),
        Effect{"f-edit-undo", CanRedo}.After(changed),
        Effect{"f-edit-redo", CanUndo}.After({changed[0], "command f-edit-undo"}),
    };
}

std::vector<Effect> AnnotatingEffects(const StandInPrograms& programs) {
    // The click lies within the red and yellow square, whose rectangle is 300 650 400 720.
    const Steps selected{"command f-tool-select-annot", "page 1 click 350 680"};
    // Pasting is proved by the export command: cutting the only comment disables it, and the
    // pasted one enables it again. The e-mail check keeps a reference to `programs`, which
    // therefore has to outlive these effects.
    std::vector<Effect> effects = {
        Chooses("f-tool-stamp", 5),
        Chooses("f-tool-stamp-clipboard").After({CopyPicture}),
        Effect{"f-tool-custom-stamp-palette", IsChecked("f-tool-stamp-gallery")},
        Asks("f-tool-custom-stamp-create", "Create Custom Stamp"),
        Asks("f-tool-custom-stamp-dynamic", "Create Custom Dynamic Stamp"),
        Asks("f-tool-custom-stamp-manage", "Manage Stamps", "Close"),
        Asks("f-tool-custom-stamp-favorites", "Set Favorite Stamps", "Close"),
        {"f-tool-fill-sign", IsChecked("f-fs-dot"), {"press Dot"}},
        Asks("f-fs-sign-image", "Signature image").By(InFillAndSign("Signature from Image")),
        Asks("f-fs-sign-saved", "No saved signature", "OK").By(InFillAndSign("Place Saved Signature")),
        Asks("f-fs-sign-manage", "No saved signature", "OK").By(InFillAndSign("Manage Signatures")),
        Effect{"f-edit-cut", IsDocumentDirty}.After(selected),
        Effect{"f-edit-paste", [] { return AppHost()->IsEnabled(cmd::kCommentsExport); }}.After(
            {selected[0], selected[1], "command f-edit-cut"}),
        Shows("f-comments-panel"),
        Shows("f-comments-show-all").After({"command f-comments-hide-all"}),
        Shows("f-comments-hide-all"),
        Shows("f-comments-open-all-popups"),
        Shows("f-comments-close-all-popups").After({"command f-comments-open-all-popups"}),
        {"f-comments-summarize", [] { return TabCount() == 2; }},
        Asks("f-comments-import", "Import Comments"),
        Asks("f-comments-export", "comments.xfdf"),
        {"f-comments-fdf-email",
         [&] { return programs.Arguments("xdg-email").value_or("").find("Comments: ") != std::string::npos; }},
        {"f-search-highlight", IsDocumentDirty, {"set Highlight every occurrence of = words", "press OK"}},
    };
    // The names are given without their common beginning, so "note" becomes "f-tool-note". Each
    // has to be unchecked at the start.
    for (const std::string& tool : Words(
             "typewriter textbox callout add-text highlight underline strikeout squiggly area-highlight replace-text "
             "insert-text "
             "note file-attach rectangle oval polygon cloud arrow line poly-line arc pencil eraser distance perimeter "
             "area-polygon area-circle keep-selected stamp-gallery select-annot")) {
        effects.push_back(Chooses("f-tool-" + tool));
    }
    // The first pair is spelled out to give the braces after it their type. The second text is the
    // row to press in the Fill & Sign list.
    for (const auto& [id, row] : {std::pair("f-fs-text", "Add Text"),
                                  {"f-fs-check", "Check Mark"},
                                  {"f-fs-cross", "Cross"},
                                  {"f-fs-dot", "Dot"},
                                  {"f-fs-line", "Line"},
                                  {"f-fs-rect", "Rectangle"},
                                  {"f-fs-roundrect", "Rounded Rectangle"},
                                  {"f-fs-sign-draw", "Draw Signature"},
                                  {"f-fs-sign-type", "Type Signature"}}) {
        effects.push_back(Chooses(id).By(InFillAndSign(row)));
    }
    return effects;
}

// The service is still empty when this table is built. It comes as a reference, and `speaks` looks
// into it only when the step runs, by which time the test has started it for the reading commands.
std::vector<Effect> ViewingEffects(const std::optional<SpeechService>& speech) {
    const driver::Step speaks = [&] { WaitForVoice(*speech); };
    // The view rests before and after the jump, so both places get into the history. Reading is
    // waited for until the voice has begun, so that stop and pause meet it running.
    const Steps jumped{LetViewRest, "command last-page", LetViewRest}, reading{"command f-read-current-page", speaks};
    // Stopping is possible only while something is read, so its command serves as the sign of
    // reading.
    const Check isReading = [] { return AppHost()->IsEnabled(cmd::kReadStop); };
    // Line weights and the start page are on at the beginning, so for these two the effect is that
    // the check mark goes. The word count of 6 is two words on each of three pages.
    std::vector<Effect> effects = {
        Shows("f-view-separate-cover").After({"command f-view-facing"}),
        Shows("f-view-magnifier").After({"page 1 move 100 742"}),
        Shows("f-view-cursor-coord", {"page 1 move 200 600"}),
        Chooses("f-view-marquee"),
        {"f-view-auto-scroll", [] { return ScrollY() > 0; }},
        Asks("f-view-word-count", "Words: 6", "OK"),
        Chooses("f-view-guides").After({"command f-view-rulers"}),
        {.id = "f-view-line-weights", .holds = Not(IsChecked("f-view-line-weights")), .showsInWindow = true},
        {.id = "f-view-start-page",
         .holds = Not(IsChecked("f-view-start-page")),
         .preparation = {"command close"},
         .showsInWindow = true},
        {"f-view-fit-visible", [] { return ShownZoomPercent() > 140; }},
        Effect{"f-view-prev-view", TitleHas(u"page 1 of")}.After(jumped),
        Effect{"f-view-next-view", TitleHas(u"page 3 of")}.After(
            {jumped[0], jumped[1], jumped[2], "command f-view-prev-view"}),
        Chooses("f-view-status-bar-auto-hide"),
        Shows("f-read-activate").After({"size 1200 800"}),
        {"f-read-current-page", isReading, {speaks}},
        {"f-read-from-current", isReading, {speaks}},
        Effect{"f-read-stop", Not(isReading)}.After(reading),
        Chooses("f-read-pause").After(reading),
        Chooses("f-read-speed", 4),
        Chooses("f-read-volume", 50),
    };
    // Each of these is off in a fresh reader and has to change both its check mark and the
    // picture.
    for (const std::string& id :
         Words("f-view-facing f-view-continuous-facing f-view-reverse f-view-split-v f-view-split-h "
               "f-view-split-spreadsheet "
               "f-view-read-mode f-view-reflow f-view-text-viewer f-view-loupe f-view-rulers f-view-eye-comfort "
               "f-view-sepia "
               "f-panel-layers f-panel-attachments f-panel-security f-panel-signatures f-panel-articles")) {
        effects.push_back(Shows(id));
    }
    return effects;
}

std::vector<Effect> EditingEffects(const StandInPrograms& programs) {
    const auto opening = [&](const std::string& pdf) {
        // Here the file is written when the step runs, not when the table is built. The opened
        // document becomes the active one, so the command under test works on it.
        return driver::Step([&programs, pdf] {
            base::WriteFileSafely(programs.Path("other.pdf"), pdf);
            OpenDocument(base::DecodeUtf8(programs.Path("other.pdf")));
        });
    };
    const auto pages = [](int32_t count) { return Check([=] { return PageCount() == count; }); };
    // The page counts start from three: a whole second document makes 6, a picture or a blank page
    // 4, deleting one page leaves 2, and the extracted document has 1.
    return {
        {"f-form-reset", IsDocumentDirty},
        Asks("f-form-to-sheet-append", "CSV sheet"),
        Asks("f-form-to-sheet-combine", "PDF forms"),
        Asks("f-form-import", "Forms Data Format"),
        Asks("f-form-export-file", "XFDF form data"),
        {"f-form-export-email",
         [&] { return programs.Arguments("xdg-email").value_or("").find("Form data: ") != std::string::npos; }},
        {.id = "f-form-highlight-fields", .holds = Not(IsChecked("f-form-highlight-fields")), .showsInWindow = true},
        Asks("f-pages-insert-file", "Insert Pages From File"),
        Asks("f-pages-insert-folder", "every PDF in a folder"),
        Effect{"f-pages-insert-open", pages(6), {"press Insert"}}.After({opening(ThreePages())}),
        Effect{"f-pages-insert-clipboard", pages(4), {"press Insert"}}.After({CopyPicture}),
        {"f-pages-insert-blank", pages(4), {"press Insert"}},
        Asks("f-pages-insert-into-file", "Insert Into File"),
        {"f-pages-delete", pages(2), {"press Delete", "press Yes"}},
        {"f-pages-extract", pages(1), {"press Extract"}},
        {"f-pages-rotate", IsDocumentDirty, {"press Rotate"}},
        {"f-pages-move", IsDocumentDirty, {"press Move"}},
        Asks("f-watermark-add", "Add Watermark"),
        Asks("f-watermark-update", "Update Watermark"),
        Asks("f-watermark-remove-all", "No watermark", "OK"),
        Asks("f-ocr-recognize", "Quick Recognition"),
        Asks("f-file-batch-print", "Files to print").By(InFileView(307)),
        Shows("f-edit-text", {"page 1 click 100 743"}),
        Shows("f-edit-object", {"page 1 click 100 743"}),
        Asks("f-protect-password", "Password Security"),
        Chooses("f-sign-place"),
        Asks("f-sign-document", "Digital ID"),
        Asks("f-sign-digital-ids", "Your certificates", "Close"),
        Asks("f-sign-trusted-certs", "Trusted root", "Close"),
        Asks("f-sign-time-stamp", "time stamp server"),
        Effect{"f-sign-validate", nullptr, {"expect Validate Signatures", "key Esc"}}.After(
            {opening(Everything(" 11 0 R"))}),
    };
}

// The numbers given to the export commands choose the format and travel as the argument of the
// command, as in "command f-export-excel 2".
std::vector<Effect> OtherEffects() {
    return {
        Chooses("f-home-snapshot"),
        Chooses("f-reading-bookmark"),
        {"f-qat-customize", [] { return ReadQatItemHidden(0); }},
        Asks("f-prefs-dialog", "Default zoom"),
        Effect{"f-skins-theme", [] { return CurrentSkin() == kCustomSkin; }}.By(
            InFileView(472, {"key Up", "key Enter", "press OK"})),
        {"f-help-user-manual", TitleHas(u"Manual.pdf")},
        {"f-help-center", TitleHas(u"Manual.pdf")},
        Asks("f-help-command-line", "TR_NOSTATE", "Close"),
        Asks("f-help-set-default", "PDF handler"),
        Chooses("f-mouse-mode").After({"command f-touch-mode"}),
        Chooses("f-touch-mode"),
        Asks("f-email-all-tabs", "Email All Open Tabs").After({"command f-form-reset"}),
        Asks("f-export-word", "docx"),
        Asks("f-export-excel", "xlsx").With(2),
        Asks("f-export-powerpoint", "pptx").With(4),
        Asks("f-export-xps", "xps").With(5),
    };
}

// Goes down into submenus to any depth. An entry that opens a submenu counts only for what that
// holds, not for a command of its own. A menu that contained itself would never come to an end.
bool IsInMenu(std::string_view menu, int32_t command) {
    return std::ranges::any_of(RibbonMenuItems(), [&](const RibbonMenuItem& item) {
        if (item.menuId != menu) return false;
        return *item.subMenuId ? IsInMenu(item.subMenuId, command) : item.command == command;
    });
}

bool IsOnRibbon(const char* id) {
    const int32_t command = CommandFromId(id);
    // A command may stand in the quick access bar, be a button itself, or lie in the menu of a
    // button.
    return IsInMenu("quick-access", command) || std::ranges::any_of(RibbonButtons(), [&](const RibbonButton& button) {
               return button.command == command || IsInMenu(button.menuId, command);
           });
}

Steps RoadOf(const Effect& effect) {
    const CommandDef& command = *CommandByNumber(CommandFromId(effect.id.c_str()));
    // A road given by hand comes before the shortcut, so By can test a click even where there is a
    // key for the command.
    if (!effect.road.empty()) return effect.road;
    if (*command.shortcut) return {std::string("key ") + command.shortcut};
    // Without road and shortcut only the ribbon is left. The command is still run if it is not
    // there, so its effect is reported as well.
    EXPECT_TRUE(IsOnRibbon(effect.id.c_str())) << "nothing in the window leads to it";
    return {"command " + effect.id + " " + std::to_string(effect.argument)};
}

std::vector<COLORREF> BelowRibbon() {
    const ui_test::Pixels all = ui_test::Screenshot(MainWindow());
    // The colours are stored row by row, so skipping 170 rows of a window 800 wide starts at
    // 136000. The minimum keeps the start within the picture when the window is lower than that.
    return {all.colours.begin() + std::min(170, all.height) * all.width, all.colours.end()};
}

TEST_F(Commands, AreReachedFromTheWindowAndHaveTheirEffects) {
    // Has to exist before the tables are built, because the viewing effects keep a reference to
    // it.
    std::optional<SpeechService> speech;
    const StandInPrograms programs;
    programs.AddRecorder("xdg-email");
    programs.Add("xdg-mime", "");
    Ids tried = {"f-export-office"};  // only the button of a menu
    for (const std::vector<Effect>& effects : {ShellEffects(), AnnotatingEffects(programs), ViewingEffects(speech),
                                               EditingEffects(programs), OtherEffects()}) {
        for (const Effect& effect : effects) {
            SCOPED_TRACE(effect.id);
            // Stops at an id that the command table does not know, and at one that is listed twice
            // among the effects.
            ASSERT_TRUE(CommandFromId(effect.id.c_str()) && tried.insert(effect.id).second);
            // The old reader ends before the service it may be using. The settings go while no
            // reader runs, so each effect starts from the defaults and not from what the one
            // before it chose.
            reader.reset();
            speech.reset();
            // Only the reading commands need the service, so the other effects do without it.
            if (effect.id.starts_with("f-read-")) speech.emplace();
            desktop::RemoveSettings(u"Software");
            Restart();
            // The clicks in the tables are given for this size.
            Run({"size 800 700"});
            chrome::ShowSidebar(false);  // its thumbnails come in their own time
            Open(Everything());
            features::OnTimer();  // the packages read the form and the comments
            // An effect whose preparation fails is left, and the next one starts with a fresh
            // reader.
            if (!Run(effect.preparation)) continue;
            // A check that held already would prove nothing about the command.
            EXPECT_FALSE(effect.holds && effect.holds());
            // Taken after the preparation, so the difference is due to the command and its answers
            // alone.
            const std::vector<COLORREF> before = effect.showsInWindow ? BelowRibbon() : std::vector<COLORREF>();
            Steps steps = RoadOf(effect);
            steps.insert(steps.end(), effect.answers.begin(), effect.answers.end());
            if (!Run(steps)) continue;
            // Some effects come late, such as a started program or the voice, so the check is
            // repeated until it holds or the time is up.
            EXPECT_TRUE(!effect.holds || ui_test::PumpUntil(effect.holds, 15000));
            // The window is drawn in its own time, so new pictures are taken until one differs
            // from that before.
            EXPECT_TRUE(!effect.showsInWindow || ui_test::PumpUntil([&] { return BelowRibbon() != before; }, 15000));
        }
    }
    reader.reset();
    for (const CommandDef& command : CommandTable()) {
        // Makes the tables complete: a command added to the program fails here until it has an
        // effect in one of the lists above, or is named as never enabled or needing an office and
        // is shown on the ribbon.
        const bool isOnlyShown = kNeverEnabled.contains(command.id) || kNeedOffice.contains(command.id);
        EXPECT_TRUE(isOnlyShown ? IsOnRibbon(command.id) : tried.contains(command.id)) << command.id;
    }
}

}  // namespace
}  // namespace rireriredor
