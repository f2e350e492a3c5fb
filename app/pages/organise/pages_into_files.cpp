/*
 * Writes pages of the active document into another PDF file, or extracts them into new files. Each
 * command settles its questions in the dialog check, so a refusal leaves the dialog open for
 * correction. Inserting then takes a snapshot of the pages and either edits the tab that shows the
 * target or builds a file through WriteWithInsertedPages. Extracting gives WriteTabPages one list
 * of pages for each file. The version of a file that the user agreed to replace is noted before
 * writing, so that a change by another program in between is noticed.
 */
#include "app/pages/organise/pages_into_files.h"

#include <algorithm>
#include <array>
#include <memory>
#include <utility>

#include "app/pages/common/page_edits.h"
#include "app/pages/organise/insert_pages.h"
#include "app/pages/organise/page_sources.h"
#include "app/shell/documents/foreign_file.h"
#include "app/shell/documents/saving/agreed_replacement.h"
#include "app/shell/documents/saving/hidden_comments.h"
#include "app/shell/documents/saving/saving.h"
#include "app/shell/documents/tabs/file_on_disk.h"
#include "app/shell/package.h"
#include "app/shell/services/protect.h"
#include "app/shell/settings/settings.h"
#include "app/shell/shown_names.h"
#include "engine/api/pages.h"
#include "platform/base/disk_answer.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::pages {
namespace {

// Holds the target of the last accepted dialog, which is offered again the next time.
constexpr char16_t kTargetSetting[] = u"pagesIntoFileTarget";

// Where a page goes that gets a file of its own.
std::u16string PathForPage(const std::u16string& output, int32_t page) {
    return InsertNameSuffix(output, u"_p" + base::IntToWide(page));
}

// A name for new files that replaces none: neither the file itself nor one for each page.
std::u16string FreeOutput(const std::u16string& path) {
    // A name is taken as well when one of its page files exists: with 3 pages, "x_p2.pdf" rules
    // out "x.pdf". The page count is read before the work goes to the disk, and the result is
    // shared because the work may outlast the call. When AskDisk gives up, the name counts as
    // free, so the loop below ends.
    const auto isTaken = [](const std::u16string& name) {
        const auto taken = std::make_shared<bool>(false);
        const auto look = [taken, name, pages = PageCount()] {
            const auto exists = [](const std::u16string& each) { return base::FileExists(base::EncodeUtf8(each)); };
            *taken = exists(name);
            for (int32_t page = 1; page <= pages && !*taken; ++page) *taken = exists(PathForPage(name, page));
        };
        return base::AskDisk(base::EncodeUtf8(name), look) && *taken;
    };
    std::u16string free = path;
    // The suffix is put on `path` each time and not on the last attempt, which gives x_2, x_3 and
    // so on instead of x_2_3.
    for (int32_t n = 2; isTaken(free); ++n) free = InsertNameSuffix(path, u"_" + base::IntToWide(n));
    return free;
}

// Pages go into a file on disk at once, and cannot be taken back there as in a tab. The file of last time stands in the
// dialog unasked.
bool MayChangeTarget(const std::u16string& target, bool isOfLastTime, const std::u16string& caption) {
    if (TabShowing(target) >= 0) return true;
    // A target that the user has just picked needs no confirmation, but the question about its
    // other names is put in either case.
    return (!isOfLastTime || Ask(u"The pages will be written into " + ShownName(target) +
                                     u", the file that was chosen last time.\nDo you want to change it?",
                                 caption, Tone::Warning, Enter::Declines)) &&
           MayPartFromOtherNames(target, caption);
}

bool MayBreakSignature(int32_t holding, const std::u16string& caption) {
    // Without signatures that matter nothing is asked.
    return !holding ||
           Ask(u"The target carries a digital signature, which will no longer verify in the result.\n\nContinue?",
               caption, Tone::Warning, Enter::Declines);
}

// The pages become an edit of that tab, which can be undone there. A save writes them.
void InsertIntoTab(int32_t tab, const PageSource& source, int32_t position, bool staysThere,
                   const std::u16string& caption) {
    // Remembered before ActivateTab changes which tab is active.
    const int32_t from = ActiveTab();
    const TabInfo target = Tabs()[static_cast<size_t>(tab)];
    if (!MayBreakSignature(HoldingSignatures(tab), caption) || !ActivateTab(tab)) return;
    // PageCount() is that of the target by now. With 10 pages, the INT32_MAX that stands for the
    // end becomes 11, and the new pages follow the last one. When the insertion fails, the target
    // tab stays in front.
    if (!InsertPages(source, std::min(position, PageCount() + 1), caption) || staysThere) return;
    ActivateTab(from);
    Inform(u"The pages are in the tab of " + ShownName(target.path) + u". Save it there to keep them.", caption);
}

// The pages that the user has marked in a file stay marked when others come before them.
void MoveReadingBookmarks(const std::u16string& path, int32_t position, int32_t inserted) {
    std::vector<int32_t> pages = ReadReadingBookmarks(path);
    // With 2 pages inserted at 3, marks on 1, 3 and 7 become 1, 5 and 9. Pages added at the end
    // have the position INT32_MAX, which moves no mark.
    for (int32_t& page : pages) page += page >= position ? inserted : 0;
    if (!pages.empty()) WriteReadingBookmarks(path, std::move(pages));
}

}  // namespace

void InsertPagesIntoFileCommand() {
    const std::u16string caption = u"Insert Into File";
    const std::u16string lastTarget = ReadSettingPath(kTargetSetting);
    std::u16string target = lastTarget, range, output;
    int place = 0;
    bool opensResult = true;
    PageList pages;
    Dialog dialog(caption);
    dialog.Path(u"Insert into", target, PathKind::Open, {.title = u"Insert into"});
    dialog.Text(u"Pages of this document (blank = all)", range);
    dialog.Number(u"At page of that file (0 = end)", place, 0, kHighestNumber);
    dialog.Path(u"Save result as", output, PathKind::Save, {.title = u"Save result as", .asksToReplace = false});
    dialog.Note(u"Without a name for the result, the pages go into that file itself.");
    if (const std::u16string remark = RemarkOnPagesOf(ActiveDocument()); !remark.empty()) dialog.Note(remark);
    dialog.Check(u"Open the result in a new tab", opensResult);
    dialog.Buttons(u"Insert");
    // The disk is waited for before FileExists looks at it. The questions come after the plain
    // checks, so the user is not asked about input that is refused anyway.
    dialog.check = [&] {
        if (!WaitForDisk(target)) return false;
        if (!FileExists(target)) return dialog.Refuse(u"Choose an existing target file.");
        if (TabShowing(target) == ActiveTab()) {
            return dialog.Refuse(u"The target is this document; use Insert Pages > From File instead.");
        }
        if (!ReadPageRange(dialog, range, PageCount(), pages)) return false;
        if (!MayHandOutComments(std::array{ActiveTab()}, caption, pages)) return false;
        output = WithExtension(output, PdfFileTypes());
        if (!output.empty() && !WaitForDisk(output)) return false;
        // No name, or the name of the target, means changing the target itself, which has its own
        // question. Otherwise the result may replace a third file.
        return output.empty() || SameName(output, target) ? MayChangeTarget(target, target == lastTarget, caption)
                                                          : MayReplaceFiles({output}, caption);
    };
    if (!dialog.Run()) return;

    WriteSettingPath(kTargetSetting, target);
    // INT32_MAX lies behind every page, so the end needs no page count of a target that is not
    // open yet.
    const int32_t position = place ? place : INT32_MAX;
    const bool intoTarget = output.empty() || SameName(output, target);
    std::u16string problem;
    PageSource source{.path = ActivePath(), .pageCount = PageCount(), .pages = pages};
    // Comes before the target is opened or its tab activated, because the pages are those of the
    // document that is active now.
    if (!TakeSnapshot(source, problem)) {
        if (!problem.empty()) Warn(u"The pages could not be copied.\n" + problem, caption);
        return;
    }
    // A target that a tab shows is edited there only when it is to be changed itself. With another
    // output, OpenedFile below works on a copy of the tab.
    if (const int32_t tab = TabShowing(target); tab >= 0 && intoTarget) {
        return InsertIntoTab(tab, source, position, opensResult, caption);
    }

    if (intoTarget) output = target;
    OpenedFile file(target, Passwords::Asked);
    // Noted before the question about signatures, as another program may change the file while
    // that question waits. For the target itself it is the version that was read on opening.
    const base::FileVersion agreed = intoTarget ? KnownVersion(file.Record()) : VersionNow(output);
    if (!file.Document()) {
        if (!file.Problem().empty()) Warn(u"Could not open " + ShownPath(target) + u"\n\n" + file.Problem(), caption);
        return;
    }
    if (!MayBreakSignature(HoldingSignatures(file.Record()), caption)) return;
    // Has to live until the file is written, and is asked first afterwards, since a refused
    // replacement has a clearer message than a failed build.
    const AgreedReplacement replacement(output, agreed);
    const Written written = WriteWithInsertedPages(file, source, position, output, problem);
    if (replacement.WasRefused()) {
        return Warn(ShownName(output) +
                        u" has been changed by another program meanwhile, and stays as it is now. "
                        u"To insert the pages there, choose the command again.",
                    caption);
    }
    if (written == Written::Cancelled) return;
    if (written == Written::No) return Warn(u"The file could not be built.\n" + problem, caption);
    // Takes the count from `pages`, because TakeSnapshot may have emptied the list in `source`.
    // Success means that every one of them was inserted.
    if (intoTarget) MoveReadingBookmarks(target, position, static_cast<int32_t>(pages.size()));
    if (!opensResult) return Inform(u"Written: " + output, caption);
    // The result keeps the protection of the target, so the password that opened the target is
    // used again.
    OpenDocument(output, file.Record().file.password);
}

void ExtractPagesCommand() {
    const std::u16string caption = u"Extract Pages";
    std::u16string range = base::IntToWide(CurrentPage()),
                   output = FreeOutput(FolderForCopies() + u'/' + ActiveFileStem() + u"_extract.pdf");
    bool onePerPage = false, opensResult = true;
    PageList pages;
    std::vector<std::u16string> paths;
    std::optional<AgreedReplacements> replaced;
    Dialog dialog(caption);
    dialog.Text(kPageRangeLabel, range);
    dialog.Check(u"One file per page", onePerPage);
    dialog.Path(u"Save as", output, PathKind::Save, {.title = u"Save as", .asksToReplace = false});
    dialog.Check(u"Open the extracted file", opensResult);
    if (const std::u16string files = AttachedFilesOf(ActiveDocument()); !files.empty())
        dialog.Note(u"Only pages are extracted, without " + files + u".");
    // Newly set security goes before the password that the file was opened with, so only one of
    // the two notes is shown.
    if (protect::NewProtection(ActiveTab())) {
        dialog.Note(u"The new file gets the security that you have set for this document.");
    } else if (!FileOf().password.empty()) {
        dialog.Note(u"The new file keeps this document's password.");
    }
    dialog.Buttons(u"Extract");
    dialog.check = [&] {
        if (!ReadPageRange(dialog, range, PageCount(), pages)) return false;
        if (output.empty()) return dialog.Refuse(u"Choose an output file.");
        output = WithExtension(output, PdfFileTypes());
        // Built afresh at each check, as the user may correct the input and try again. With one
        // file per page, `paths` and `pages` run in step: pages 2 and 5 give x_p2.pdf and
        // x_p5.pdf.
        paths.assign(1, output);
        if (onePerPage) paths.clear();
        for (const int32_t page : pages) {
            if (onePerPage) paths.push_back(PathForPage(output, page));
        }
        if (!MayHandOutComments(std::array{ActiveTab()}, caption, pages)) return false;
        // Set before the question about replacing, so that a change made while it waits is
        // noticed, too. It always has a value once the dialog has been accepted.
        replaced.emplace(paths);
        return MayReplaceFiles(paths, caption);
    };
    if (!dialog.Run()) return;

    std::vector<PagesFile> files;
    // Pages 2 and 5 make two files with one page each, or a single file with both.
    for (size_t i = 0; i < paths.size(); ++i) files.push_back({paths[i], onePerPage ? PageList{pages[i]} : pages});
    std::u16string error;
    const Written written = WriteTabPages(ActiveTab(), files, &error);
    // Tells what is on disk already when the work ends early, such as "2 of 5 files were written".
    // It stays empty when nothing was written or only one file was wanted.
    const std::u16string made = replaced->CountWritten() && paths.size() > 1
                                    ? base::IntToWide(static_cast<int64_t>(replaced->CountWritten())) + u" of " +
                                          base::IntToWide(std::ssize(paths)) + u" files were written, in\n" +
                                          ShownPath(FolderOf(output))
                                    : u"";
    // A cancel before the first file is written ends without a message.
    if (written == Written::Cancelled) return made.empty() ? void() : Inform(u"Stopped. " + made, caption);
    // Comes before the general failure so that the file which was left alone is named.
    if (const std::vector<std::u16string> newer = replaced->Refused(); !newer.empty()) {
        return Warn(ShownName(newer[0]) +
                        u" has been changed by another program meanwhile, and stays as it is now.\n\n" +
                        (made.empty() ? u"To replace it, choose the command again." : made),
                    caption);
    }
    if (written == Written::No) {
        const char16_t* what =
            paths.size() == 1 ? u"The pages could not be written." : u"Not all files could be written.";
        return Warn(what + (u"\n\n" + error) + (made.empty() ? u"" : u"\n\n") + made, caption);
    }
    if (!opensResult) {
        return Inform(u"Written " + base::IntToWide(std::ssize(paths)) + u" file(s):\n" + ShownPath(paths[0]), caption);
    }
    // Only the first file is opened, even with one file per page. The password is looked up while
    // the source tab is still the active one.
    OpenDocument(paths[0], protect::PasswordOfCopies(ActiveTab()));
}

}  // namespace rireriredor::pages
