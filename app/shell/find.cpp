/*
 * Runs the text search of a document and the modeless dialog that starts it. The dialog reports to
 * OnFindDialog, which copies the text and the options into App().find and calls FindNext. FindNext
 * first steps through the matches already loaded for one page, then has FindPage ask the engine
 * for another page with the text, and ends in ShowMatch or SayNotFound. App().find carries the
 * state between calls: find.matches belong to find.page and find.current indexes into them, so the
 * three have to agree.
 */
#include "app/shell/find.h"

#include <algorithm>

#include "app/shell/feature_hooks.h"
#include "app/shell/layout.h"
#include "app/shell/messages.h"
#include "app/shell/navigation.h"
#include "app/shell/page_text.h"
#include "app/shell/state.h"
#include "app/shell/view_mapping.h"
#include "platform/ui/dialogs.h"

namespace rireriredor {
namespace {

// The dialog edits these in place.
constexpr WORD kLongestText = 256;
// FindTextW returns while its dialog is still open, so this buffer and the record have to outlive
// OpenFindDialog.
char16_t dialogText[kLongestText];
FINDREPLACEW dialogRecord;

bool IsInView(int32_t page) {
    RECT rect;
    return PageRectInView(page, rect) && rect.bottom > 0 && rect.top < App().ViewHeight();
}

// Replaces the loaded matches with those of `page`. Going backward starts at the last one: 5
// matches give current = 4. False when the page text yields none, though find.page is set by then.
bool LoadMatches(int32_t page, bool forward) {
    FindState& find = App().find;
    std::vector<TextPiece> pieces = PageText(App().document.working.document, page).FindAll(find.text, find.matchCase);
    find.matches.clear();
    for (TextPiece& piece : pieces) find.matches.push_back(std::move(piece.lines));
    find.page = page;
    find.current = forward || pieces.empty() ? 0 : static_cast<int32_t>(pieces.size()) - 1;
    return !pieces.empty();
}

// From `start` to the end and from the other end up to where it began.
bool FindPage(int32_t start, bool forward) {
    const FindState& find = App().find;
    const WorkingDocument& working = App().document.working;
    const int32_t flags = (find.matchCase ? 0 : tavro::kFindIgnoreCase) | (forward ? 0 : tavro::kFindBackward);
    const int32_t step = forward ? 1 : -1, farEnd = forward ? 1 : working.pageCount;
    // The second round starts at page 1, or at the last page when going backward. A start outside
    // the pages just skips the first round: forward from page 11 of 10 goes straight on at page 1.
    for (int round = 0; round < 2; ++round, start = farEnd) {
        while (start >= 1 && start <= working.pageCount) {
            const int32_t page = tavro::pdfFindPageWithText(working.document, start, flags, find.text.data(),
                                                            static_cast<int32_t>(find.text.size()));
            if (page <= 0) break;
            if (LoadMatches(page, forward)) return true;
            // The engine named this page but PageText found nothing on it, so the search goes on
            // behind it instead of getting the same page again.
            start = page + step;
        }
    }
    return false;
}

bool StepOnPage(bool forward) {
    FindState& find = App().find;
    const int32_t next = find.current + (forward ? 1 : -1);
    if (next < 0 || next >= static_cast<int32_t>(find.matches.size())) return false;
    find.current = next;
    return true;
}

void ShowMatch() {
    const FindState& find = App().find;
    const std::vector<PageSpaceRect>& lines = find.matches[static_cast<size_t>(find.current)];
    if (!IsInView(find.page)) GoToPage(find.page);
    RECT rect;
    if (lines.empty() || !PageToClientRect(lines.front(), rect)) return InvalidateDocumentArea();
    const int32_t height = App().ViewHeight(), width = App().ViewWidth(), margin = height / 6;
    // Puts the line a sixth of the height below the top: with height 600, scroll 1000 and rect.top
    // 550 the new scroll is 1000 + 550 - 100 = 1450.
    if (rect.top < margin || rect.bottom > height - margin) ScrollToY(App().document.scroll + rect.top - margin);
    if (rect.left < 0 || rect.right > width) ScrollToX(App().view.ScrollX() + rect.left - width / 3);
    ChoosePage(find.page);
    SettleRender();
    InvalidateDocumentArea();
}

void SayNotFound(bool forward) {
    FindState& find = App().find;
    static std::u16string lastOffered;  // asked once for each document
    if (lastOffered != App().document.path && features::CanMakeSearchable()) {
        lastOffered = App().document.path;
        if (Ask(u"This PDF has no searchable text -- its pages are images.\n\nConvert it to a searchable PDF now?\n"
                u"Every page is recognised with OCR and gets an invisible text layer; the search then runs again. "
                u"Save afterwards to keep the searchable copy.") &&
            features::MakeSearchable()) {
            // Makes FindNext treat the text as new. lastOffered is already set, so a second
            // failure under the same path ends in the message below, not in another question.
            find.lastText.clear();
            return FindNext(forward);
        }
    }
    Inform(u"Not found: " + find.text);
}

}  // namespace

void ForgetMatches() {
    FindState& find = App().find;
    find.page = find.current = -1;
    find.matches.clear();
}

void FindNext(bool forward) {
    FindState& find = App().find;
    if (find.text.empty() || !App().hasDocument) return;
    if (find.text != find.lastText || find.matchCase != find.lastMatchCase) {
        ForgetMatches();
        find.lastText = find.text;
        find.lastMatchCase = find.matchCase;
    }
    // Continues from the last match only while its page is still in view; after scrolling away the
    // search begins at the current page.
    const bool goOn = find.page > 0 && !find.matches.empty() && IsInView(find.page);
    // The rest of find.page is StepOnPage's part, so FindPage starts one page further: past the
    // last match on page 3 it looks from page 4 on.
    const int32_t start = goOn ? find.page + (forward ? 1 : -1) : App().CurrentPage();
    if ((goOn && StepOnPage(forward)) || FindPage(start, forward)) return ShowMatch();
    ForgetMatches();
    InvalidateDocumentArea();
    SayNotFound(forward);
}

void OpenFindDialog() {
    FindState& find = App().find;
    if (!App().hasDocument || find.dialog) return;
    // Leaves one place for the terminating zero, so of a longer text the first 255 characters are
    // shown.
    const size_t length = std::min<size_t>(find.text.size(), kLongestText - 1);
    *std::copy_n(find.text.begin(), length, dialogText) = 0;
    dialogRecord = {};
    dialogRecord.hwndOwner = App().window.main;
    dialogRecord.Flags = FR_DOWN | FR_HIDEWHOLEWORD;
    dialogRecord.lpstrFindWhat = dialogText;
    dialogRecord.wFindWhatLen = kLongestText;
    find.dialog = FindTextW(&dialogRecord);
}

UINT FindDialogMessage() {
    static const UINT message = RegisterWindowMessageW(u"commdlg_FindReplace");
    return message;
}

void OnFindDialog(LPARAM record) {
    FindState& find = App().find;
    const DWORD flags = reinterpret_cast<const FINDREPLACEW*>(record)->Flags;
    if (flags & FR_DIALOGTERM) {
        // The dialog is going away; without this OpenFindDialog would take it for open and return.
        find.dialog = nullptr;
    } else if (flags & FR_FINDNEXT) {
        find.text = dialogText;
        find.matchCase = (flags & FR_MATCHCASE) != 0;
        FindNext((flags & FR_DOWN) != 0);
    }
}

}  // namespace rireriredor
