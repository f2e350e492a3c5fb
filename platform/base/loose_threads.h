#pragma once

#include <functional>

// Threads that may not come back for long, or never: a disk does not answer. Nobody waits for them, so the work owns
// all that it touches, and drops it when it ends.
namespace base {

void RunLoose(std::function<void()> work);
bool IsAnyLoose();  // still running; whoever ends the program then leaves without tidying up below them

}  // namespace base
