#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/api/handles.h"

struct PrintChoice;
namespace tavro {
struct TPrintSheet;
}

namespace rireriredor {

class ProgressWindow;
using PieceWriter = std::function<bool(std::string_view piece)>;

// Asks for a printer and a range, and prints the active document with what has not been saved yet.
void PrintDocument();

// The printer and how it prints, for any number of files; null when the user gave up.
using ChosenPrinter = std::shared_ptr<PrintChoice>;
ChosenPrinter ChoosePrinter();
// Whether several documents are printed into files, each with the name of its document, in the folder that was chosen.
// False for paper.
bool PrintsIntoNamedFiles(PrintChoice& choice);
ChosenPrinter PrinterAsSetUp(const std::u16string& name);  // without asking

struct PrintOutcome {
    int32_t printed = 0, failed = 0;
    bool aborted = false;      // by the user: nothing is printed
    std::u16string problem{};  // why something failed, in the user's words
    std::u16string file{};     // that was written in place of paper
};
// The pages as a file that holds them as they come out of a printer; their text stays text. For SafeSave.
bool WritePrintedPages(tavro::Handle document, std::span<const int32_t> pages, const PieceWriter& write,
                       const tavro::TPrintSheet* sheet = nullptr, int32_t* written = nullptr);
// Prints the pages that were chosen as one job. On the thread of the windows; `goOn` is asked all the while and hears
// how many pages are done.
PrintOutcome PrintPages(tavro::Handle document, PrintChoice& choice, const std::u16string& jobName,
                        const std::function<bool(int32_t done, int32_t count)>& goOn);
// Prints the pages with a window that tells how far it is.
PrintOutcome PrintPages(tavro::Handle document, PrintChoice& choice, const std::u16string& jobName,
                        ProgressWindow& progress);

}  // namespace rireriredor
