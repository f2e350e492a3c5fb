#pragma once

#include <string>

// The commands of the Help tab.
namespace rireriredor {

void OpenUserManual();

std::u16string HelpPageUrl();  // the setting "HelpUrl"; none is built in
void OpenHelpCenter();         // that page, or the manual without one

std::u16string CommandLineHelpText();  // lines end with "\n"
void CommandLineHelpDialog();

}  // namespace rireriredor
