/*
 * Inserts pages into the active document from files, folders, other tabs, the clipboard or as
 * blanks. Each command gathers its source, asks for the place in a shared part of the dialog, and
 * hands a set of callbacks to InsertWithUndo, which does the edit, records the undo step and shows
 * the first new page. That function also remembers the inserted block for the document, so that
 * the next insertion is offered behind the block and not behind its first page. Page numbers start
 * at 1, and a position is the number that the first new page will get.
 */
#include "app/pages/organise/insert_pages.h"

#include <algorithm>
#include <cmath>

#include "app/pages/common/page_edits.h"
#include "app/pages/organise/page_order.h"
#include "app/shell/desktop.h"
#include "app/shell/package.h"
#include "app/shell/shown_names.h"
#include "engine/api/geometry.h"
#include "engine/api/handles.h"
#include "engine/api/pages.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::pages {
namespace {

constexpr int32_t kMostBlankPages = 500;
constexpr double kSmallestSide = 3, kLargestSide = 14400;  // ISO 32000-1, annex C

// The pages that came last, the first of which is shown then. Whoever puts a document together goes on behind them.
struct NewPages {
    tavro::Handle first = nullptr, last = nullptr;
    int32_t count = 0;
};
PerDocument<NewPages> newPages;
PerTab<std::u16string> lastFolder;  // that files were taken from, for this document

// After an insertion the view is on the first new page, so "after the current page" would split
// the block. If the current page is still its first page and the block's last page is where the
// count puts it, the last one is returned: with 3 pages inserted at 5 and page 5 in view, the
// answer is 7. Only the two ends are compared, by handle, so a block that was moved apart or lost
// an end falls back to the current page.
int32_t PageToInsertAfter() {
    const int32_t first = CurrentPage(), last = first + newPages->count - 1;
    const auto is = [](int32_t page, tavro::Handle handle) {
        // A null handle never matches, which covers a document without a remembered block.
        return handle && tavro::GetPageHandle(ActiveDocument(), page) == handle;
    };
    return is(first, newPages->first) && is(last, newPages->last) ? last : first;
}

// Adds the fields for the place and runs the dialog: the number that the first new page gets, 0 when the user gave up.
int32_t RunInsertLocationDialog(Dialog& dialog) {
    constexpr int kAfterPage = 0, kBeforePage = 1;
    const int before = CurrentPage(), after = PageToInsertAfter();
    int location = kAfterPage, page = after;
    // Switches the suggested number along with the location, but only while the field holds one of
    // the two suggestions. With page 5 in view and a block up to 7, "After" offers 7 and "Before"
    // offers 5, while a typed 3 stays.
    dialog.Choice(u"Location", {u"After page", u"Before page", u"First page", u"Last page"}, location).OnChange([&] {
        if (page == before || page == after) page = location == kAfterPage ? after : before;
    });
    dialog.Number(u"Page", page, 1, kHighestNumber).EnabledIf([&] { return location <= kBeforePage; });
    AddPageCountNote(dialog);
    dialog.Buttons(u"Insert");
    // The document is checked again because it may be gone by the time the dialog ends.
    if (!dialog.Run() || !HasDocument()) return 0;
    // The field accepts numbers beyond the end, so they are cut to the last page: in a document of
    // 10 pages, 99 means page 10 and "After page" then gives position 11.
    const int32_t count = PageCount(), chosen = std::min(page, count);
    // In the order of the location choices above; the two must be changed together.
    const int32_t positions[] = {chosen + 1, chosen, 1, count + 1};
    // A negative choice is taken as "After page" and can't index in front of the array.
    return positions[std::max(location, 0)];
}

// What differs between the ways to insert. `insert` returns 0 for a failure, and must place its
// pages one behind the other from the position on. `failure` is called only after `insert`, so its
// text can use what was collected meanwhile.
struct Insertion {
    std::u16string caption, scopeLabel;
    std::function<int32_t(tavro::Handle document)> insert;  // how many pages came
    std::function<std::u16string(int32_t count)> undoLabel;
    std::function<std::u16string()> failure;
};

// Returns false when the edit wasn't allowed or no page came; in the latter case the user has been
// told. Fewer pages than wanted still count as success, and the undo step covers the number that
// really came.
bool InsertWithUndo(int32_t position, const Insertion& insertion) {
    if (!PrepareForPageEdit(insertion.caption)) return false;
    int32_t count = 0;
    {
        // The inner block ends the edit and the wait cursor before a message is shown or the undo
        // step is pushed.
        const WaitCursor wait;
        EditScope scope(insertion.scopeLabel, position);
        count = insertion.insert(ActiveDocument());
        if (count == 0) scope.Cancel();
    }
    if (count == 0) return Warn(insertion.failure(), insertion.caption), false;
    PushInsertUndo(insertion.undoLabel(count), position, count);
    GoToPage(position);
    *newPages = {tavro::GetPageHandle(ActiveDocument(), position),
                 tavro::GetPageHandle(ActiveDocument(), position + count - 1), count};
    return true;
}

// The line for one of many files that did not come, or not as a whole.
std::u16string LeftOut(const std::u16string& path, const std::u16string& problem) {
    return u"\n" + ShownName(path) + u": " + (problem.empty() ? u"No page of it could be read." : problem);
}

// Works in two passes. All files are read and snapshotted first, and only then is the document
// edited, so that the files that could be read come in as one undo step. A file that fails is
// noted and skipped, and the notes are shown together at the end.
void InsertFiles(FileList files, const std::u16string& caption, const std::u16string& label, int rows,
                 Passwords passwords, int32_t pictures = 0) {
    files.types = PageFileTypes();
    Dialog dialog(caption);
    AddFileList(dialog, label, files, rows);
    if (pictures) {
        dialog.Note(u"Pictures in the folder: " + base::IntToWide(pictures) +
                    u". Add... takes them as well, behind the chosen file.");
    }
    const int32_t position = RunInsertLocationDialog(dialog);
    if (!position || files.paths.empty()) return;
    std::vector<PageSource> sources;
    std::u16string leftOut, damaged, attachments;
    bool hadTags = false;
    {
        const WaitCursor wait;
        for (const std::u16string& path : files.paths) {
            std::u16string problem;
            std::optional<PageSource> source = FindPages(path, Passwords::NotAsked, problem);
            // No pages and no problem text means there is nothing to report, so the whole command
            // ends here, before the document was touched.
            if (!source && problem.empty()) return;
            if (!source && passwords == Passwords::Asked && problem == kNeedsPassword) {
                // The second attempt writes to a text that is thrown away. `problem` thus still
                // says that a password is needed, and the file is listed with that reason if this
                // attempt fails too.
                std::u16string unused;
                source = FindPages(path, Passwords::Asked, unused);
            }
            if (source && TakeSnapshot(*source, problem)) {
                sources.push_back(std::move(*source));
                continue;
            }
            // Callers that don't ask for passwords point the user to the command that does.
            if (passwords == Passwords::NotAsked && problem == kNeedsPassword) problem += u" From File asks for it.";
            leftOut += LeftOut(path, problem);
        }
    }
    // Runs inside InsertWithUndo, while the locals it refers to are alive. Each file goes behind
    // the pages that came before it: at position 4, after a file of 3 pages, the next one starts
    // at 7. A file that yields no page doesn't move the position.
    const auto insert = [&](tavro::Handle document) {
        int32_t count = 0;
        for (const PageSource& source : sources) {
            const int32_t came = ImportPagesAt(document, source, position + count);
            if (!came) leftOut += LeftOut(source.path, {});
            if (came && !source.damage.empty()) damaged += LeftOut(source.path, source.damage);
            if (came && !source.attachedFiles.empty()) attachments += LeftOut(source.path, source.attachedFiles);
            hadTags |= came && source.hasTags;
            count += came;
        }
        return count;
    };
    const bool isInserted =
        InsertWithUndo(position, {caption, caption, insert,
                                  [](int32_t count) { return u"Insert " + base::IntToWide(count) + u" page(s)"; },
                                  [&] { return u"No pages could be inserted.\n" + leftOut; }});
    if (!isInserted) return;
    std::u16string text;
    const auto say = [&text](const std::u16string& heading, const std::u16string& lines) {
        if (!lines.empty()) text += (text.empty() ? u"" : u"\n\n") + heading + lines;
    };
    say(u"These files were left out:\n", leftOut);
    say(u"Inserted, but not all of it:\n", damaged);
    // Taken before the last two remarks are added: lost pages make it a warning, while attachments
    // or tags left behind are merely information.
    const bool isAlarming = !text.empty();
    say(u"Only pages were inserted. What is attached to these files stayed behind:\n", attachments);
    if (hadTags) say({}, u"The pages came without the tags that screen readers use.");
    if (!text.empty()) (isAlarming ? Warn : Inform)(text, caption);
}

}  // namespace

bool InsertPages(const PageSource& source, int32_t position, const std::u16string& caption) {
    return InsertWithUndo(
        position,
        {caption, u"Insert pages", [&](tavro::Handle document) { return ImportPagesAt(document, source, position); },
         [](int32_t count) { return u"Insert " + base::IntToWide(count) + u" page(s) from file"; },
         [&] { return u"No pages could be inserted.\nCould not read " + ShownPath(source.path); }});
}

// Notes the block by page number, because its handles mean nothing in another document object. The
// returned function looks up the handles at the same numbers in the document that is active when
// it runs, and does nothing if that is still the same one.
std::function<void()> HoldNewPages() {
    const int32_t count = newPages->count;
    int32_t first = 1;
    while (count && first <= PageCount() && tavro::GetPageHandle(ActiveDocument(), first) != newPages->first) ++first;
    // If the search above found nothing, `first` is one past the last page, so this test fails for
    // any count and also catches a block that no longer fits.
    if (!count || first + count - 1 > PageCount()) return nullptr;
    return [=, document = DocumentSerial()] {
        if (document == DocumentSerial()) return;
        *newPages = {tavro::GetPageHandle(ActiveDocument(), first),
                     tavro::GetPageHandle(ActiveDocument(), first + count - 1), count};
    };
}

void InsertPagesFromFileCommand() {
    const std::u16string title = u"Insert Pages From File", caption = u"Insert Pages";
    const std::vector<std::u16string> paths = ChooseOpenFiles(
        {.title = title, .types = PageFileTypes(), .folder = lastFolder->empty() ? FolderOfWork() : *lastFolder});
    if (paths.empty()) return;
    *lastFolder = base::DecodePath(base::Directory(base::EncodeUtf8(paths[0])));
    // Several files are taken whole, in the order of the list; a page range is offered only for a
    // single one.
    if (paths.size() > 1) return InsertFiles({paths}, title, u"Files (in order)", 7, Passwords::Asked);
    const std::u16string& path = paths[0];
    std::u16string range, problem;
    std::optional<PageSource> source = FindPages(path, Passwords::Asked, problem);
    // Stays silent without a problem text, as there is then nothing to tell.
    const auto refuse = [&] {
        if (!problem.empty()) Warn(u"Could not open " + ShownPath(path) + u"\n\n" + problem, caption);
    };
    if (!source) return refuse();
    Dialog dialog(title);
    dialog.Text(u"Pages of the file (blank = all " + base::IntToWide(source->pageCount) + u")", range);
    // Reads the typed range into the source's own page list, which the snapshot and the import use
    // later.
    dialog.check = [&] { return ReadPageRange(dialog, range, source->pageCount, source->pages); };
    for (const std::u16string& remark : {source->damage, source->remark}) {
        if (!remark.empty()) dialog.Note(remark);
    }
    const int32_t position = RunInsertLocationDialog(dialog);
    if (!position) return;
    // Taken after the dialog, when the chosen pages are known, and before the document is changed.
    if (!TakeSnapshot(*source, problem)) return refuse();
    InsertPages(*source, position, caption);
}

void InsertPagesFromFolderCommand() {
    const std::u16string caption = u"Insert Pages From Folder";
    const std::optional<std::u16string> folder = ChooseFolder({.title = u"Insert every PDF in a folder"});
    if (!folder) return;
    std::u16string problem;
    std::optional<FolderFiles> files = FilesOfFolder(*folder, problem);
    if (!files) {
        // A missing result without a problem text ends the command without a message.
        if (!problem.empty())
            Warn(u"The folder could not be read:\n" + ShownPath(*folder) + u"\n\n" + problem, caption);
        return;
    }
    if (files->documents.empty())
        return Warn(u"No other PDF files in " + ShownPath(*folder) + u"\n\nPictures can be inserted with From File.",
                    caption);
    InsertFiles({.paths = std::move(files->documents), .folder = *folder}, caption, u"Files (in order)", 7,
                Passwords::NotAsked, files->pictures);
}

void InsertPagesFromOpenFilesCommand() {
    const std::u16string caption = u"Insert Pages From Open Files";
    std::vector<std::u16string> paths = OtherTabPaths();
    if (paths.empty()) return Inform(u"No other document is open in a tab.", caption);
    InsertFiles({std::move(paths)}, caption, u"Open documents (remove the ones you do not want)", 6,
                Passwords::NotAsked);
}

void InsertPageFromClipboardCommand() {
    constexpr int32_t kResolutions[] = {96, 150, 200, 300};
    const std::u16string caption = u"Insert Page From Clipboard";
    // Read before the dialog opens, so a later change of the clipboard doesn't affect what is
    // inserted.
    const std::string image = ClipboardPicture();
    if (image.empty()) return Inform(u"The clipboard holds no image.", caption);
    int resolution = 0;
    Dialog dialog(caption);
    dialog.Choice(u"Image resolution", {u"96 dpi (screen)", u"150 dpi", u"200 dpi", u"300 dpi"}, resolution);
    const int32_t position = RunInsertLocationDialog(dialog);
    if (!position) return;
    // The list must keep the order of the choices in the dialog: the first, which is preset, is
    // 96.
    const int32_t dpi = kResolutions[std::max(resolution, 0)];
    InsertWithUndo(position, {caption, u"Insert clipboard page",
                              [&](tavro::Handle document) { return InsertImagePageAt(document, position, image, dpi); },
                              [](int32_t) { return u"Insert page from clipboard"; },
                              [] { return u"The image page could not be created."; }});
}

void InsertBlankPageCommand() {
    const std::u16string caption = u"Insert Blank Page";
    const tavro::PageGeometry current = GeometryOf(ActiveDocument(), CurrentPage());
    constexpr int kCustomSize = 5;
    int choice = 0, wanted = 1;
    // Prefills the custom fields with whole points, so a width of 595.3 shows as 595. "Same as
    // current page" keeps the exact size.
    tavro::Point custom{std::round(current.Width()), std::round(current.Height())};
    Dialog dialog(caption);
    dialog.Choice(u"Page size",
                  {u"Same as current page", u"A4 portrait (595 x 842)", u"A4 landscape", u"Letter portrait (612 x 792)",
                   u"Letter landscape", u"Custom (below)"},
                  choice);
    const auto isCustom = [&] { return choice == kCustomSize; };
    dialog.Number(u"Custom width (pt)", custom.x, 0, kHighestNumber).EnabledIf(isCustom);
    dialog.Number(u"Custom height (pt)", custom.y, 0, kHighestNumber).EnabledIf(isCustom);
    dialog.Number(u"Number of pages", wanted, 1, kMostBlankPages);
    tavro::Point size;
    // Besides testing the size, this is the only place that sets `size`, which the insertion below
    // uses. The table is built on each call so that it holds the custom numbers typed so far, and
    // its order must match the choices, with the custom size at index 5. The limits apply to the
    // size of the current page too.
    dialog.check = [&] {
        const tavro::Point sizes[] = {
            {current.Width(), current.Height()}, {595, 842}, {842, 595}, {612, 792}, {792, 612}, custom};
        size = sizes[std::max(choice, 0)];
        return (std::min(size.x, size.y) >= kSmallestSide && std::max(size.x, size.y) <= kLargestSide) ||
               dialog.Refuse(u"The page size must be between 3 and 14400 points.");
    };
    const int32_t position = RunInsertLocationDialog(dialog);
    if (!position) return;
    // Stops at the first page that can't be made and returns how many came, so those before it
    // stay and can be undone.
    const auto insert = [&](tavro::Handle document) {
        int32_t count = 0;
        while (count < wanted && InsertBlankPageAt(document, position + count, size.x, size.y)) ++count;
        return count;
    };
    const auto label = [](int32_t count) -> std::u16string {
        return count == 1 ? u"Insert blank page" : u"Insert " + base::IntToWide(count) + u" blank pages";
    };
    InsertWithUndo(position, {caption, u"Insert blank page", insert, label,
                              [] { return u"The blank page could not be created."; }});
}

}  // namespace rireriredor::pages
