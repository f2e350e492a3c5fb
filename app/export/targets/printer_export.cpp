/*
 * Sends a document page by page to a printer, for XPS into a file and for OneNote into the
 * program. Both exports turn down an empty document and a missing printer before any job starts.
 * The XPS export drives its PrinterJob itself, in the order open, Begin, pages, End; the OneNote
 * export leaves the job to the shell's print function and translates its outcome.
 */
#include "app/export/targets/printer_export.h"

#include <cmath>
#include <functional>

#include "app/export/office/page_pictures.h"
#include "app/export/targets/outside_targets.h"
#include "app/shell/documents/printing/printer_job.h"
#include "app/shell/documents/printing/printing.h"
#include "engine/api/pages.h"

namespace rireriredor::exports {
namespace {

PrinterJob::Paper PaperOf(PageSize size) {
    return {size.width, size.height};
}

// Prints the pages and ends the job. A page that cannot be drawn stays blank; a job without any is taken back.
ExportResult PrintPages(tavro::Handle document, PrinterJob& job, const std::u16string& whenNothingPrinted,
                        const PageProgress& goOn, const std::function<void(int32_t page)>& prepare = {}) {
    using enum PrinterJob::Outcome;
    const int32_t count = tavro::pdfPageCount(document);
    int32_t printed = 0;
    for (int32_t page = 1; page <= count; ++page) {
        // Asked before each page, so a cancelled export leaves without End, even when some pages
        // have been printed.
        if (goOn && !goOn(page, count)) return {.cancelled = true};
        if (prepare) prepare(page);
        const PrinterJob::Outcome outcome = job.Print(document, page);
        if (outcome == Failed) return Failure(u"The file could not be written: " + PrinterJob::LastError());
        // A refusal ends the loop but keeps the pages so far: refused at page 4 of 10, the result
        // is 3 printed and 7 missing.
        if (outcome == Refused) break;
        if (outcome == Printed) ++printed;
    }
    // Checked before End, so that a job without a page is never completed.
    if (printed == 0) return Failure(whenNothingPrinted);
    if (!job.End()) return Failure(u"The file could not be written: " + PrinterJob::LastError());
    return {.ok = true, .pages = printed, .missingPages = count - printed};
}

}  // namespace

ExportResult ExportToXps(tavro::Handle document, const std::u16string& jobName, const std::u16string& path,
                         const PageProgress& goOn) {
    if (auto refusal = RefuseEmptyDocument(document)) return *refusal;
    if (!PrinterExists(XpsPrinter())) return Failure(u"The printer \"" + XpsPrinter() + u"\" is not installed.");
    // The paper that was set last. The callback below changes it by reference, so it must live
    // until PrintPages returns.
    PageSize paper = GetDisplayPageSize(document, 1);
    PrinterJob job(XpsPrinter(), PaperOf(paper));
    if (!job.IsOpen()) return Failure(u"The XPS printer is not available: " + PrinterJob::LastError());
    if (!job.Begin(jobName, path)) return Failure(u"The file could not be written: " + PrinterJob::LastError());

    return PrintPages(document, job, u"No page could be printed.", goOn, [&](int32_t page) {
        constexpr double kSamePaper = 0.5;  // points
        const PageSize size = GetDisplayPageSize(document, page);
        // Compared with the paper in use, not with the page before, so small differences cannot
        // add up: after widths of 595 and 595.4, a width of 595.8 is 0.8 away from 595 and sets
        // new paper.
        if (std::abs(size.width - paper.width) <= kSamePaper && std::abs(size.height - paper.height) <= kSamePaper)
            return;
        job.SetPaper(PaperOf(paper = size));
    });
}

ExportResult PrintToOneNote(tavro::Handle document, const std::u16string& printer, const std::u16string& jobName,
                            const PageProgress& goOn) {
    if (auto refusal = RefuseEmptyDocument(document)) return *refusal;
    if (!PrinterExists(printer)) return Failure(u"The printer \"" + printer + u"\" is not installed.");
    const int32_t count = tavro::pdfPageCount(document);
    // The print function reports the pages done, but goOn gets the page being worked on: 0 done of
    // 5 becomes page 1, and 5 done stays at 5.
    const PrintOutcome outcome =
        rireriredor::PrintPages(document, *PrinterAsSetUp(printer), jobName,
                                [&](int32_t done, int32_t) { return !goOn || goOn(std::min(done + 1, count), count); });
    // Looked at before the failure, so that a cancelled job is not reported as an error.
    if (outcome.aborted) return {.cancelled = true};
    if (outcome.failed) return Failure(outcome.problem);
    return {.ok = true, .pages = outcome.printed};
}

}  // namespace rireriredor::exports
