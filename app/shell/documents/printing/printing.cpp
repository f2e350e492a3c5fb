#include "app/shell/documents/printing/printing.h"

#include <algorithm>

#include "app/shell/dialogs/messages.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/saving/safe_save.h"
#include "app/shell/documents/tabs/busy.h"
#include "app/shell/feature_hooks.h"
#include "app/shell/navigation/page_printing.h"
#include "app/shell/window/bands.h"
#include "engine/api/pages.h"
#include "engine/api/save.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/ui/printing.h"

namespace rireriredor {
namespace {

constexpr int32_t kLastPageOfDialog = 65535;

ProgressWindow* currentProgress = nullptr;

BOOL PrintAbortProc(HDC, int) {
    return !currentProgress || currentProgress->Pump();
}

PrintOutcome PrintActivePages(std::span<const int32_t> pages, HDC printer) {
    EditScope scope(u"Print");  // keeps the page store still
    if (!scope.IsOpen()) return {};
    scope.Cancel();
    if (tavro::pdfHasOpenPage(ActiveDocument())) tavro::pdfCloseOpenPage(ActiveDocument());
    ProgressWindow progress(u"Print", u"");
    return PrintPages(ActiveDocument(), pages, printer, ActiveFileName(), progress);
}

PrintOutcome PrintIntoFile(tavro::Handle document, std::span<const int32_t> pages, const PrintFile& file, HDC printer,
                           ProgressWindow& progress) {
    const auto count = static_cast<int32_t>(pages.size());
    std::vector<int32_t> sheets;
    if (file.copyByCopy) {
        for (int copy = 0; copy < file.copies; ++copy) sheets.insert(sheets.end(), pages.begin(), pages.end());
    } else {
        for (const int32_t page : pages) sheets.insert(sheets.end(), static_cast<size_t>(file.copies), page);
    }
    tavro::TPrintSheet sheet{.isGray = file.isGray};
    if (const std::optional<PrintPaper>& paper = file.paper) {
        sheet.width = paper->width, sheet.height = paper->height;
        sheet.left = paper->left, sheet.top = paper->top, sheet.right = paper->right, sheet.bottom = paper->bottom;
        sheet.hasChosenMargins = HasChosenMargins(printer);
    }
    const DocumentIsBusy busy;
    progress.Report(u"Printing " + base::IntToWide(count) + (count == 1 ? u" page..." : u" pages..."));
    const auto produce = [&](const PieceWriter& write) {
        return WritePrintedPages(
            document, sheets, [&](std::string_view piece) { return progress.Pump() && write(piece); }, &sheet);
    };
    if (SafeSave(produce, file.path, nullptr, &progress.CancelFlag())) return {.printed = count};
    if (progress.Cancelled()) return {.aborted = true};
    return {.failed = count};
}

}  // namespace

void PrinterEnd::operator()(DeviceContext* printer) const {
    DeleteDC(printer);
}

bool WritePrintedPages(tavro::Handle document, std::span<const int32_t> pages, const PieceWriter& write,
                       const tavro::TPrintSheet* sheet) {
    const auto take = [](void* writer, const void* bytes, uint64_t length) -> int32_t {
        return (*static_cast<const PieceWriter*>(writer))({static_cast<const char*>(bytes), length});
    };
    return tavro::pdfWritePrintedPages(document, pages.data(), static_cast<int32_t>(pages.size()), take,
                                       const_cast<PieceWriter*>(&write), sheet) != 0;
}

ChosenPrinter ChoosePrinter() {
    PRINTDLGW dialog;
    dialog.hwndOwner = MainWindow();
    dialog.Flags = PD_RETURNDC | PD_NOSELECTION | PD_NOPAGENUMS | PD_USEDEVMODECOPIESANDCOLLATE;
    if (!PrintDlgW(&dialog)) return {};
    return {Printer(dialog.hDC), dialog.chosenPages};
}

PrintOutcome PrintPages(tavro::Handle document, std::span<const int32_t> pages, HDC printer,
                        const std::u16string& jobName, ProgressWindow& progress) {
    const auto count = static_cast<int32_t>(pages.size());
    const PrintOutcome allFailed{.failed = count};
    if (const PrintFile file = TakePrintFile(printer); !file.path.empty()) {
        return PrintIntoFile(document, pages, file, printer, progress);
    }
    const DOCINFOW job{.lpszDocName = jobName.c_str()};
    if (StartDocW(printer, &job) <= 0) return {.failed = count, .refused = true};
    currentProgress = &progress;
    SetAbortProc(printer, PrintAbortProc);
    PrintOutcome outcome;
    for (int32_t done = 0; done < count; ++done) {
        progress.Report(u"Printing page " + base::IntToWide(done + 1) + u" of " + base::IntToWide(count) + u"...", done,
                        count);
        if (!progress.Pump()) break;
        if (!StartSheet(document, pages[static_cast<size_t>(done)], printer)) {
            outcome.failed += count - done;
            break;
        }
        const bool isDrawn = PrintPage(document, pages[static_cast<size_t>(done)], printer, {}, kFinestPrint);
        ++(EndPage(printer) > 0 && isDrawn ? outcome.printed : outcome.failed);
    }
    currentProgress = nullptr;
    if (progress.Cancelled()) {
        AbortDoc(printer);
        return {.aborted = true};
    }
    return EndDoc(printer) > 0 ? outcome : allFailed;
}

void PrintDocument() {
    if (!HasDocument() || !CommitTyping()) return;
    PRINTDLGW dialog;
    dialog.hwndOwner = MainWindow();
    dialog.Flags = PD_RETURNDC | PD_NOSELECTION | PD_USEDEVMODECOPIESANDCOLLATE;
    dialog.nFromPage = dialog.nMinPage = 1;
    dialog.nToPage = dialog.nMaxPage = static_cast<WORD>(std::min(PageCount(), kLastPageOfDialog));
    if (!PrintDlgW(&dialog) || !dialog.hDC) return;
    const std::vector<int32_t> pages = dialog.chosenPages(PageCount());
    const PrintOutcome outcome = pages.empty() ? PrintOutcome() : PrintActivePages(pages, dialog.hDC);
    DeleteDC(dialog.hDC);
    if (pages.empty()) return Warn(u"The document has none of these pages.");
    if (!outcome.failed) return;
    const std::u16string text = u"Printed " + base::IntToWide(outcome.printed) + u" of " +
                                base::IntToWide(outcome.printed + outcome.failed) + u" pages; " +
                                base::IntToWide(outcome.failed) + u" failed.";
    Warn(text, u"Print");
}

}  // namespace rireriredor
