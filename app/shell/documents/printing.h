#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>

#include "engine/api/handles.h"

struct DeviceContext;

namespace rireriredor {

class ProgressWindow;

// Asks for a printer and a range, and prints the active document with what has not been saved yet.
void PrintDocument();

struct PrinterEnd {
    void operator()(DeviceContext* printer) const;
};
using Printer = std::unique_ptr<DeviceContext, PrinterEnd>;
Printer ChoosePrinter();  // for whole files; null when the user gave up

struct PrintOutcome {
    int32_t printed = 0, failed = 0;
    bool aborted = false;  // by the user: nothing is printed
    bool refused = false;  // the printer did not begin the job
};
// One job. The window tells how far it is, and its Cancel works within a page too.
PrintOutcome PrintPages(tavro::Handle document, std::span<const int32_t> pages, DeviceContext* printer,
                        const std::u16string& jobName, ProgressWindow& progress);

}  // namespace rireriredor
