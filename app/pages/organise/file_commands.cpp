/*
 * Runs the dialogs that copy pages of the active document into another file, extract pages into
 * new files, and print a list of files. Each command collects its input in a dialog and ends
 * silently when that is cancelled. The two that write files first get consent to read the document
 * from disk, since the work is done from its path and not from the open document. They check the
 * input before any file is written, and leave the writing to functions that return false and fill
 * an error text.
 */
#include "app/pages/organise/file_commands.h"

#include "app/pages/common/page_edits.h"
#include "app/pages/organise/page_files.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/printing.h"
#include "app/shell/package.h"
#include "app/shell/settings/settings.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::pages {
namespace {

constexpr char16_t kTargetSetting[] = u"pagesIntoFileTarget";

// The cursor object lives until `work` has returned, so it is gone before the caller shows a
// message about the result.
template <class Work>
auto WithWaitCursor(Work work) {
    const WaitCursor wait;
    return work();
}

// Opens the whole file just to look at its facts. A file that can't be opened counts as unsigned,
// so no question is asked about it and the failure shows up when the result is built.
bool IsSignedFile(const std::u16string& path) {
    const OpenedFile file(path);
    return file.Document() && FindDocumentFacts(file.Document())->signedFile;
}

struct BatchPrintResult {
    int32_t files = 0, pages = 0;
    int32_t failures = 0;  // files and pages alike
    std::u16string firstError;

    // Keeps the first error text that isn't empty. A call with count 0 and an empty text changes
    // nothing, which lets the print loop call it for each opened file without asking whether
    // something went wrong.
    void Fail(int32_t count, const std::u16string& error) {
        failures += count;
        if (firstError.empty()) firstError = error;
    }
};

// One job for each file, until the user cancels.
BatchPrintResult BatchPrintFiles(const Printer& printer, const std::vector<std::u16string>& paths) {
    ProgressWindow progress(u"Batch Print", u"");
    BatchPrintResult result;
    for (const std::u16string& path : paths) {
        const OpenedFile file(path);
        const std::u16string name = FileNameOfPath(path);
        if (file.Document()) {
            const PageList pages = AllPages(file.Document());
            const PrintOutcome outcome = PrintPages(file.Document(), pages, printer.get(), name, progress);
            if (outcome.aborted) break;
            result.pages += outcome.printed;
            // Only a refused job has a text of its own. Single failed pages are counted without
            // one, so the first error stays free for a later file.
            result.Fail(outcome.failed, outcome.refused ? u"StartDoc failed for " + name : u"");
        } else {
            result.Fail(1, u"Could not open " + path);
        }
        ++result.files;
    }
    return result;
}

}  // namespace

void InsertPagesIntoFileCommand() {
    const std::u16string caption = u"Insert Into File";
    if (!ConfirmReadsFromDisk(caption)) return;
    std::u16string target = ReadSettingString(kTargetSetting, {}), range, place = u"0", output;
    bool opensResult = true;
    Dialog dialog(caption);
    dialog.Path(u"Insert into", target, PathKind::Open, {.title = u"Insert into"});
    dialog.Text(u"Pages of this document (blank = all)", range);
    dialog.Text(u"At page of that file (0 = end)", place);
    dialog.Path(u"Save result as", output, PathKind::Save, {.title = u"Save result as"});
    dialog.Check(u"Open the result in a new tab", opensResult);
    dialog.Buttons(u"Insert");
    if (!dialog.Run()) return;

    if (!base::FileExists(base::EncodeUtf8(target))) return Warn(u"Choose an existing target file.", caption);
    // Has to come before the output falls back to the target below, so that the user reads the
    // advice that fits this mistake.
    if (SameFile(target, ActivePath())) {
        return Warn(u"The target is this document; use Insert Pages > From File instead.", caption);
    }
    // A blank output means that the target itself is replaced. The next check must see this final
    // value.
    if (output.empty()) output = target;
    if (SameFile(output, ActivePath())) {
        return Warn(u"Choose a different file: the copy cannot replace the open document.", caption);
    }
    const std::optional<PageList> pages = ParsePageRangeOrWarn(range, caption);
    if (!pages) return;
    // Asked only once the other input has passed, because it opens the target to look.
    if (IsSignedFile(target) &&
        !Ask(u"The target carries a digital signature, which will no longer verify in the result.\n\nContinue?",
             caption)) {
        return;
    }
    // Remembered for the next run even if building the file fails afterwards.
    WriteSettingString(kTargetSetting, target);
    // Page numbers start at 1, and 0 or less stands for the end: 3 stays 3, while 0 becomes
    // INT32_MAX, a position behind any last page.
    const int32_t page = ParseFieldInt(place, 0), position = page >= 1 ? page : INT32_MAX;
    std::u16string error;
    if (!WithWaitCursor(
            [&] { return BuildFileWithInsertedPages(ActivePath(), *pages, target, position, output, error); })) {
        return Warn(u"The file could not be built.\n" + error, caption);
    }
    if (!opensResult) return Inform(u"Written: " + output, caption);
    OpenDocument(output);
}

void ExtractPagesCommand() {
    const std::u16string caption = u"Extract Pages";
    if (!ConfirmReadsFromDisk(caption)) return;
    // Suggests the current page and a name beside the document: report.pdf leads to
    // report_extract.pdf.
    std::u16string range = base::IntToWide(CurrentPage()), output = WithoutExtension(ActivePath()) + u"_extract.pdf";
    bool onePerPage = false, opensResult = true;
    Dialog dialog(caption);
    dialog.Text(kPageRangeLabel, range);
    dialog.Check(u"One file per page", onePerPage);
    dialog.Path(u"Save as", output, PathKind::Save, {.title = u"Save as"});
    dialog.Check(u"Open the extracted file", opensResult);
    dialog.Buttons(u"Extract");
    if (!dialog.Run()) return;

    const std::optional<PageList> pages = ParsePageRangeOrWarn(range, caption);
    if (!pages) return;
    if (output.empty()) return Warn(u"Choose an output file.", caption);
    std::vector<std::u16string> written;
    std::u16string error;
    if (!WithWaitCursor(
            [&] { return ExtractPagesToFiles(ActivePath(), *pages, output, onePerPage, written, error); })) {
        return Warn(u"Extract failed.\n" + error, caption);
    }
    if (!opensResult)
        return Inform(u"Written " + base::IntToWide(std::ssize(written)) + u" file(s):\n" + written[0], caption);
    // There is a first entry whenever the extraction succeeded, since it fails on an empty page
    // list. With one file per page, only the first of them is opened.
    OpenDocument(written[0]);
}

void BatchPrintCommand() {
    const std::u16string caption = u"Batch Print";
    FileList files{OtherTabPaths()};
    // The active document goes to the front, ahead of the other tabs. Without one the list starts
    // with those tabs alone.
    if (HasDocument()) files.paths.insert(files.paths.begin(), ActivePath());
    Dialog dialog(caption);
    AddFileList(dialog, u"Files to print", files, 8);
    dialog.Buttons(u"Print...");
    if (!dialog.Run()) return;
    if (files.paths.empty()) return Inform(u"Add at least one file.", caption);

    const Printer printer = ChoosePrinter();
    if (!printer) return;
    const BatchPrintResult result = BatchPrintFiles(printer, files.paths);
    const std::u16string report =
        u"Printed " + base::IntToWide(result.pages) + u" page(s) from " + base::IntToWide(result.files) + u" file(s).";
    if (result.failures == 0) return Inform(report, caption);
    Warn(report + u"\n" + base::IntToWide(result.failures) + u" failed. " + result.firstError, caption);
}

}  // namespace rireriredor::pages
