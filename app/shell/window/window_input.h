#pragma once

#include <optional>

#include "app/shell/window/input.h"
#include "platform/ui/window.h"

// Turns the messages of a window into what packages hear.
namespace rireriredor {

KeyPress KeyPressOf(WPARAM key);
// A message of the mouse as packages hear it; nothing for one that is no MouseAction.
std::optional<MouseInput> MouseInputOf(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

}  // namespace rireriredor
