#pragma once

namespace rireriredor {

// Shows the menu for selected text, at a point of the main window.
void ShowTextMenu(int x, int y);

}  // namespace rireriredor
