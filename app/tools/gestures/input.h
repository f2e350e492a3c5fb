#pragma once

#include "platform/ui/types.h"

// Who gets the mouse and the keys: an open editor, a shape, a picture of the page, the chosen tool. False leaves them
// to the other packages and the shell.
namespace rireriredor::tools {

bool OnToolMouse(UINT message, int x, int y, WPARAM keys);
bool OnToolKey(int key, bool control, bool shift);
void OnToolCaptureLost();

}  // namespace rireriredor::tools
