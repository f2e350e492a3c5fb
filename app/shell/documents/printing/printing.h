#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/api/handles.h"

struct DeviceContext;
namespace tavro {
struct TPrintSheet;
}

namespace rireriredor {

class ProgressWindow;
using PieceWriter = std::function<bool(std::string_view piece)>;

// Asks for a printer and a range, and prints the active document with what has not been saved yet.
void PrintDocument();

struct PrinterEnd {
    void operator()(DeviceContext* printer) const;
};
using Printer = std::unique_ptr<DeviceContext, PrinterEnd>;
struct ChosenPrinter {
    Printer printer;                                               // null when the user gave up
    std::function<std::vector<int32_t>(int32_t pageCount)> pages;  // of a document with so many, in their order
};
ChosenPrinter ChoosePrinter();  // for any number of files

struct PrintOutcome {
    int32_t printed = 0, failed = 0;
    bool aborted = false;  // by the user: nothing is printed
    bool refused = false;  // the printer did not begin the job
};
// The pages as a file that holds them as they come out of a printer; their text stays text. For SafeSave.
bool WritePrintedPages(tavro::Handle document, std::span<const int32_t> pages, const PieceWriter& write,
                       const tavro::TPrintSheet* sheet = nullptr);
// One job. The window tells how far it is, and its Cancel works within a page too.
PrintOutcome PrintPages(tavro::Handle document, std::span<const int32_t> pages, DeviceContext* printer,
                        const std::u16string& jobName, ProgressWindow& progress);

}  // namespace rireriredor
