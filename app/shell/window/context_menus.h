#pragma once

namespace rireriredor {

// On selected text, at a point of the main window.
void ShowTextMenu(int x, int y);

}  // namespace rireriredor
