#include "app/pages/organise/batch_print.h"

#include <optional>
#include <utility>

#include "app/pages/common/fields.h"
#include "app/pages/organise/page_sources.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/printing/printing.h"
#include "app/shell/package.h"
#include "engine/api/pages.h"
#include "platform/base/numbers.h"

namespace rireriredor::pages {
namespace {

struct BatchPrintResult {
    int32_t files = 0, pages = 0;
    int32_t failures = 0;  // files and pages alike
    std::u16string firstError;

    void Fail(int32_t count, const std::u16string& error) {
        failures += count;
        if (firstError.empty()) firstError = error;
    }
};

// One job for each file, until the user cancels. What a tab shows is printed from there.
BatchPrintResult BatchPrintFiles(const ChosenPrinter& chosen, const std::vector<std::u16string>& paths) {
    ProgressWindow progress(u"Batch Print", u"");
    BatchPrintResult result;
    for (const std::u16string& path : paths) {
        const std::u16string name = FileNameOfPath(path);
        const int32_t tab = TabShowing(path);
        const std::optional<OpenedFile> file = tab < 0 ? std::optional<OpenedFile>(std::in_place, path) : std::nullopt;
        const tavro::Handle document = file ? file->Document() : Tabs()[static_cast<size_t>(tab)].document;
        if (document) {
            const PrintOutcome outcome =
                PrintPages(document, chosen.pages(tavro::pdfPageCount(document)), chosen.printer.get(), name, progress);
            if (outcome.aborted) break;
            result.pages += outcome.printed;
            result.Fail(outcome.failed, outcome.refused ? u"StartDoc failed for " + name : u"");
        } else {
            result.Fail(1, u"Could not open " + path + u"\n" + file->Problem());
        }
        ++result.files;
    }
    return result;
}

}  // namespace

void BatchPrintCommand() {
    const std::u16string caption = u"Batch Print";
    FileList files{OtherTabPaths()};
    if (HasDocument()) files.paths.insert(files.paths.begin(), ActivePath());
    Dialog dialog(caption);
    AddFileList(dialog, u"Files to print", files, 8);
    dialog.Buttons(u"Print...");
    if (!dialog.Run()) return;
    if (files.paths.empty()) return Inform(u"Add at least one file.", caption);

    const ChosenPrinter chosen = ChoosePrinter();
    if (!chosen.printer) return;
    const BatchPrintResult result = BatchPrintFiles(chosen, files.paths);
    const std::u16string report =
        u"Printed " + base::IntToWide(result.pages) + u" page(s) from " + base::IntToWide(result.files) + u" file(s).";
    if (result.failures == 0) return Inform(report, caption);
    Warn(report + u"\n" + base::IntToWide(result.failures) + u" failed. " + result.firstError, caption);
}

}  // namespace rireriredor::pages
