#pragma once

namespace rireriredor {

// At points of the main window.
void ShowTextMenu(int x, int y);  // on selected text
void ShowViewMenu(int x, int y);

}  // namespace rireriredor
