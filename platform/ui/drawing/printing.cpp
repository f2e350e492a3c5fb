#include "platform/ui/printing.h"

#include <QFile>
#include <QPrintDialog>
#include <QPrinter>
#include <algorithm>

#include "platform/ui/windows/modal.h"

using namespace desktop;

namespace {

// Pages arrive as pictures: more dots would cost memory and show nothing.
constexpr int kResolution = 300;

class PrinterContext final : public DeviceContext::Printer {
  public:
    explicit PrinterContext(HDC dc) : context_(dc), printer_(QPrinter::HighResolution) {
        printer_.setResolution(kResolution);
    }
    ~PrinterContext() override {
        if (painter_.isActive()) painter_.end();
    }

    QPainter* Painter() override { return onPage_ && !stopped_ ? &painter_ : nullptr; }

    int Caps(int index) const override {
        const QRect page = printer_.pageLayout().paintRectPixels(kResolution);
        const QRect paper = printer_.pageLayout().fullRectPixels(kResolution);
        switch (index) {
            case LOGPIXELSX:
            case LOGPIXELSY:
                return kResolution;
            case HORZRES:
                return page.width();
            case VERTRES:
                return page.height();
            case HORZSIZE:
                return MulDiv(page.width(), 254, kResolution * 10);
            case VERTSIZE:
                return MulDiv(page.height(), 254, kResolution * 10);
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
        if (!abort || asking_) return;
        asking_ = true;
        stopped_ |= !abort(context_, 0);
        asking_ = false;
    }

    bool Start(const DOCINFOW& info) {
        if (painter_.isActive()) return false;
        if (info.lpszDocName) printer_.setDocName(ToQString(info.lpszDocName));
        if (info.lpszOutput) printer_.setOutputFileName(ToQString(info.lpszOutput));
        stopped_ = false;
        pages_ = 0;
        return painter_.begin(&printer_);
    }
    bool BeginPage() {
        if (!painter_.isActive() || stopped_ || onPage_) return false;
        if (pages_ > 0 && !printer_.newPage()) return false;
        ++pages_;
        return onPage_ = true;
    }
    bool FinishPage() { return std::exchange(onPage_, false) && !stopped_; }
    bool Finish() { return painter_.isActive() && painter_.end() && !stopped_; }
    void Abort() {
        onPage_ = false;
        printer_.abort();
        if (painter_.isActive()) painter_.end();
        if (!printer_.outputFileName().isEmpty()) QFile::remove(printer_.outputFileName());
    }

    QPrinter& Device() { return printer_; }
    ABORTPROC abort = nullptr;

  private:
    HDC context_;
    QPrinter printer_;
    QPainter painter_;
    int pages_ = 0;
    bool onPage_ = false, stopped_ = false, asking_ = false;
};

PrinterContext* PrinterOf(HDC dc) {
    return dc ? static_cast<PrinterContext*>(dc->printer.get()) : nullptr;
}

}  // namespace

BOOL PrintDlgW(PRINTDLGW* dialog) {
    auto dc = std::make_unique<DeviceContext>();
    dc->printer = std::make_unique<PrinterContext>(dc.get());
    dc->dpi = kResolution;
    QPrinter& printer = PrinterOf(dc.get())->Device();
    printer.setDocName("print");  // names the file when it goes into one
    dialog->hDC = nullptr;
    ModalScope modal(dialog->hwndOwner);
    QPrintDialog box(&printer, modal.Parent());
    box.setOption(QAbstractPrintDialog::PrintSelection, !(dialog->Flags & PD_NOSELECTION));
    box.setOption(QAbstractPrintDialog::PrintPageRange, true);
    if (dialog->nMaxPage) box.setMinMax(std::max<int>(dialog->nMinPage, 1), dialog->nMaxPage);
    if (dialog->nFromPage) box.setFromTo(dialog->nFromPage, dialog->nToPage);
    box.setPrintRange(dialog->Flags & PD_PAGENUMS ? QAbstractPrintDialog::PageRange : QAbstractPrintDialog::AllPages);
    const bool chosen = box.exec() == QDialog::Accepted;
    modal.End();
    if (!chosen) return FALSE;
    dialog->Flags &= ~(PD_PAGENUMS | PD_SELECTION);
    if (box.printRange() == QAbstractPrintDialog::PageRange) {
        dialog->Flags |= PD_PAGENUMS;
        dialog->nFromPage = static_cast<WORD>(box.fromPage());
        dialog->nToPage = static_cast<WORD>(box.toPage());
    }
    // The range is the caller's business from here on: it prints only those pages.
    printer.setPrintRange(QPrinter::AllPages);
    printer.setFromTo(0, 0);
    if (dialog->Flags & PD_RETURNDC) dialog->hDC = dc.release();
    return TRUE;
}

int StartDocW(HDC dc, const DOCINFOW* info) {
    PrinterContext* printer = PrinterOf(dc);
    return printer && printer->Start(*info);
}

int StartPage(HDC dc) {
    PrinterContext* printer = PrinterOf(dc);
    return printer && printer->BeginPage();
}

int EndPage(HDC dc) {
    PrinterContext* printer = PrinterOf(dc);
    return printer && printer->FinishPage();
}

int EndDoc(HDC dc) {
    PrinterContext* printer = PrinterOf(dc);
    return printer && printer->Finish();
}

int AbortDoc(HDC dc) {
    PrinterContext* printer = PrinterOf(dc);
    if (printer) printer->Abort();
    return printer != nullptr;
}

int SetAbortProc(HDC dc, ABORTPROC procedure) {
    PrinterContext* printer = PrinterOf(dc);
    if (printer) printer->abort = procedure;
    return printer != nullptr;
}
