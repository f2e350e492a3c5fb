/*
 * Finds text in the open document and walks from match to match, with the question, the matches of
 * one page and the running search held in App().find. FindNext first steps among the matches it
 * has on the page in view; when they run out it starts a TextSearch from the neighbouring page.
 * That search ends in OnSearchFinished, called directly if it is quick or else after a posted
 * message, and this leads to ShowMatch or SayNotFound. The Find dialog only writes the question
 * into the same state and calls FindNext.
 */
#include "app/shell/navigation/find.h"

#include <algorithm>
#include <utility>

#include "app/chrome/control_input.h"
#include "app/chrome/window_numbers.h"
#include "app/shell/dialogs/dialog.h"
#include "app/shell/dialogs/messages.h"
#include "app/shell/documents/tabs/parked_stores.h"
#include "app/shell/documents/tabs/tab_state.h"
#include "app/shell/documents/tabs/working_document.h"
#include "app/shell/navigation/navigation.h"
#include "app/shell/navigation/view_mapping.h"
#include "app/shell/services/pages.h"
#include "app/shell/services/reading_aids.h"
#include "app/shell/state.h"
#include "app/shell/window/bands.h"

namespace rireriredor {
namespace {

// Most searches end within this, and their match comes with the next paint.
constexpr std::chrono::milliseconds kMoment{30};

// The Find dialog, which stays open beside the pages.
struct FindDialog {
    FindDialog();
    void OnAnswer(int answer);
    void TakeQuestion() const;

    std::u16string text = App().find.text.substr(0, kLongestSearchText);
    bool matchCase = false;
    int forward = true;
    // Declared last and so destroyed first, while the text and the choices that its controls were
    // given still exist.
    Dialog dialog{u"Find"};
};
// Owns the open dialog; App().find.dialog holds its window and is null when it is closed.
std::unique_ptr<FindDialog> findDialog;

bool IsInView(int32_t page) {
    std::vector<int32_t> visible;
    App().view.VisiblePages(App().document.scroll, &visible);
    return std::ranges::count(visible, page) > 0;
}

// False at the last match of the page in that direction, which sends FindNext on to other pages. A
// current index of -1 or one past the end is allowed, and then steps onto the first or last match.
bool StepOnPage(bool forward) {
    FindState& find = App().find;
    const int32_t next = find.current + (forward ? 1 : -1);
    if (next < 0 || next >= static_cast<int32_t>(find.matches.size())) return false;
    find.current = next;
    return true;
}

// Where matches have come or gone since, one may be found a second time, but none is left out.
void FindAgainOnEditedPage(bool forward) {
    FindState& find = App().find;
    // The remembered place is used up by one attempt, whether or not it helps.
    const std::optional<FindState::Reached> reached = std::exchange(find.reached, std::nullopt);
    if (!reached || !IsInView(reached->page)) return;
    find.matches = PageText(App().document.working.document, reached->page).FindAll(find.text, find.matchCase);
    if (find.matches.empty()) return;
    const int32_t count = static_cast<int32_t>(find.matches.size()), more = count - reached->count;
    find.page = reached->page;
    // Shifts the index so that the step that follows skips nothing. With the third of five matches
    // reached (index 2) and four left now, forward starts from 1 and steps to 2, while backward
    // stays at 2 and steps to 1. With seven now, forward stays at 2, and backward starts from 4.
    find.current = std::clamp(reached->current + (forward ? std::min(more, 0) : std::max(more, 0)), -1, count);
}

// How far down the Find dialog covers the view where a rectangle of it is; 0 when it is beside it or further down.
int32_t CoveredAbove(const RECT& rect) {
    RECT dialog;
    if (!App().find.dialog || !GetWindowRect(App().find.dialog, &dialog)) return 0;
    POINT origin{DocumentArea().left, DocumentArea().top};
    ClientToScreen(MainWindow(), &origin);
    // From screen coordinates to those of the view, in which `rect` is given.
    OffsetRect(&dialog, -origin.x, -origin.y);
    // A dialog that reaches into the lower half is ignored, as too little room would remain
    // beneath it: in a view 800 high, one ending at 250 counts and one ending at 450 does not.
    const bool covers = rect.right > dialog.left && rect.left < dialog.right && dialog.bottom < App().ViewHeight() / 2;
    return covers ? dialog.bottom : 0;
}

// Needs find.current to be a valid index into the matches.
void ShowMatch() {
    const FindState& find = App().find;
    const std::vector<SelectionRect>& lines = find.matches[static_cast<size_t>(find.current)].lines;
    reading_aids::UncoverPages();
    // Skipped when the page is already visible, so that stepping between its matches does not jump
    // to its top first.
    if (!IsInView(find.page)) GoToPage(find.page);
    RECT rect;
    if (lines.empty() || !PageToClientRect(find.page, lines.front().Box(), rect)) return InvalidateDocumentArea();
    const int32_t height = App().ViewHeight(), width = App().ViewWidth(), margin = height / 6;
    // In a view 900 high the margin is 150; a dialog covering the upper 200 raises this to 212 at
    // normal scaling. A match at 800 then scrolls the view by 588.
    const int32_t top = std::max(margin, CoveredAbove(rect) + Scaled(12));
    if (rect.top < top || rect.bottom > height - margin) {
        ScrollToY(App().view.ScrollInRowOf(find.page, App().document.scroll + rect.top - top));
    }
    if (rect.left < 0 || rect.right > width) ScrollToX(App().view.ScrollX() + rect.left - width / 3);
    // After both scrolls, because the choice records the scroll position with the page.
    ChoosePage(find.page);
    SettleRender();
    InvalidateDocumentArea();
}

// Offered once for each tab. True when the pages have text now.
bool OfferToMakeSearchable() {
    static PerTab<bool> wasOffered;
    // Marked as offered before the question is put, so a No also counts.
    if (std::exchange(*wasOffered, true)) return false;
    return Ask(u"This PDF has pages with no searchable text: they are images.\n\nRecognise their text now, as " +
               pages::RecognitionLanguage() +
               u"?\nThey get an invisible text layer, and the search then runs again. Save afterwards to keep it.\n\n"
               u"For a text in another language answer No and choose it in Recognize Text.") &&
           pages::MakeSearchable();
}

void SayNotFound(bool forward) {
    FindState& find = App().find;
    // Noted now, because the message boxes below change the active window.
    const bool askedInDialog = find.dialog && GetActiveWindow() == find.dialog;
    const bool hasUnreadPages = pages::HasUnreadPages();
    if (hasUnreadPages && OfferToMakeSearchable()) {
        // With lastText empty, FindNext takes the question for a new one and drops the old
        // matches. If this search fails too, the offer has already been made and the path ends at
        // Inform.
        find.lastText.clear();
        FindNext(forward);
    } else {
        Inform(u"Not found: " + find.text +
               (hasUnreadPages ? u"\n\nPages that are images were not searched. Recognize Text reads them." : u""));
    }
    // The dialog is checked again, as it may have been closed meanwhile.
    if (askedInDialog && find.dialog) SetForegroundWindow(find.dialog);
}

void PlaceAbovePages(HWND dialog) {
    const ApplicationState& app = App();
    RECT size;
    if (!GetWindowRect(dialog, &size)) return;
    const RECT& area = app.window.documentArea;
    // The right edges meet: an area ending at 1000 and a dialog 300 wide give 700. A dialog wider
    // than that starts at 0.
    POINT at{std::max(area.right - (size.right - size.left), 0), area.top};
    ClientToScreen(app.window.main, &at);
    SetWindowPos(dialog, nullptr, at.x, at.y, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

FindDialog::FindDialog() {
    // Text and case are passed on with each change, so F3 uses them at once. The direction is not,
    // as only Find Next reads it.
    const auto takeQuestion = [this] { TakeQuestion(); };
    const DialogControl controls[] = {
        dialog.Text(u"Find what:", text).Limit(kLongestSearchText).OnChange(takeQuestion),
        dialog.Check(u"Match &case", matchCase).OnChange(takeQuestion),
        dialog.Radio(u"&Up", forward, false).Beside(),
        dialog.Radio(u"&Down", forward, true).Beside(),
        dialog.Answer(kAnswerOk, u"&Find Next").EnabledIf([this] { return !text.empty(); }),
    };
    dialog.Buttons({}, u"Close");
    dialog.Open([this](int answer) { OnAnswer(answer); });
    // The reader goes on beside it: F3 finds the next place from here too.
    for (const DialogControl& control : controls) PassOnShortcuts(control.Window(), App().window.main);
}

// Takes over what is asked, also before it was answered: F3 means what stands in the window.
void FindDialog::TakeQuestion() const {
    App().find.text = text;
    App().find.matchCase = matchCase;
}

void FindDialog::OnAnswer(int answer) {
    FindState& find = App().find;
    if (!answer) {
        find.dialog = nullptr;
        // This destroys the object whose method is running, so nothing of it may be touched
        // afterwards.
        findDialog.reset();
        return;
    }
    TakeQuestion();
    FindNext(forward);
}

}  // namespace

// Page and index -1 stand for no match; the remembered place goes as well.
void ForgetMatches() {
    FindState& find = App().find;
    find.page = find.current = -1;
    find.matches.clear();
    find.reached.reset();
}

void SetMatchesAside() {
    FindState& find = App().find;
    // Without matches an earlier remembered place is kept, so setting aside twice in a row does
    // not lose it. It is held in a local because ForgetMatches clears it.
    std::optional<FindState::Reached> reached = find.reached;
    if (!find.matches.empty()) reached = {find.page, find.current, static_cast<int32_t>(find.matches.size())};
    ForgetMatches();
    find.reached = reached;
}

std::u16string SearchText() {
    return App().find.text;
}

void SetSearchText(const std::u16string& text) {
    App().find.text = text.substr(0, kLongestSearchText);
}

void FindNext(bool forward) {
    ApplicationState& app = App();
    FindState& find = app.find;
    if (find.text.empty() || !app.hasDocument || app.openEditScopes) return;
    if (find.text != find.lastText || find.matchCase != find.lastMatchCase) {
        ForgetMatches();
        find.lastText = find.text;
        find.lastMatchCase = find.matchCase;
    } else if (IsSearching() && find.search->Asked().forward == forward) {
        return;
    }
    StopSearch();
    if (find.matches.empty()) FindAgainOnEditedPage(forward);
    const bool goOn = !find.matches.empty() && IsInView(find.page);
    if (goOn && StepOnPage(forward)) return ShowMatch();
    // Can be 0 or one more than the page count, as when going back from page 1.
    const int32_t first = goOn ? find.page + (forward ? 1 : -1) : app.CurrentPage();
    const WorkingDocument& working = app.document.working;
    find.search = std::make_unique<TextSearch>(
        TextSearch::Query{working.document, working.pageCount, first, find.text, find.matchCase, forward},
        [main = app.window.main] { PostMessageW(main, kSearchFinishedMessage, 0, 0); });
    // A quick search is shown here without waiting for its message. When that message arrives,
    // find.search is empty and OnSearchFinished ignores it.
    if (find.search->IsFinished(kMoment)) OnSearchFinished();
}

void OnSearchFinished() {
    FindState& find = App().find;
    if (!find.search || !find.search->IsFinished()) return;  // the message is that of an earlier search
    // Moved out first, so that SayNotFound can start another search through FindNext while this
    // one is still being finished.
    const std::unique_ptr<TextSearch> search = std::move(find.search);
    InvalidateDocumentArea();
    TextSearch::Result result = search->TakeResult();
    const bool forward = search->Asked().forward;
    ForgetMatches();
    if (!result.page) return SayNotFound(forward);
    find.page = result.page;
    find.matches = std::move(result.matches);
    // Going backward enters the page at its last match.
    find.current = forward ? 0 : static_cast<int32_t>(find.matches.size()) - 1;
    ShowMatch();
}

bool IsSearching() {
    return App().find.search != nullptr;
}

void StopSearch() {
    if (!IsSearching()) return;
    ParkSearch(std::move(App().find.search), App().window.main);
    InvalidateDocumentArea();
}

void OpenFindDialog() {
    FindState& find = App().find;
    if (!App().hasDocument) return;
    // One dialog at a time: a second request brings the open one to the front.
    if (find.dialog) {
        SetForegroundWindow(find.dialog);
        return;
    }
    findDialog = std::make_unique<FindDialog>();
    find.dialog = findDialog->dialog.Window();
    PlaceAbovePages(find.dialog);
}

}  // namespace rireriredor
