/*
 * Runs the dialogs that delete, turn and move pages of the active document, and makes these edits
 * undoable. A command checks the input, then a function ending in WithUndo does the edit and
 * pushes two lambdas, one for undo and one for redo. Deleting and inserting share TakeOut and
 * PutBack with the roles swapped. Both work on pages noted as number and handle, which must be
 * looked up while the numbers are still right. Rotating and moving are undone by the opposite edit
 * instead. Page lists must not be empty, and those to be deleted must be ascending.
 */
#include "app/pages/organise/page_order.h"

#include <algorithm>
#include <numeric>

#include "app/pages/common/page_edits.h"
#include "app/shell/package.h"
#include "app/shell/services/forms.h"
#include "engine/api/outline.h"
#include "engine/api/pages.h"
#include "platform/base/numbers.h"

// An edit scope notices by itself which pages came, went or moved. Naming one page spares it a look at all the others.
namespace rireriredor::pages {
namespace {

// A page that is taken out stays with its document, comments and values included, until it is put back.
using PlacedPages = std::vector<tavro::TPlacedPage>;  // ascending

// Looks the handles up by the present numbers, so it has to run before a deletion but after an
// insertion.
PlacedPages PagesAt(const PageList& pages) {
    PlacedPages placed;
    for (const int32_t page : pages) placed.push_back({page, tavro::GetPageHandle(ActiveDocument(), page)});
    return placed;
}

// Deletes only when each page still has its noted number and handle, so that undo or redo cannot
// hit another page that stands there by now. A list as long as the document is refused, because
// one page must remain: 3 of 3 pages fail at once, 2 of 3 go on to the check.
bool TakeOut(const PlacedPages& pages) {
    const tavro::Handle document = ActiveDocument();
    const auto isThere = [&](const tavro::TPlacedPage& each) {
        return each.page && tavro::GetPageHandle(document, each.number) == each.page;
    };
    if (std::ssize(pages) >= tavro::pdfPageCount(document) || !std::ranges::all_of(pages, isThere)) return false;
    PageList numbers;
    for (const tavro::TPlacedPage& each : pages) numbers.push_back(each.number);
    return tavro::pdfDeletePages(document, numbers) > 0;
}

bool PutBack(const PlacedPages& pages) {
    return tavro::pdfRestorePages(ActiveDocument(), pages) != 0;
}

std::u16string CountOf(const PageList& pages) {
    return base::IntToWide(std::ssize(pages));
}

bool ConfirmPageDelete(const PageList& pages) {
    std::u16string question = pages.size() == 1 ? u"Delete page " + base::IntToWide(pages[0]) + u"?"
                                                : u"Delete " + CountOf(pages) + u" pages?";
    int32_t bookmarks = 0;
    // The binary search needs `pages` in ascending order. Bookmarks are numbered from 1.
    for (int32_t i = tavro::pdfBookmarkCount(ActiveDocument()); i > 0; --i)
        bookmarks += std::ranges::binary_search(pages, tavro::pdfBookmarkPage(ActiveDocument(), i));
    if (bookmarks == 1) question += u"\n\nThe bookmark that leads there will go with it.";
    if (bookmarks > 1) question += u"\n\n" + base::IntToWide(bookmarks) + u" bookmarks that lead there will go, too.";
    if (forms::CalculatesElsewhere(pages)) question += u"\n\nCalculated fields on other pages will keep what they say.";
    return Ask(question, u"Delete Pages");
}

bool DeletePagesWithUndo(const PageList& pages) {
    if (!PrepareForPageEdit(u"Delete Pages")) return false;
    const std::u16string label = u"Delete " + CountOf(pages) + u" page(s)";
    const PlacedPages placed = PagesAt(pages);
    // The page before the first deleted one, which stays: 4 when pages 5 to 7 go. When page 1
    // goes, 1 names the page that moves up into its place.
    const int32_t neighbour = std::max(pages[0] - 1, 1);
    {
        // The block ends the scope before the undo step is pushed and the view moves.
        EditScope scope(u"Delete pages", neighbour);
        if (!TakeOut(placed)) return scope.Cancel(), false;
    }
    // The lambdas hold their own copies of the placed pages, since they run long after this
    // function has returned.
    PushUndo({label, [placed] { return PutBack(placed); }, [placed] { return TakeOut(placed); }, pages[0]});
    GoToPage(pages[0]);
    return true;
}

// Rotates all of the pages or none.
bool RotatePageList(const PageList& pages, int32_t angle) {
    EditScope scope(u"Rotate pages", pages[0]);
    const PlacedPages placed = PagesAt(pages);
    const auto canTurn = [](const tavro::TPlacedPage& each) {
        return each.page && tavro::pdfPageHandleRotation(each.page) % 90 == 0;
    };
    // Every page is checked before the first one is turned. One page without a handle, or with a
    // rotation such as 45, stops the whole edit.
    if (!std::ranges::all_of(placed, canTurn)) return scope.Cancel(), false;
    for (const auto& [number, handle] : placed) {
        // A turned page neither comes, goes nor moves, so the scope has to be told of each one.
        scope.AddPage(number);
        // Adding 360 keeps the sum from falling below zero: 0 - 90 + 360 gives 270, and 270 + 90 +
        // 360 is 720, which gives 0.
        tavro::pdfSetPageRotation(handle, (tavro::pdfPageHandleRotation(handle) + angle + 360) % 360);
    }
    return true;
}

bool RotatePagesWithUndo(const PageList& pages, int32_t angle) {
    if (!PrepareForPageEdit(u"Rotate Pages") || !RotatePageList(pages, angle)) return false;
    // Undo turns by the opposite angle and stores no old rotations, so pages that began at
    // different rotations each get back to their own.
    PushUndo({u"Rotate " + CountOf(pages) + u" page(s)", [=] { return RotatePageList(pages, -angle); },
              [=] { return RotatePageList(pages, angle); }, pages[0]});
    return true;
}

bool MoveDocumentPage(int32_t from, int32_t to) {
    EditScope scope(u"Move page", to);
    if (!tavro::pdfMovePage(ActiveDocument(), from, to)) return scope.Cancel(), false;
    return true;
}

bool MovePageWithUndo(int32_t from, int32_t to) {
    if (!PrepareForPageEdit(u"Move Page") || !MoveDocumentPage(from, to)) return false;
    // Undo swaps the numbers. After page 2 has gone to 5, the former pages 3 to 5 are 2 to 4, and
    // moving 5 to 2 pushes them up again.
    PushUndo({u"Move page " + base::IntToWide(from) + u" to " + base::IntToWide(to),
              [=] { return MoveDocumentPage(to, from); }, [=] { return MoveDocumentPage(from, to); }, to});
    GoToPage(to);
    return true;
}

}  // namespace

// Needs the number that the first new page really has, as the handles are read by number here.
// Position 3 with a count of 2 notes pages 3 and 4.
void PushInsertUndo(const std::u16string& label, int32_t position, int32_t count) {
    PageList pages(static_cast<size_t>(count));
    std::iota(pages.begin(), pages.end(), position);
    const PlacedPages placed = PagesAt(pages);
    PushUndo({label, [placed] { return TakeOut(placed); }, [placed] { return PutBack(placed); }, position});
}

void DeletePagesCommand() {
    const std::u16string caption = u"Delete Pages";
    if (PageCount() <= 1) return Inform(u"A document must keep at least one page.", caption);
    std::u16string range = base::IntToWide(CurrentPage());
    Dialog dialog(caption);
    dialog.Text(kPageRangeLabel, range);
    AddPageCountNote(dialog);
    dialog.Buttons(u"Delete");
    PageList pages;
    dialog.check = [&] {
        return ReadPageRange(dialog, range, PageCount(), pages) &&
               (std::ssize(pages) < PageCount() || dialog.Refuse(u"You cannot delete every page."));
    };
    // Cancelling the dialog or declining the question ends the chain without a warning.
    if (dialog.Run() && ConfirmPageDelete(pages) && !DeletePagesWithUndo(pages)) {
        Warn(u"No page could be deleted.", caption);
    }
}

void RotatePagesCommand() {
    constexpr int32_t kAngles[] = {90, -90, 180};
    const std::u16string caption = u"Rotate Pages";
    if (ViewRotation()) RotateView(-ViewRotation());  // one chooses by how the pages are in the file
    std::u16string range = base::IntToWide(CurrentPage());
    int direction = 0;
    Dialog dialog(caption);
    dialog.Text(kPageRangeLabel, range);
    dialog.Choice(u"Direction", {u"Clockwise 90", u"Counter-clockwise 90", u"180"}, direction);
    dialog.Note(u"Turns the pages in the file itself, for every program and printer.");
    dialog.Buttons(u"Rotate");
    PageList pages;
    dialog.check = [&] { return ReadPageRange(dialog, range, PageCount(), pages); };
    // The angles stand in the order of the choices above. A negative direction counts as the first
    // choice, which keeps the index within the array.
    if (dialog.Run() && !RotatePagesWithUndo(pages, kAngles[std::max(direction, 0)])) {
        Warn(u"The pages could not be rotated.", caption);
    }
}

void MovePageCommand() {
    const std::u16string caption = u"Move Page";
    const int32_t count = PageCount();
    int from = CurrentPage(), to = std::min(from + 1, count);
    Dialog dialog(caption);
    dialog.Number(u"Move page", from, 0, kHighestNumber);
    dialog.Number(u"To position (1-" + base::IntToWide(count) + u")", to, 0, kHighestNumber);
    dialog.Buttons(u"Move");
    // The fields accept 0 to kHighestNumber, so the range is checked here. The smaller and the
    // larger number stand for both: with 10 pages, 0 to 5 fails on the smaller and 3 to 99 on the
    // larger.
    dialog.check = [&] {
        return (std::min(from, to) >= 1 && std::max(from, to) <= count) ||
               dialog.Refuse(u"Page numbers must be between 1 and " + base::IntToWide(count) + u".");
    };
    // Equal numbers end the command quietly. The last page starts out that way, because its
    // suggested position is its own.
    if (dialog.Run() && from != to && !MovePageWithUndo(from, to)) Warn(u"The page could not be moved.", caption);
}

}  // namespace rireriredor::pages
