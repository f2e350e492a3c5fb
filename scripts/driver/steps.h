#pragma once

#include <ostream>
#include <string>

#include "platform/ui/dialog_testing.h"
#include "platform/ui/types.h"

namespace rireriredor::driver {

// What a line comes to at this moment: a deed, a failure, or neither while its dialog has not come.
struct Plan {
    desktop::testing::Deed deed{};
    std::string failure{};
    int pause = 0;  // milliseconds, after the deed
};
Plan PlanStep(const std::string& line, std::ostream* output);

// Whether the line is one that may be meant for a progress window, and so does not wait for the work to end.
bool MayInterrupt(const std::string& line);

// Where a point of a page's default user space is in the main window; the view goes there when it has to.
POINT RevealPagePoint(int page, double x, double y);

}  // namespace rireriredor::driver
