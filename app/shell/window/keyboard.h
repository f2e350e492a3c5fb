#pragma once

#include <cstdint>

namespace rireriredor {

// Packages come first, then the shortcuts of the command table, then the keys that move the view.
void OnKeyDown(int key);
// Whether a message of a key is to be left alone: the key is being held, and does its work once for each press.
bool IsIdleRepeat(uintptr_t key, intptr_t detail);
bool OnCharacter(char16_t unit);  // that a key has typed; whether a package took it
void ForgetTypedPage();           // digits that were typed over the pages, and not entered

}  // namespace rireriredor
