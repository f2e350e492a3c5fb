#pragma once

#include <optional>

#include "app/chrome/cursors.h"
#include "app/chrome/painter.h"
#include "app/shell/window/input.h"

// The mode in which the user drags the box of a signature, and all that the package paints over the pages.
namespace rireriredor::protect {

bool IsPlacing();
void TogglePlacement();
void GoOnPlacing();  // beside what is typed and selected, for HoldWith
void CancelPlacement();

// Hooks of the shell.
bool OnPlacementKey(const KeyPress& press);
bool OnPlacementMouse(const MouseInput& mouse);
std::optional<Cursor> PlacementCursor(POINT at);
void OnPlacementCaptureLost();
void OnPlacementDocChanged();
void PaintPlacements(const Painter& painter);

}  // namespace rireriredor::protect
