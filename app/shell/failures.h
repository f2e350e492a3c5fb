#pragma once

#include <exception>
#include <string>

// What the program's own code throws ends what it was about to do, and never the program with the work of all tabs.
namespace rireriredor {

void TellOfFailure(const std::exception_ptr& failure, const std::u16string& command);
// From now on also of what was thrown outside of commands; the same is told once.
void TellOfAllFailures();
void StopTellingOfFailures();  // as the main window goes

}  // namespace rireriredor
