/*
 * Makes up what a user does, one script line at a time, by weighted chance and by what the reader
 * shows at the moment. Line first looks whether a dialog waits: answers_ holds lines laid up for
 * dialogs, planned_ those for the window, and a new step is invented when neither has one to give.
 * A habit may thus lay up a whole sequence, such as a command, a drag, a check and a save, and
 * return only its first line. Once the steps are used up, CloseAll has the tabs checked and
 * closed, and an empty line follows the last check.
 */
#include "random_user.h"

#include <algorithm>
#include <filesystem>
#include <iomanip>
#include <span>
#include <sstream>
#include <string_view>

#include "app/chrome/commands.h"
#include "app/shell/documents/tabs/tabs.h"
#include "app/shell/host.h"
#include "app/shell/services/tools.h"
#include "app/shell/state.h"
#include "app/shell/window/window_chrome.h"
#include "platform/base/numbers.h"
#include "platform/ui/dialog_testing.h"
#include "twin.h"
#include "watch.h"

namespace rireriredor::walk {
namespace {

namespace input = desktop::testing;
namespace fs = std::filesystem;

constexpr int kMostTabs = 4, kMostPages = 24, kMostStepsInDialogs = 14;
constexpr uint64_t kLargestFile = 1 << 20;  // copies of copies grow without end
constexpr size_t kHabits = 12, kMostFilesToInsert = 10;

// Commands by the beginnings of their ids. Those that are never chosen end the program, speak, use the network or go on
// by themselves.
constexpr std::string_view kNever[] = {"exit", "f-read-", "f-sign-time-stamp", "f-view-auto-scroll"};
constexpr std::string_view kTools[] = {"f-tool-", "f-fs-", "f-edit-text", "f-edit-object", "hand", "select-text"};
constexpr std::string_view kEdits[] = {"f-pages-",   "f-watermark-", "f-form-",    "f-comments-",  "f-search-",
                                       "f-edit-cut", "f-edit-paste", "f-protect-", "f-sign-place", "f-panel-"};
constexpr std::string_view kLongWork[] = {"save-as", "f-export-",         "f-pages-insert-f", "f-pages-extract",
                                          "f-ocr-",  "f-comments-import", "f-watermark-",     "f-view-word-count"};
// The empty beginning fits every id, so this offers all enabled commands but those in kNever.
constexpr std::string_view kAny[] = {""};
constexpr std::string_view kPages[] = {"f-pages-"};
constexpr std::string_view kPapers[] = {"f-pages-", "f-form-", "f-protect-", "f-sign-", "f-file-revert"};
// Views that stand in place of the pages: while one of them is on, little can be edited.
constexpr const char* kInPlaceOfPages[] = {"f-view-reflow", "f-view-text-viewer", "f-view-read-mode", "full-screen"};

bool IsAmong(std::string_view id, std::span<const std::string_view> beginnings) {
    return std::ranges::any_of(beginnings, [id](std::string_view beginning) { return id.starts_with(beginning); });
}

std::vector<std::string> EnabledCommands(std::span<const std::string_view> beginnings) {
    std::vector<std::string> ids;
    int32_t pagesOfAll = 0;
    for (const TabInfo& tab : Tabs()) pagesOfAll += tab.pageCount;
    // Inserting documents into each other makes them grow fast. 24 pages in this document and 72
    // in all tabs still allow it; one more on either count takes the insert commands away.
    const bool hasManyPages = PageCount() > kMostPages || pagesOfAll > 3 * kMostPages;
    for (const CommandDef& row : CommandTable()) {
        if (!IsAmong(row.id, beginnings) || IsAmong(row.id, kNever)) continue;
        if (hasManyPages && std::string_view(row.id).starts_with("f-pages-insert")) continue;
        if (AppHost()->IsEnabled(row.number)) ids.emplace_back(row.id);
    }
    return ids;
}

std::string Words(tavro::Point point) {
    return " " + base::FormatFixed(point.x, 0) + " " + base::FormatFixed(point.y, 0);
}

// The caller has to make sure that there is a line.
std::string TakeFirst(std::deque<std::string>& lines) {
    std::string line = std::move(lines.front());
    lines.pop_front();
    return line;
}

std::string Others(const std::string& verb, const std::string& file, const std::string& other) {
    std::ostringstream step;
    // Folder::LetOthersWrite reads the names with std::quoted too, so blanks and quotation marks
    // in them survive.
    step << "others " << verb << ' ' << std::quoted(file) << ' ' << std::quoted(other);
    return step.str();
}

}  // namespace

std::string RandomUser::NextLine() {
    const std::string line = Line();
    // Such a line speaks of the step behind it, so Line must not slip anything in between the two.
    isForNext_ = line.starts_with("check ") || line.starts_with("meanwhile ");
    return line;
}

std::string RandomUser::Line() {
    const Offer offer = input::OfferOnScreen();
    const bool isModal = input::WaitingForUser().identity;
    if (!isModal) stepsInDialogs_ = 0;
    // No dialog is open and nothing is planned that could open one, so these answers are left over
    // from a dialog that did not come. Kept, they would go to a wrong one.
    if (!isModal && planned_.empty()) answers_.clear();
    if (isModal && !answers_.empty()) return TakeFirst(answers_);
    if (isModal && closing_) return OneOf({"press No", "press Cancel", "press OK", "key Esc"});
    // Stands before the planned lines on purpose: a shortcut may come between any two steps of a
    // sequence, and more often while something is being typed.
    if (!isModal && !closing_ && !isForNext_ && HasDocument() && Chance(IsTyping() ? 15 : 5)) return InBetween();
    if (!isModal && !planned_.empty()) return TakeFirst(planned_);
    if (closing_) return Closing();
    // Only invented steps are counted; laid up lines, answers to dialogs and the work of closing
    // cost nothing.
    --stepsLeft_;
    // A modal dialog has to be dealt with. One that leaves the window usable shares the steps with
    // it.
    if (isModal || (offer.kind != Offer::Kind::Nothing && Chance(60))) return InDialog(offer);
    if (stepsLeft_ >= 0) return InWindow();
    const std::string first = CloseAll();
    // CloseAll has already planned what comes after its first line, so that line goes to the
    // front. The second call of Line finds it there and returns it, without coming here again.
    planned_.push_front(first);
    return Line();
}

std::string RandomUser::InWindow() {
    if (!brokenFile_.empty() && Chance(10)) {
        // The name is forgotten as the file gets whole bytes again, so the repair happens once.
        return Others("replace", std::exchange(brokenFile_, {}), OldFile({".pdf"}));
    }
    if (diskIsBad_ && Chance(15)) {
        diskIsBad_ = false;
        return "disk fine";
    }
    const std::string line = InDocument();
    // The check is put only before a step that stands alone. Where lines or answers are laid up,
    // the step is the beginning of a sequence.
    if (!HasDocument() || !planned_.empty() || !answers_.empty() || !Chance(12)) return line;
    planned_.push_back(line);
    return "check step";
}

std::string RandomUser::InDocument() {
    using Habit = std::pair<int, std::string (RandomUser::*)()>;
    // Weights, not percentages: InDocument adds them up itself, so a row can change without the
    // others. Tool has 270 of 1169 here, nearly a quarter.
    static constexpr Habit kAnything[] = {
        {130, &RandomUser::OnPage}, {270, &RandomUser::Tool},     {230, &RandomUser::Command},
        {75, &RandomUser::Key},     {15, &RandomUser::Type},      {90, &RandomUser::BesidePages},
        {35, &RandomUser::Undo},    {30, &RandomUser::Redo},      {16, &RandomUser::Open},
        {15, &RandomUser::Save},    {55, &RandomUser::SwitchTab}, {8, &RandomUser::Close},
        {45, &RandomUser::Check},   {8, &RandomUser::Sign},       {2, &RandomUser::CloseAll},
        {40, &RandomUser::Pages},   {8, &RandomUser::Attachment}, {12, &RandomUser::OtherProgram},
        {20, &RandomUser::Disk},    {20, &RandomUser::Meanwhile}, {20, &RandomUser::Hide},
        {25, &RandomUser::Write}};
    // Leaves out Tool, BesidePages, Attachment and Hide, and gives Pages 150 where kAnything has
    // 40.
    static constexpr Habit kPapersOnly[] = {
        {300, &RandomUser::OnPage}, {150, &RandomUser::Command},  {90, &RandomUser::Key},
        {60, &RandomUser::Type},    {40, &RandomUser::Undo},      {35, &RandomUser::Redo},
        {20, &RandomUser::Open},    {30, &RandomUser::Save},      {45, &RandomUser::SwitchTab},
        {10, &RandomUser::Close},   {45, &RandomUser::Check},     {25, &RandomUser::Sign},
        {2, &RandomUser::CloseAll}, {150, &RandomUser::Pages},    {8, &RandomUser::OtherProgram},
        {20, &RandomUser::Disk},    {20, &RandomUser::Meanwhile}, {40, &RandomUser::Write}};
    if (chrome::IsBackstageShown()) return Chance(50) ? "key Esc" : Open();
    // The habits below ask for the current page and its contents, so without a document none of
    // them may run.
    if (!HasDocument()) return Chance(70) ? Open() : Command();
    static constexpr Habit kWithTwin[] = {
        {250, &RandomUser::OnPage}, {170, &RandomUser::Command}, {60, &RandomUser::Key},  {60, &RandomUser::Type},
        {40, &RandomUser::Undo},    {25, &RandomUser::Redo},     {90, &RandomUser::Save}, {50, &RandomUser::Sign},
        {110, &RandomUser::Pages},  {80, &RandomUser::Write},    {10, &RandomUser::Lock}};
    // Without this most entries would be left after a single text, as the habits lead elsewhere.
    if (IsTyping() && Chance(55)) return Chance(70) ? Type() : Key();
    for (const char* id : kInPlaceOfPages) {
        if (AppHost()->IsChecked(CommandFromId(id)) && Chance(15)) return std::string("command ") + id;
    }
    if (gesturesLeft_ > 0) {
        // Tool has set the number, so that a tool just chosen is also used on the page before
        // another habit takes over.
        --gesturesLeft_;
        if (Chance(20))
            planned_.push_back("key " + OneOf({"Enter", "Delete", "Ctrl+C", "Ctrl+X", "Ctrl+Z", "Ctrl+Z", "Ctrl+Y"}));
        return OnPage();
    }
    const std::span<const Habit> habits = work_ == Work::Papers  ? std::span<const Habit>(kPapersOnly)
                                          : work_ == Work::Twins ? std::span<const Habit>(kWithTwin)
                                                                 : kAnything;
    int sum = 0;
    for (const auto& [weight, habit] : habits) sum += weight;
    // Goes down the rows and takes off their weights until the rest is negative. With 130, 270 and
    // 230 at the top, 129 ends in the first row, 130 in the second and 400 in the third. As the
    // throw is below the sum, the loop ends within the table.
    int thrown = Below(static_cast<size_t>(sum));
    const Habit* row = habits.data();
    while ((thrown -= row->first) >= 0) ++row;
    return (this->*row->second)();
}

std::string RandomUser::CommandAmong(const std::vector<std::string>& ids) {
    if (ids.empty()) return Open();
    // Faults lie between a few commands that are used again and again, which an even choice among all seldom does.
    std::vector<std::string> habits;
    // Chosen out of ids, so a command that was used but is disabled now does not come back.
    std::ranges::copy_if(ids, std::back_inserter(habits),
                         [this](const auto& id) { return std::ranges::count(used_, id); });
    const std::string id = OneOf(!habits.empty() && Chance(45) ? habits : ids);
    // The same id may stand here several times; the list holds the last twelve uses, not twelve
    // different commands.
    used_.push_back(id);
    if (used_.size() > kHabits) used_.pop_front();
    if (id == "zoom-to") return "command zoom-to " + OneOf({"10", "50", "100", "400"});
    return "command " + id + (Chance(15) ? " " + base::FormatInt(Below(4)) : "");
}

std::string RandomUser::Command() {
    if (work_ != Work::Anything) return CommandAmong(EnabledCommands(kPapers));
    return CommandAmong(Chance(55) ? EnabledCommands(kEdits) : EnabledCommands(kAny));
}

std::string RandomUser::Tool() {
    gesturesLeft_ = 1 + Below(3);
    // An entry that is written twice comes up more often, here and in the other lists.
    if (Chance(35))
        return "command " + OneOf({"f-tool-select-annot", "f-tool-select-annot", "hand", "hand", "f-edit-object"});
    return CommandAmong(EnabledCommands(kTools));
}

tavro::Point RandomUser::PointIn(const tavro::Rect& area) {
    // Edges and corners are where outlines and grips are.
    const auto share = [this] { return Chance(25) ? Below(3) / 2.0 : Below(1000) / 1000.0; };
    // In the first case share is 0, 0.5 or 1, so an area from x 100 to 300 gives 100, 200 or 300,
    // else some thousandth part of the way. x and y are thrown apart, so an edge is met more often
    // than a corner.
    return {area.x0 + share() * area.Width(), area.y0 + share() * area.Height()};
}

// Most of a page is empty, so annotations, fields and text are aimed at.
tavro::Point RandomUser::PointOn(int32_t page) {
    tavro::PageGeometry geometry;
    App().view.Geometry(page, &geometry);
    tavro::Rect area;
    if (Chance(45)) {
        const std::vector<int32_t> annotations = tavro::pdfGetPageAnnots(ActiveDocument(), page);
        tavro::TAnnotationInfo info;
        if (!annotations.empty()) tavro::pdfGetAnnotInfo(ActiveDocument(), OneOf(annotations), &info);
        area = info.rect;
    } else if (Chance(45)) {
        const std::vector<SelectionRect>& lines = PageLineBoxes(ActiveDocument(), page);
        if (!lines.empty()) area = OneOf(lines).Box();
    }
    // An annotation may reach beyond the visible page. Where nothing was aimed at, or nothing of
    // it can be seen, the area is empty and the whole visible box takes its place.
    area = area.Intersected(geometry.VisibleBox());
    return PointIn(area.IsEmpty() ? geometry.VisibleBox() : area);
}

std::string RandomUser::OnPage() {
    const int32_t page = Chance(88) ? App().CurrentPage() : 1 + Below(static_cast<size_t>(PageCount()));
    const bool drags = Chance(55);
    std::string line = "page " + base::FormatInt(page) + (drags ? " drag" : " click");
    // A click has one point, a drag mostly two and sometimes four, which makes a bent path.
    for (int points = !drags ? 1 : Chance(85) ? 2 : 4; points > 0; --points) line += Words(PointOn(page));
    if (drags && Chance(6)) return line + " " + OneOf({"Esc", "Ctrl+Z", "Ctrl+Y", "Ctrl+S", "Ctrl+Tab", "Delete"});
    if (!drags && Chance(35)) return line + " " + OneOf({"double", "right"});
    return Chance(10) ? line + " " + OneOf({"Ctrl+", "Shift+"}) : line;
}

// The sidebar and what the packages have put round the pages.
std::string RandomUser::BesidePages() {
    const WindowState& window = App().window;
    // The sidebar lies left of belowTabs at the same height. When it is hidden this rectangle has
    // no width and is erased below with other empty ones.
    std::vector<RECT> parts = {{0, window.belowTabs.top, window.belowTabs.left, window.belowTabs.bottom},
                               window.belowTabs};
    for (const ReservedBand& band : window.bands) parts.push_back(band.rect);
    std::erase_if(parts, [](const RECT& part) { return IsRectEmpty(&part); });
    if (parts.empty() || Chance(6))
        return OneOf({"size 1280 800", "size 1100 700", "size 700 500", "dpi 96", "dpi 120"});
    const RECT part = OneOf(parts);
    // right and bottom of a RECT lie just outside it. A part from 0 to 200 has its last pixel at
    // 199 and gives 1 to 198, so the outermost pixels on all sides are left out.
    tavro::Rect area{part.left + 1.0, part.top + 1.0, part.right - 2.0, part.bottom - 2.0};
    if (Chance(50)) area.y1 = area.y0 + area.Height() / 3;  // lists begin at the top
    const std::string at = Words(PointIn(area));
    if (Chance(10)) return "wheel" + at + " " + OneOf({"120", "-120", "-600", "120 Ctrl+", "-120 Ctrl+"});
    if (Chance(20)) return "drag" + at + Words(PointIn(area));
    return "click" + at + OneOf({"", "", "", " double", " right"});
}

std::string RandomUser::Key() {
    return "key " +
           OneOf({"Esc",       "Esc",    "Enter",  "Enter",  "Tab",    "Shift+Tab", "Delete",     "Delete",  "Delete",
                  "Backspace", "Space",  "Up",     "Down",   "Left",   "Right",     "Home",       "PageUp",  "PageDown",
                  "Ctrl+A",    "Ctrl+C", "Ctrl+X", "Ctrl+V", "Ctrl+Z", "Ctrl+Y",    "Ctrl+Enter", "Ctrl+Tab"});
}

// A text to type. None leads out of the folder where it is taken for a path.
std::string RandomUser::Text() {
    if (Chance(25)) return lastText_;  // a new password is typed twice
    // The number makes each word a new one, and the x closes it, so that the first word is not
    // found inside the twelfth: 1x does not occur in 12x.
    if (work_ == Work::Twins && Chance(50)) return lastText_ = kOwnWord + base::FormatInt(++words_) + "x";
    return lastText_ = OneOf({"1", "1", "2", "2", "3", "1-2", "40", "0", "-1", "99999", "e", "page",
                              "a (b) \\ <c> & \"d\"", "Zo\u00EB \u0416\u0443\u043A", "\u65E5\u672C \U0001F600",
                              "Some more words than there is room for in one line of a narrow box"});
}

std::string RandomUser::Type() {
    return "type " + Text();
}

// Writes on the page or into a field, with something in between.
std::string RandomUser::Write() {
    const std::string page = "page " + base::FormatInt(App().CurrentPage());
    const std::string from = Words(PointOn(App().CurrentPage()));
    // Pushed to the front in reverse. The lines come out as the command, the click or drag, a
    // text, something in between and a second text. If InBetween plans a way back to the tab, that
    // comes before the second text.
    planned_.push_front(Type());
    planned_.push_front(InBetween());
    planned_.push_front(Type());
    if (Chance(50)) {
        planned_.push_front(page + " click" + from);
        return "command hand";
    }
    planned_.push_front(page + " drag" + from + Words(PointOn(App().CurrentPage())));
    return "command " + OneOf({"f-tool-typewriter", "f-tool-typewriter", "f-tool-callout", "f-tool-note"});
}

std::string RandomUser::Undo() {
    // Mostly no further undo, else up to four behind the one that is returned.
    planned_.insert(planned_.end(), static_cast<size_t>(Chance(70) ? 0 : Below(5)), "command f-edit-undo");
    if (Chance(25)) planned_.emplace_back("check screen");
    return "command f-edit-undo";
}

std::string RandomUser::Redo() {
    return "command f-edit-redo";
}

std::string RandomUser::OldFile(const std::vector<std::string>& extensions) {
    std::vector<std::string> names = FilesInFolder();
    // Copies of large files would be inserted and saved again and again, so these are not offered.
    std::erase_if(names, [](const std::string& name) { return base::StampOfFile(name).size > kLargestFile; });
    if (Chance(95) && !extensions.empty()) {
        std::erase_if(names,
                      [&](const std::string& name) { return !std::ranges::count(extensions, base::Extension(name)); });
    }
    // The step names something even when there is no candidate, so a caller that depends on the
    // kind, like Sign, has to look at the extension.
    return names.empty() ? "none" : OneOf(names);
}

std::string RandomUser::Open() {
    if (Chance(4)) return "open " + Unreadable();
    // At the limit a tab is closed instead, which makes room for a later Open.
    return TabCount() < kMostTabs ? "open " + OldFile({".pdf"}) : Close();
}

std::string RandomUser::Unreadable() {
    // 304 characters, where the usual Linux file systems allow 255 bytes in a name.
    static const std::string tooLong = std::string(300, 'x') + ".pdf";
    return OneOf({"loop.pdf", "locked/file.pdf", "locked", "gone.pdf", tooLong.c_str()});
}

std::string RandomUser::SwitchTab() {
    return TabCount() > 1 ? "tab " + base::FormatInt(1 + Below(static_cast<size_t>(TabCount()))) : Open();
}

// Saves, with something to save.
std::string RandomUser::Save() {
    // A document without changes gets a shape first, so that the save has something to write.
    if (!IsDocumentDirty()) {
        const int32_t page = App().CurrentPage();
        const std::string from = Words(PointOn(page));
        planned_ = {"command " + OneOf({"f-tool-rectangle", "f-tool-highlight", "f-tool-typewriter"}),
                    "page " + base::FormatInt(page) + " drag" + from + Words(PointOn(page))};
    }
    // Added behind the shape, if there is one. The lines come out as tool, drag, check and save,
    // or as check and save alone when the document was dirty already.
    planned_.insert(planned_.end(),
                    {"check shown", "command " + OneOf({"f-file-save", "f-file-save", "f-file-save", "save-as"})});
    if (work_ == Work::Twins) planned_.emplace_back("anew");
    return TakeFirst(planned_);
}

// Chance alone hardly ever gets through this dialog.
std::string RandomUser::Sign() {
    const std::string id = OldFile({".p12"});
    // OldFile also gives other files now and then, or "none"; without an identity to sign with,
    // any command will do.
    if (base::Extension(id) != ".p12") return Command();
    const int32_t page = App().CurrentPage();
    const std::string from = Words(PointOn(page));
    // The drag goes to planned_ and what the dialog needs to answers_, because Line takes from
    // answers_ only while a dialog waits.
    planned_.push_back("page " + base::FormatInt(page) + " drag" + from + Words(PointOn(page)));
    answers_ = {"set #219 = " + id, "press " + OneOf({"Sign on Save", "Sign on Save", "Sign and Save Copy As..."})};
    if (Chance(50)) planned_.insert(planned_.end(), {"check shown", "command f-file-save"});
    return "command f-sign-place";
}

// A password takes the same text twice.
std::string RandomUser::Lock() {
    const std::string password = "w" + base::FormatInt(Below(3));
    answers_ = {"set #201 = on", "set #202 = " + password, "set #203 = " + password, "press Apply on Save"};
    planned_.insert(planned_.end(), {"check shown", "command f-file-save"});
    return "command f-protect-password";
}

// Changes pages, with the first things that the dialogs ask answered, so that more come to their end.
std::string RandomUser::Pages() {
    planned_.push_back(CommandAmong(EnabledCommands(kPages)));
    // The answers have to fit the command that was drawn, so it is drawn first and then looked at.
    // It may also be an "open" line, if no page command is enabled; then there is nothing to
    // answer.
    if (planned_.back().find("-insert-") != std::string::npos && Chance(80)) {
        answers_ = {"file " + OldFile({".pdf"}), "press Insert"};
    }
    if (planned_.back().ends_with("-extract")) answers_ = {"press Extract"};
    return "check step";
}

// Opens an attachment as the desktop would, which opens PDF files with the reader.
std::string RandomUser::Attachment() {
    const std::vector<std::string> opened = OpenedAttachments();
    if (!opened.empty() && TabCount() < kMostTabs && Chance(50)) return "open " + OneOf(opened);
    answers_ = {"file " + OldFile({".pdf"})};
    planned_.push_back("page " + base::FormatInt(App().CurrentPage()) + " click" + Words(PointOn(App().CurrentPage())));
    return "command f-tool-file-attach";
}

std::string RandomUser::OtherProgram() {
    const std::string verb = OneOf({"replace", "replace", "overwrite", "touch", "touch", "truncate", "delete", "link"});
    const std::string other = OldFile({".pdf"});
    // Mostly the one that the user has before him.
    std::string file = HasDocument() ? fs::path(FileOf().path).filename().string() : "";
    // The document may come from another folder, as an attachment does, so its bare name counts
    // only if such a file is here.
    if (Chance(40) || !base::FileExists(file)) file = OldFile({".pdf"});
    // Remembered so that InWindow can put a whole file in its place later.
    if (verb == "truncate" || verb == "delete") brokenFile_ = file;
    // A link to itself would lead nowhere, as LetOthersWrite removes the file before it makes the
    // link.
    return Others(verb == "link" && file == other ? "replace" : verb, file, other);
}

std::string RandomUser::Disk() {
    diskIsBad_ = true;
    // Save returns its first line and leaves the rest planned; put back to the front, the whole
    // sequence runs on the bad disk, right after the line returned here. InWindow or CloseAll
    // mends the disk later.
    planned_.push_front(Save());
    return "disk " + OneOf({"locked", "broken", "full 0", "full 1000", "full 20000"});
}

std::string RandomUser::Meanwhile() {
    // The work that is to be disturbed comes directly behind the "meanwhile" line, and isForNext_
    // keeps them together.
    planned_.push_front(Chance(50) ? Save() : CommandAmong(EnabledCommands(kLongWork)));
    return "meanwhile " + base::FormatInt(Below(3)) + " " +
           OneOf({"press Cancel", "press Cancel", "key Esc", "key Esc", "key Enter", "key Space", "key Delete",
                  "key Ctrl+S", "key Ctrl+Z", "key Ctrl+W", "key Ctrl+Tab", "type x"});
}

// All comments, or a layer by its row in the panel.
std::string RandomUser::Hide() {
    const RECT& below = App().window.belowTabs;
    const bool hasLayers = !tavro::pdfListLayers(ActiveDocument()).empty();
    if (!hasLayers || Chance(30)) return "command " + OneOf({"f-comments-hide-all", "f-comments-show-all"});
    // The middle of the sidebar, 40 to 159 pixels below its top, where the rows of the panel are
    // expected.
    const double x = below.left / 2.0, y = below.top + 40.0 + Below(120);
    planned_.insert(planned_.end(), {"click" + Words({x, y}), "key Space"});
    return "command f-panel-layers";
}

// What may come between any two keys or clicks.
std::string RandomUser::InBetween() {
    if (TabCount() < 2 || Chance(50)) return "key Ctrl+S";
    // Mostly comes back to the same tab at once. ActiveTab counts from 0, the "tab" line from 1.
    if (Chance(60)) planned_.push_front("tab " + base::FormatInt(ActiveTab() + 1));
    return "key Ctrl+Tab";
}

std::string RandomUser::Close() {
    return "command " + OneOf({"close", "f-file-revert"});
}

std::string RandomUser::Check() {
    return "check " + OneOf({"history", "screen"});
}

std::string RandomUser::CloseAll() {
    closing_ = true;
    // Put before the checks of the tabs, so that they and the closing do not run on a bad disk.
    if (std::exchange(diskIsBad_, false)) planned_.emplace_back("disk fine");
    for (int32_t tab = 1; tab <= TabCount(); ++tab) {
        planned_.insert(planned_.end(), {"tab " + base::FormatInt(tab), "check history"});
    }
    return "check screen";
}

std::string RandomUser::Closing() {
    // The form may refuse the value, and nobody agrees to lose a shape.
    if (TabCount()) return (IsTyping() || tools::IsDrawing()) && Chance(50) ? "key Esc" : "command close";
    // The last tab is gone. With steps left the user starts over by opening something; without
    // any, the empty line follows "check rest".
    closing_ = false;
    if (stepsLeft_ < 0) planned_.emplace_back();
    return "check rest";
}

std::string RandomUser::UseControl(const input::OfferedControl& control) {
    using Kind = input::OfferedControl::Kind;
    const std::string set = "set " + control.label + " = ";
    switch (control.kind) {
        case Kind::Button:
            // A button of this kind would end the program in the middle of the walk.
            return control.caption.starts_with("Exit") ? "key Esc" : "press " + control.label;
        case Kind::Tick:
            return set + OneOf({"on", "on", "off"});
        case Kind::Number:
            return set + base::FormatInt(Below(100));
        case Kind::List:
            return set + (control.rows.empty() ? Text() : OneOf(control.rows));
        default:
            return set + (Chance(90) ? Text() : "");
    }
}

std::string RandomUser::InDialog(const Offer& offer) {
    // Line sets the count back only when no modal dialog waits, so dialogs that open each other
    // share these steps. Beyond them only lines that tend to close something are used.
    if (++stepsInDialogs_ > kMostStepsInDialogs) return OneOf({"press Cancel", "press No", "press OK", "key Esc"});
    if (Chance(10)) return OneOf({"press Cancel", "key Esc"});
    if (work_ != Work::Twins && Chance(5)) return OtherProgram();
    switch (offer.kind) {
        case Offer::Kind::OldFile:
            return "file " + (Chance(5) ? Unreadable() : OldFile(offer.extensions));
        case Offer::Kind::NewFile: {
            const std::string extension = offer.extensions.empty() ? ".bin" : OneOf(offer.extensions);
            const std::string old = Chance(10) ? OldFile({extension}) : "";
            const bool isOfKind = base::Extension(old) == extension;  // nobody saves a sheet over a document
            // If no old file was wanted or found, its extension does not fit and a name is made
            // up. There are only four, new0 to new3, so a later save often meets a file that
            // exists.
            return "file " + (isOfKind ? old : "new" + base::FormatInt(Below(4)) + extension);
        }
        case Offer::Kind::Folder:  // inserting all files into one of them, again and again, has no end
            return FilesInFolder().size() <= kMostFilesToInsert ? "file ." : "press Cancel";
        case Offer::Kind::Print:
            // Outside the current folder, where Folder would follow it like the other files.
            return "file ../printed.pdf";
        case Offer::Kind::Colour:
            return Chance(50) ? "press OK" : "set Colour = " + OneOf({"#000000", "#FF8000", "#2060C0"});
        case Offer::Kind::Dialog:
            if (Chance(25)) return OneOf({"press OK", "press OK", "press Yes", "key Enter"});
            if (Chance(5) && input::WaitingForUser().window) {  // there may be something to draw on
                const std::string from = Words(PointIn({20, 60, 400, 200}));
                return "drag" + from + Words(PointIn({20, 60, 400, 200}));
            }
            break;
        default:
            break;
    }
    // Reached by a dialog for which nothing was chosen above. One without controls still gets a
    // key, so each step does something.
    return offer.controls.empty() ? Key() : UseControl(OneOf(offer.controls));
}

}  // namespace rireriredor::walk
