#pragma once

// What stands behind a printer's device context. Private to the window layer.

#include "platform/ui/drawing/drawing_objects.h"
#include "platform/ui/printing.h"

namespace desktop {

// A step that fails leaves its reason in errno.
struct PrintJob : DeviceContext::Printer {
    virtual void SetPaper(const DEVMODEW& settings) = 0;
    virtual PrintFile TakeFile() { return {}; }
    virtual bool HasChosenMargins() const { return false; }
    virtual bool Start(const DOCINFOW& info) = 0;
    virtual bool BeginPage(bool turned) = 0;
    virtual bool FinishPage() = 0;
    virtual bool Finish() = 0;
    virtual void Abort() = 0;

    ABORTPROC abort = nullptr;
};

// Packs a picture of each page into an XPS file.
std::unique_ptr<PrintJob> MakeXpsJob();

}  // namespace desktop
