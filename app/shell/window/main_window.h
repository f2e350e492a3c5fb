#pragma once

#include <string>
#include <vector>

#include "platform/ui/types.h"

namespace rireriredor {

// Makes the main window and shows it where it was; null when that fails.
HWND OpenMainWindow();
// Opens the documents, shows the first and runs until the window is closed. The program's exit code.
int RunMainWindow(const std::vector<std::u16string>& files);

}  // namespace rireriredor
