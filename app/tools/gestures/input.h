#pragma once

#include "app/shell/window/input.h"

// Who gets the mouse and the keys: an open editor, a shape, a picture of the page, the chosen tool. False leaves them
// to the other packages and the shell.
namespace rireriredor::tools {

bool OnToolMouse(const MouseInput& mouse);
bool OnToolKey(const KeyPress& key);
void OnToolCaptureLost();

}  // namespace rireriredor::tools
