#pragma once

#include <string>
#include <vector>

#include "platform/ui/types.h"

namespace rireriredor {

// Makes the main window and shows it where it was; null when that fails. Meanwhile it begins to read the file that will
// be opened first.
HWND OpenMainWindow(const std::u16string& firstFile = {});
// Opens the window and the files, and runs until the window is closed. Returns the program's exit code.
int RunMainWindow(const std::vector<std::u16string>& files);

// What the window does four times a second, once. From then on its clock stands: whoever calls this keeps the time.
void TickByHand();

}  // namespace rireriredor
