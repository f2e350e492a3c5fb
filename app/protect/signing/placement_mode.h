#pragma once

#include "platform/ui/types.h"

// The mode in which the user drags the box of a signature, and all that the package paints over the pages.
namespace rireriredor::protect {

bool IsPlacing();
void TogglePlacement();
void CancelPlacement();

// Hooks of the shell.
bool OnPlacementKey(int key, bool control, bool shift);
bool OnPlacementMouse(UINT message, int x, int y, WPARAM);
bool OnPlacementCursor(int x, int y);
void OnPlacementCaptureLost();
void OnPlacementDocChanged();
void PaintPlacements(HDC dc);

}  // namespace rireriredor::protect
