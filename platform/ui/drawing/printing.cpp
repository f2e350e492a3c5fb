/*
 * Prints through Qt behind a device context. The print dialog or CreateDCW attaches a job to a new
 * context; the calls that take a handle look that job up and pass the work on. A job is started,
 * each page is begun and finished, and then the job is finished or aborted. Its painter is handed
 * out only while a page is open. Output grows in a temporary folder first, so a job that fails or
 * is stopped can be dropped with it.
 */
#include "platform/ui/printing.h"

#include <fcntl.h>
#include <unistd.h>

#include <QApplication>
#include <QComboBox>
#include <QFile>
#include <QFileInfo>
#include <QPrintDialog>
#include <QPrintEngine>
#include <QPrinter>
#include <QPrinterInfo>
#include <algorithm>
#include <cerrno>
#include <optional>

#include "platform/base/files.h"
#include "platform/base/text.h"
#include "platform/ui/drawing/print_job.h"
#include "platform/ui/windows/modal.h"

using namespace desktop;

namespace {

// Pages arrive as pictures. Small print needs these dots; more would cost memory and show nothing.
constexpr int kLeastResolution = 300, kMostResolution = 600;
// In points. The dialog begins with them for a file, which needs none.
constexpr QMarginsF kMarginsOfFiles{10, 10, 10, 10};

// The finest that the printer has within these limits. Qt knows those of few printers, and says 72 for the others:
// hardly one of them has less than the most.
int ResolutionFor(const QPrinter& printer) {
    const QList<int> all = printer.supportedResolutions();
    const int finest = all.isEmpty() ? 0 : *std::max_element(all.begin(), all.end());
    // A list of only 72, or an empty one, gives 600; a finest of 360 stays 360; 1200 is cut to
    // 600.
    return finest < kLeastResolution ? kMostResolution : std::min(finest, kMostResolution);
}

// "print-2.pdf" for "print.pdf", or the next number that no file has.
QString FreeNameBeside(const QString& path) {
    const QString suffix = QFileInfo(path).suffix();
    // The number goes in before the dot: "print.pdf" has 9 characters and a suffix of 3, so it
    // lands at 5. Without a suffix it goes at the end.
    const qsizetype end = path.size() - (suffix.isEmpty() ? 0 : suffix.size() + 1);
    for (int number = 2;; ++number) {
        const QString name = QString(path).insert(end, "-" + QString::number(number));
        if (!QFile::exists(name)) return name;
    }
}

// The context owns this job, and the job points back at the context, so neither may be moved to
// another partner.
class PrinterContext final : public PrintJob {
  public:
    explicit PrinterContext(HDC dc) : context_(dc), printer_(QPrinter::HighResolution) { SetResolution(); }
    ~PrinterContext() override {
        if (painter_.isActive()) painter_.end();
    }

    // Null also once the abort procedure has asked to stop, so the rest of the page draws nothing.
    QPainter* Painter() override { return onPage_ && !stopped_ ? &painter_ : nullptr; }

    // For the printer that is chosen now.
    void SetResolution() {
        resolution_ = ResolutionFor(printer_);
        printer_.setResolution(resolution_);
        // The context keeps its own copy of the resolution, and its visible area is measured in
        // these dots. Both have to follow a change of printer.
        context_->dpi = resolution_;
        context_->ClipChanged();
    }

    int Caps(int index) const override {
        QRect page = printer_.pageLayout().paintRectPixels(resolution_);
        QRect paper = printer_.pageLayout().fullRectPixels(resolution_);
        if (turned_) {  // x runs up the paper, y to its right
            // The page goes first, as it needs the paper's old bottom edge. On paper of 2550 x
            // 3300 with a page of 2470 x 3200 at (30, 40), the turned page is 3200 x 2470 at (60,
            // 30): the lower margin of 60 is now on the left, the left one of 30 on top.
            page.setRect(paper.bottom() - page.bottom(), page.left() - paper.left(), page.height(), page.width());
            paper.setRect(0, 0, paper.height(), paper.width());
        }
        switch (index) {
            case LOGPIXELSX:
            case LOGPIXELSY:
                return resolution_;
            case HORZRES:
                return page.width();
            case VERTRES:
                return page.height();
            case HORZSIZE:
                // Millimetres, at 25.4 to the inch: 3000 dots at 300 per inch give 3000 * 254 /
                // 3000 = 254.
                return MulDiv(page.width(), 254, resolution_ * 10);
            case VERTSIZE:
                return MulDiv(page.height(), 254, resolution_ * 10);
            case PHYSICALWIDTH:
                return paper.width();
            case PHYSICALHEIGHT:
                return paper.height();
            case PHYSICALOFFSETX:
                return page.left() - paper.left();
            case PHYSICALOFFSETY:
                return page.top() - paper.top();
            case BITSPIXEL:
                return 24;
        }
        return 0;
    }

    void Drawn() override {
        // The procedure may itself cause drawing that leads back here; `asking_` keeps it from
        // being called within itself. Once it has answered zero, the job stays stopped until the
        // next Start.
        if (!abort || asking_) return;
        asking_ = true;
        stopped_ |= !abort(context_, 0);
        asking_ = false;
    }

    void SetPaper(const DEVMODEW& settings) override {
        // The settings count in tenths of a millimetre: 2100 is 210 mm.
        printer_.setPageSize(
            QPageSize(QSizeF(settings.dmPaperWidth, settings.dmPaperLength) / 10, QPageSize::Millimeter));
        printer_.setPageOrientation(settings.dmOrientation == DMORIENT_LANDSCAPE ? QPageLayout::Landscape
                                                                                 : QPageLayout::Portrait);
    }
    PrintFile TakeFile() override {
        // Only a job that goes into a named PDF file has something to take; anything else gives an
        // empty PrintFile.
        if (printer_.outputFormat() != QPrinter::PdfFormat || printer_.outputFileName().isEmpty()) return {};
        PrintFile file{ToText(NextFile()), printer_.copyCount(), printer_.collateCopies(),
                       printer_.colorMode() == QPrinter::GrayScale, std::nullopt};
        if (isPaperChosen) {
            const QSizeF size = printer_.pageLayout().fullRect(QPageLayout::Point).size();
            const QMarginsF margins = printer_.pageLayout().margins(QPageLayout::Point);
            file.paper = {size.width(),  size.height(),   margins.left(),
                          margins.top(), margins.right(), margins.bottom()};
        }
        return file;
    }
    bool HasChosenMargins() const override {
        QPageLayout layout = printer_.pageLayout();
        // Both sides must be in points before they are compared.
        layout.setUnits(QPageLayout::Point);
        const QMarginsF usual =
            printer_.outputFormat() == QPrinter::PdfFormat ? kMarginsOfFiles : layout.minimumMargins();
        const QMarginsF more = layout.margins() - usual;
        // One side that is more than a point wider than usual is enough, and narrower ones do not
        // count. For a file, 36 points at the bottom are chosen margins, 10.5 are not.
        return std::max({more.left(), more.top(), more.right(), more.bottom()}) > 1;
    }
    bool Start(const DOCINFOW& info) override {
        if (painter_.isActive()) return false;
        if (info.lpszDocName) printer_.setDocName(ToQString(info.lpszDocName));
        // A file named by the caller goes before the one from the dialog. With neither, `target_`
        // stays empty and the job goes to the printer.
        if (info.lpszOutput) {
            printer_.setOutputFormat(QPrinter::PdfFormat);
            target_ = ToQString(info.lpszOutput);
        } else if (printer_.outputFormat() == QPrinter::PdfFormat) {
            target_ = NextFile();
        }
        stopped_ = turned_ = false;
        pages_ = 0;
        if (!BeginInSpoolFolder()) return false;
        // Set after the painter has begun, since beginning resets its hints. It keeps Qt from
        // compressing the pictures of the pages with loss.
        painter_.setRenderHint(QPainter::LosslessImageRendering);
        return true;
    }
    bool BeginPage(bool turned) override {
        if (!painter_.isActive() || stopped_ || onPage_) return false;
        // Beginning the painter has already opened the first page, so only later ones need a new
        // one.
        if (pages_ > 0 && !printer_.newPage()) return false;
        ++pages_;
        turned_ = turned;
        // The painter is the same for all pages of a job, and a turned page leaves its rotation
        // behind.
        painter_.resetTransform();
        if (turned) {
            // `turned_` is already set, so HORZRES is the height of the page as it lies in the
            // printer. With 3200, the point (0, 0) lands at (0, 3200), the lower left corner, and
            // (100, 0) at (0, 3100), further up.
            painter_.translate(0, Caps(HORZRES));
            painter_.rotate(-90);
        }
        context_->ClipChanged();
        return onPage_ = true;
    }
    bool FinishPage() override {
        stopped_ |= !HasRoom();
        turned_ = false;  // between pages the paper is asked about as it lies in the printer
        // The page is closed even when the job has stopped. Without an open page the answer is
        // false.
        return std::exchange(onPage_, false) && !stopped_;
    }
    bool Finish() override {
        if (!painter_.isActive() || stopped_ || !HasRoom()) {
            // Cleaning up makes system calls of its own, which could replace the reason for the
            // failure.
            const int error = errno;
            Abort();
            errno = error;
            return false;
        }
        // The PDF is whole only after the painter has ended, so it is delivered after that, and
        // the folder is removed last.
        const bool isDone = painter_.end() && (target_.isEmpty() || DeliverFile());
        spool_.reset();
        return isDone;
    }
    void Abort() override {
        onPage_ = false;
        printer_.abort();
        // This comes before the painter ends, so that no spool file is left for Qt to hand over.
        spool_.reset();
        if (painter_.isActive()) painter_.end();
    }

    QPrinter& Device() { return printer_; }

    bool isPaperChosen = false;

  private:
    // Each call uses up a name: first "print.pdf" itself, then "print-2.pdf" if that is free. The
    // dialog's name is kept here because BeginInSpoolFolder later gives the printer the spooled
    // file's name instead.
    QString NextFile() {
        if (!chosenFile_.isEmpty()) return FreeNameBeside(chosenFile_);  // a further job must not replace the first
        return chosenFile_ = printer_.outputFileName();
    }
    QString SpooledFile() const { return spool_ ? QString::fromStdString(spool_->Path()) + "/job.pdf" : QString(); }

    // Qt cannot abort a job: it hands its spool file to CUPS when the painter ends. So that file is made in a folder of
    // ours, where Abort takes it away. A file to print into is made there too, and moved when it is whole.
    bool BeginInSpoolFolder() {
        spool_.emplace();
        if (!target_.isEmpty()) {
            // Asked before the first page, so that a target that cannot be written fails at Start
            // and not after all the pages.
            if (!MayWriteTo(target_)) return false;
            printer_.setOutputFileName(SpooledFile());
            return painter_.begin(&printer_);
        }
        const QByteArray usual = qgetenv("TMPDIR");
        // Qt takes its folder for temporary files from TMPDIR. The environment belongs to the
        // whole process, so the old value returns as soon as the painter has begun; a null value
        // means that the variable was not set and has to be removed again.
        qputenv("TMPDIR", spool_->Path().c_str());
        const bool hasBegun = painter_.begin(&printer_);
        usual.isNull() ? qunsetenv("TMPDIR") : qputenv("TMPDIR", usual);
        return hasBegun;
    }
    static bool MayWriteTo(const QString& path) {
        // The writer is opened for its error number alone and dropped without a Commit.
        const base::SafeFileWriter file(base::EncodeUtf8(ToText(path)));
        errno = file.ErrorNumber();
        return !errno;
    }
    // Qt tells nobody that a disk is full: what it could not write is missing. Whatever fills the disk then has no room
    // for this either.
    bool HasRoom() const {
        constexpr off_t kBytes = 1 << 20;
        if (!spool_) return false;
        const std::string probe = spool_->Path() + "/room";
        const int file = open(probe.c_str(), O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC, 0600);
        // Really allocates 1 MiB, which a full disk refuses. posix_fallocate returns its error and
        // does not set errno, so it is stored at the end, after close and unlink, which could
        // change errno.
        const int error = file < 0 ? errno : posix_fallocate(file, 0, kBytes);
        if (file >= 0) close(file);
        unlink(probe.c_str());
        errno = error;
        return !error;
    }
    bool DeliverFile() const {
        const std::optional<std::string> bytes = base::ReadWholeFile(SpooledFile().toStdString());
        base::SafeFileWriter file(base::EncodeUtf8(ToText(target_)));
        const bool isDone = bytes && file.Write(bytes->data(), bytes->size()) && file.Commit();
        if (!isDone) errno = file.ErrorNumber();
        return isDone;
    }

    // Declared first and so destroyed last: the folder is still there while the painter and the
    // printer go.
    std::optional<base::TemporaryFolder> spool_;
    HDC context_;
    QPrinter printer_;
    QPainter painter_;
    QString chosenFile_;  // in the print dialog, once a job has gone into it
    QString target_;      // of this job; empty for a printer
    int resolution_ = kLeastResolution;
    int pages_ = 0;
    bool onPage_ = false, stopped_ = false, asking_ = false, turned_ = false;
};

// The cast holds as long as every printer put into a context is a PrintJob, as both kinds attached
// below are. Null for a null handle and for a context without a printer.
PrintJob* PrinterOf(HDC dc) {
    return dc ? static_cast<PrintJob*>(dc->printer.get()) : nullptr;
}

// The printer returned lives inside the job, so the reference is good only while the context keeps
// that job.
QPrinter& AttachSystemPrinter(HDC dc) {
    auto job = std::make_unique<PrinterContext>(dc);
    QPrinter& device = job->Device();
    dc->printer = std::move(job);
    return device;
}

// The options are a list of names, each followed by its value.
void RemoveCupsOption(QPrinter& printer, const QString& name) {
    constexpr auto kCupsOptions = static_cast<QPrintEngine::PrintEnginePropertyKey>(0xFE00);
    QStringList options = printer.printEngine()->property(kCupsOptions).toStringList();
    const qsizetype at = options.indexOf(name);
    // A name at the very end has no value after it, and the list is then left as it is.
    if (at < 0 || at + 1 == options.size()) return;
    options.remove(at, 2);
    printer.printEngine()->setProperty(kCupsOptions, options);
}

enum class PageSet { All, Odd, Even };  // as the dialog lists them

// The pages are the caller's business from here on: it prints only those. The printer would count them anew.
std::function<std::vector<int32_t>(int32_t)> TakePages(QPrinter& printer, PageSet set) {
    // Read before the printer's own settings are cleared below. The function returned holds
    // copies, so it still works when the printer is gone.
    const QList<QPageRanges::Range> ranges = printer.pageRanges().toRangeList();
    const bool isReversed = printer.pageOrder() == QPrinter::LastPageFirst;
    printer.setPrintRange(QPrinter::AllPages);
    printer.setFromTo(0, 0);
    RemoveCupsOption(printer, "page-ranges");
    RemoveCupsOption(printer, "page-set");
    return [=](int32_t pageCount) {
        std::vector<int32_t> pages;
        // Without ranges all pages count, and a range is cut at the last page: 3 to 9 of 5 pages
        // gives 3, 4, 5.
        for (const QPageRanges::Range& range : ranges.isEmpty() ? QList{QPageRanges::Range{1, pageCount}} : ranges) {
            for (int page = range.from; page <= std::min(range.to, pageCount); ++page) pages.push_back(page);
        }
        if (set != PageSet::All) {
            // Odd and even go by the page's number, not its place in the list. With 2 to 9 of 6
            // pages, odd ones only and last first, the result is 5, 3.
            std::erase_if(pages, [&](int32_t page) { return (page % 2 == 1) != (set == PageSet::Odd); });
        }
        if (isReversed) std::ranges::reverse(pages);
        return pages;
    };
}

// Paper for a file counts only when the user has seen which it is. Otherwise each page keeps its size.
class PaperWatch : public QObject {
  public:
    // Watches the whole application, because Qt itself creates the properties dialog from within
    // the print dialog.
    PaperWatch() { qApp->installEventFilter(this); }
    bool eventFilter(QObject* object, QEvent* event) override {
        // The class is private to Qt and can be recognised only by its name. Cancelling that
        // dialog leaves `isChosen` as it was.
        if (event->type() == QEvent::Show && object->inherits("QPrintPropertiesDialog")) {
            connect(static_cast<QDialog*>(object), &QDialog::accepted, this, [this] { isChosen = true; });
        }
        return false;
    }

    bool isChosen = false;
};

}  // namespace

BOOL PrintDlgW(PRINTDLGW* dialog) {
    auto dc = std::make_unique<DeviceContext>();
    QPrinter& printer = AttachSystemPrinter(dc.get());
    printer.setDocName("print");  // names the file when it goes into one
    // Stays null when the user cancels or the caller did not ask for a context.
    dialog->hDC = nullptr;
    ModalScope modal(dialog->hwndOwner);
    QPrintDialog box(&printer, modal.Parent());
    box.setOption(QAbstractPrintDialog::PrintSelection, !(dialog->Flags & PD_NOSELECTION));
    box.setOption(QAbstractPrintDialog::PrintPageRange, !(dialog->Flags & PD_NOPAGENUMS));
    // Pages are counted from 1, so a smaller minimum is raised. A maximum of 0 sets no limits.
    if (dialog->nMaxPage) box.setMinMax(std::max<int>(dialog->nMinPage, 1), dialog->nMaxPage);
    if (dialog->nFromPage) box.setFromTo(dialog->nFromPage, dialog->nToPage);
    box.setPrintRange(dialog->Flags & PD_PAGENUMS ? QAbstractPrintDialog::PageRange : QAbstractPrintDialog::AllPages);
    // Has to exist before the dialog runs, or it would miss the properties dialog.
    const PaperWatch paper;
    const bool chosen = box.exec() == QDialog::Accepted;
    modal.End();
    if (!chosen) return FALSE;
    const auto* pageSet = box.findChild<QComboBox*>("pageSetCombo");
    // The index in the list becomes the PageSet directly, so the two must keep the same order.
    // Without the list all pages are taken.
    dialog->chosenPages = TakePages(printer, pageSet ? static_cast<PageSet>(pageSet->currentIndex()) : PageSet::All);
    auto& context = static_cast<PrinterContext&>(*dc->printer);
    context.isPaperChosen = paper.isChosen;
    // The resolution found at the start was that of the default printer; the user may have chosen
    // another.
    context.SetResolution();
    // The caller owns the context from here on. Without the flag it is destroyed on return,
    // together with its printer.
    if (dialog->Flags & PD_RETURNDC) dialog->hDC = dc.release();
    return TRUE;
}

std::vector<std::u16string> EnumPrinterNames() {
    // These are the names that CreateDCW accepts, with the one for XPS files in front.
    std::vector<std::u16string> names{kXpsPrinter};
    for (const QString& name : QPrinterInfo::availablePrinterNames()) names.push_back(ToText(name));
    return names;
}

HDC CreateDCW(LPCWSTR, LPCWSTR printer, LPCWSTR, const DEVMODEW* settings) {
    auto dc = std::make_unique<DeviceContext>();
    const QString name = ToQString(printer);
    if (name == ToQString(kXpsPrinter)) {
        dc->printer = MakeXpsJob();
    } else if (QPrinterInfo::availablePrinterNames().contains(name)) {
        AttachSystemPrinter(dc.get()).setPrinterName(name);
        // The job measured the default printer when it was made, before it got this name.
        static_cast<PrinterContext&>(*dc->printer).SetResolution();
    } else {
        errno = ENODEV;
        return nullptr;
    }
    // The caller takes over the context. Null settings keep the printer's own paper.
    return ResetDCW(dc.release(), settings);
}

HDC ResetDCW(HDC dc, const DEVMODEW* settings) {
    PrintJob* printer = PrinterOf(dc);
    if (!printer) return nullptr;
    if (settings) printer->SetPaper(*settings);
    // The context's own resolution and visible area are refreshed after the paper may have
    // changed.
    dc->dpi = printer->Caps(LOGPIXELSX);
    dc->ClipChanged();
    return dc;
}

PrintFile TakePrintFile(HDC dc) {
    PrintJob* printer = PrinterOf(dc);
    return printer ? printer->TakeFile() : PrintFile();
}

BOOL HasChosenMargins(HDC dc) {
    const PrintJob* printer = PrinterOf(dc);
    return printer && printer->HasChosenMargins();
}

// Returns 1 or 0 and no job number. `info` must not be null when there is a printer.
int StartDocW(HDC dc, const DOCINFOW* info) {
    PrintJob* printer = PrinterOf(dc);
    return printer && printer->Start(*info);
}

int StartPage(HDC dc, BOOL turned) {
    PrintJob* printer = PrinterOf(dc);
    return printer && printer->BeginPage(turned != FALSE);
}

int EndPage(HDC dc) {
    PrintJob* printer = PrinterOf(dc);
    return printer && printer->FinishPage();
}

int EndDoc(HDC dc) {
    PrintJob* printer = PrinterOf(dc);
    return printer && printer->Finish();
}

// Tells whether there was a printer to abort, not whether a job was running.
int AbortDoc(HDC dc) {
    PrintJob* printer = PrinterOf(dc);
    if (printer) printer->Abort();
    return printer != nullptr;
}

int SetAbortProc(HDC dc, ABORTPROC procedure) {
    PrintJob* printer = PrinterOf(dc);
    // Kept with the printer rather than with one document.
    if (printer) printer->abort = procedure;
    return printer != nullptr;
}
