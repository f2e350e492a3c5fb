/*
 * Lets the user pick several files and a printer, prints the files one after another and reports
 * the outcome in a single message. The file list is edited in place by the dialog, then passed
 * with the chosen printer to the loop, which returns totals and one line of text for each problem.
 * Problems don't stop the loop, but a cancelled job does, and what was counted before it is still
 * reported.
 */
#include "app/pages/organise/batch_print.h"

#include <optional>
#include <utility>

#include "app/pages/common/fields.h"
#include "app/pages/organise/page_sources.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/printing/printing.h"
#include "app/shell/package.h"
#include "app/shell/shown_names.h"
#include "engine/api/pages.h"
#include "platform/base/numbers.h"

namespace rireriredor::pages {
namespace {

struct BatchPrintResult {
    int32_t files = 0, pages = 0;  // that were printed
    std::u16string problems;       // a line for each other file
};

// Adds an s unless the count is exactly 1, so `one` must be a noun with a regular plural: 1 gives
// "1 page", 0 gives "0 pages".
std::u16string Counted(int64_t count, const std::u16string& one) {
    return base::IntToWide(count) + u" " + one + (count == 1 ? u"" : u"s");
}

// Prints one job for each file, until the user cancels. What a tab shows is printed from there.
BatchPrintResult BatchPrintFiles(const ChosenPrinter& chosen, const std::vector<std::u16string>& paths) {
    ProgressWindow progress(u"Batch Print", u"");
    BatchPrintResult result;
    for (const std::u16string& path : paths) {
        const std::u16string name = ShownName(path);
        const int32_t tab = TabShowing(path);
        // Stays empty when a tab shows the file. Otherwise it keeps the file open until this turn
        // of the loop ends, which must be after PrintPages, since `document` belongs to it.
        const std::optional<OpenedFile> file = tab < 0 ? std::optional<OpenedFile>(std::in_place, path) : std::nullopt;
        const tavro::Handle document = file ? file->Document() : Tabs()[static_cast<size_t>(tab)].document;
        if (document) {
            const PrintOutcome outcome = PrintPages(document, *chosen, name, progress);
            if (outcome.aborted) break;
            result.pages += outcome.printed;
            // Adds 1 only if at least one page came out, so a file that failed as a whole is left
            // out of the total.
            result.files += outcome.printed > 0;
            if (!outcome.problem.empty()) result.problems += u"\n" + name + u": " + outcome.problem;
            const std::u16string damage = file ? DamageOf(file->Record()) : std::u16string();  // a tab has told of it
            if (!damage.empty()) result.problems += u"\n" + name + u" is damaged: " + damage;
        } else {
            result.problems += u"\n" + name + u": " + file->Problem();
        }
    }
    return result;
}

}  // namespace

void BatchPrintCommand() {
    const std::u16string caption = u"Batch Print";
    FileList files{.paths = OtherTabPaths(), .hasEachOnce = true};
    if (HasDocument()) files.paths.insert(files.paths.begin(), ActivePath());
    Dialog dialog(caption);
    AddFileList(dialog, u"Files to print", files, 8);
    dialog.Buttons(u"Print...");
    if (!dialog.Run()) return;
    if (files.paths.empty()) return Inform(u"Add at least one file.", caption);

    const ChosenPrinter chosen = ChoosePrinter();
    if (!chosen) return;
    // With a single file the report has no need to explain how the new files are named.
    const bool hasNames = files.paths.size() > 1 && PrintsIntoNamedFiles(*chosen);
    const BatchPrintResult result = BatchPrintFiles(chosen, files.paths);
    std::u16string report =
        u"Printed " + Counted(result.pages, u"page") + u" from " + Counted(result.files, u"file") + u".";
    if (hasNames && result.files) report += u"\nEach new file has the name of its document.";
    if (result.problems.empty()) return Inform(report, caption);
    // Each problem starts with its own line break, so the heading needs none.
    Warn(report + u"\n\nNot printed:" + result.problems, caption);
}

}  // namespace rireriredor::pages
