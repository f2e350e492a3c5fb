#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "engine/api/handles.h"
#include "platform/ui/types.h"

namespace rireriredor {

class ProgressWindow;

// Asks for a printer and a range, and prints the active document with what has not been saved yet.
void PrintDocument();

struct PrintOutcome {
    int32_t printed = 0, failed = 0;
    bool aborted = false;  // by the user: nothing is printed
    bool refused = false;  // the printer did not begin the job
};
// One job on a printer's device context. The window tells how far it is, and its Cancel works within a page too.
PrintOutcome PrintPages(tavro::Handle document, std::span<const int32_t> pages, HDC printer,
                        const std::u16string& jobName, ProgressWindow& progress);

}  // namespace rireriredor
