#pragma once

#include <optional>

#include "app/chrome/cursors.h"
#include "app/shell/services/service.h"
#include "app/shell/window/input.h"
#include "platform/base/geometry.h"

namespace rireriredor {
class Painter;
}

namespace rireriredor::snapshot {

// For the panes of a split: the mouse over one, in the main window's coordinates, and what the tool paints over it.
// `corner` is where the pane's own coordinates begin in those.
inline Service<bool(const MouseInput& mouse)> OnPaneMouse;
inline Service<void(const Painter& painter, POINT corner)> PaintOverPane;
inline Service<std::optional<Cursor>()> CursorOverPane;

}  // namespace rireriredor::snapshot
