#pragma once

namespace rireriredor {

// Packages come first, then the shortcuts of the command table, then the keys that move the view.
void OnKeyDown(int key);
void ForgetTypedPage();  // digits that were typed over the pages, and not entered

}  // namespace rireriredor
