/*
 * Runs one print job on a device context. The constructor opens the context for a paper size,
 * Begin starts the job, Print puts out one page per call, and End closes the job. isBegun_ ties
 * these steps to the destructor, which aborts a job that was begun and not ended.
 */
#include "app/shell/documents/printing/printer_job.h"

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <utility>

#include "app/shell/navigation/page_printing.h"
#include "platform/base/files.h"
#include "platform/base/text.h"
#include "platform/ui/printing.h"

namespace rireriredor {
namespace {

DEVMODEW SettingsOf(PrinterJob::Paper paper) {
    // Points to tenths of a millimetre: 612 points are 215.9 mm, so 2159.
    const auto tenths = [](double points) { return static_cast<int>(std::lround(points * 25.4 / 72 * 10)); };
    // The width is the shorter side whichever way the sheet lies, and the orientation tells the
    // rest: 792 by 612 points become landscape, 2159 by 2794. A square sheet counts as portrait.
    return {.dmOrientation = paper.width > paper.height ? DMORIENT_LANDSCAPE : DMORIENT_PORTRAIT,
            .dmPaperWidth = tenths(std::min(paper.width, paper.height)),
            .dmPaperLength = tenths(std::max(paper.width, paper.height))};
}

DeviceContext* OpenPrinter(const std::u16string& name, PrinterJob::Paper paper) {
    const DEVMODEW settings = SettingsOf(paper);
    return CreateDCW(u"WINSPOOL", name.c_str(), nullptr, &settings);
}

}  // namespace

std::vector<std::u16string> PrinterNames() {
    return EnumPrinterNames();
}

const std::u16string& XpsPrinter() {
    static const std::u16string name = kXpsPrinter;
    return name;
}

PrinterJob::PrinterJob(const std::u16string& printer, Paper paper) : printer_(OpenPrinter(printer, paper)) {}

PrinterJob::~PrinterJob() {
    // Before DeleteDC, as aborting still needs the context.
    if (isBegun_) AbortDoc(printer_);
    if (printer_) DeleteDC(printer_);
}

bool PrinterJob::Begin(const std::u16string& name, const std::u16string& file) {
    const DOCINFOW job{.lpszDocName = name.c_str(), .lpszOutput = file.c_str()};
    return isBegun_ = StartDocW(printer_, &job) > 0;
}

void PrinterJob::SetPaper(Paper paper) {
    const DEVMODEW settings = SettingsOf(paper);
    ResetDCW(printer_, &settings);
}

PrinterJob::Outcome PrinterJob::Print(tavro::Handle document, int32_t page) {
    if (StartPage(printer_) < 1) return Outcome::Refused;
    const bool isDrawn = PrintPage(document, page, printer_);
    // A page that was started is ended even when nothing could be drawn on it, and a failure to
    // end it outweighs the drawing's result.
    return EndPage(printer_) < 1 ? Outcome::Failed : isDrawn ? Outcome::Printed : Outcome::LeftBlank;
}

bool PrinterJob::End() {
    // Cleared whether or not EndDoc succeeds, so the destructor does not abort the job afterwards.
    isBegun_ = false;
    return EndDoc(printer_) > 0;
}

std::u16string PrinterJob::LastError() {
    return base::DecodeUtf8(base::SystemErrorText(errno));
}

}  // namespace rireriredor
