#pragma once

#include <exception>
#include <string>

// What the program's own code throws ends what it was about to do, and never the program with the work of all tabs.
namespace rireriredor {

void TellOfFailure(const std::exception_ptr& failure, const std::u16string& command);
// Has failures told from now on that were thrown outside of commands, too; the same is told once.
void TellOfAllFailures();
void StopTellingOfFailures();  // as the main window goes

}  // namespace rireriredor
