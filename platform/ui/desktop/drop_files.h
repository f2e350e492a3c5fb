#pragma once

class QDropEvent;

namespace desktop {

class Window;

// A drag over a window, or its drop. True when the window, or one it lies in, takes files.
bool DropFiles(Window* window, QDropEvent* event);

}  // namespace desktop
