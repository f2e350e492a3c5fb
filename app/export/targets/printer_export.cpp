#include "app/export/targets/printer_export.h"

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <functional>
#include <memory>

#include "app/export/office/page_pictures.h"
#include "app/export/targets/outside_targets.h"
#include "app/shell/navigation/page_printing.h"
#include "engine/tavro.h"
#include "platform/base/text.h"
#include "platform/ui/printing.h"

namespace rireriredor::exports {
namespace {

using PrinterDc = std::unique_ptr<DeviceContext, decltype(&DeleteDC)>;

PrinterDc OpenPrinter(const std::u16string& name, const DEVMODEW* settings) {
    return {CreateDCW(u"WINSPOOL", name.c_str(), nullptr, settings), DeleteDC};
}

std::u16string LastError() {
    return base::DecodeUtf8(base::SystemErrorText(errno));
}

DEVMODEW PaperOf(PageSize size) {
    const auto tenths = [](double points) { return static_cast<int>(std::lround(points * 25.4 / 72 * 10)); };
    return {.dmOrientation = size.width > size.height ? DMORIENT_LANDSCAPE : DMORIENT_PORTRAIT,
            .dmPaperWidth = tenths(std::min(size.width, size.height)),
            .dmPaperLength = tenths(std::max(size.width, size.height))};
}

// Prints the pages and ends the job. A page that cannot be drawn stays blank; a job without any is taken back.
ExportResult PrintPages(tavro::Handle document, HDC dc, const std::u16string& whenNothingPrinted,
                        const PageProgress& goOn, const std::function<void(int32_t page)>& prepare = {}) {
    const int32_t count = tavro::pdfPageCount(document);
    const auto giveUp = [&](const std::u16string& error) { return AbortDoc(dc), Failure(error); };
    int32_t printed = 0;
    for (int32_t page = 1; page <= count; ++page) {
        if (goOn && !goOn(page, count)) return AbortDoc(dc), ExportResult{.cancelled = true};
        if (prepare) prepare(page);
        if (StartPage(dc) < 1) break;
        if (PrintPage(document, page, dc)) ++printed;
        if (EndPage(dc) < 1) return giveUp(u"Write failed: " + LastError());
    }
    if (printed == 0) return giveUp(whenNothingPrinted);
    if (EndDoc(dc) < 1) return Failure(u"Write failed: " + LastError());
    return {.ok = true, .pages = printed, .missingPages = count - printed};
}

}  // namespace

ExportResult ExportToXps(tavro::Handle document, const std::u16string& jobName, const std::u16string& path,
                         const PageProgress& goOn) {
    if (auto refusal = RefuseEmptyDocument(document)) return *refusal;
    if (!PrinterExists(kXpsPrinter))
        return Failure(u"The printer \"" + std::u16string(kXpsPrinter) + u"\" is not installed.");
    PageSize paper = GetDisplayPageSize(document, 1);
    DEVMODEW settings = PaperOf(paper);
    const PrinterDc dc = OpenPrinter(kXpsPrinter, &settings);
    if (!dc) return Failure(u"CreateDC for the XPS printer failed: " + LastError());
    const DOCINFOW job{.lpszDocName = jobName.c_str(), .lpszOutput = path.c_str()};
    if (StartDocW(dc.get(), &job) < 1) return Failure(u"StartDoc on the XPS printer failed: " + LastError());

    return PrintPages(document, dc.get(), u"No page could be printed.", goOn, [&](int32_t page) {
        constexpr double kSamePaper = 0.5;  // points
        const PageSize size = GetDisplayPageSize(document, page);
        if (std::abs(size.width - paper.width) <= kSamePaper && std::abs(size.height - paper.height) <= kSamePaper)
            return;
        settings = PaperOf(paper = size);
        ResetDCW(dc.get(), &settings);
    });
}

ExportResult PrintToOneNote(tavro::Handle document, const std::u16string& printer, const std::u16string& jobName,
                            const PageProgress& goOn) {
    const PrinterDc dc = OpenPrinter(printer, nullptr);
    if (!dc) return Failure(u"CreateDC for \"" + printer + u"\" failed: " + LastError());
    const DOCINFOW job{.lpszDocName = jobName.c_str()};
    if (StartDocW(dc.get(), &job) < 1) return Failure(u"StartDoc failed: " + LastError());
    return PrintPages(document, dc.get(), u"No page could be printed to " + printer, goOn);
}

}  // namespace rireriredor::exports
