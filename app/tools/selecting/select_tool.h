#pragma once

#include "platform/ui/types.h"

// Selecting shapes with the mouse, and moving, resizing and turning them. Each handler says whether it used the
// message.
namespace rireriredor::tools {

bool SelDown(UINT message, int x, int y, WPARAM keys);
bool SelAnnotUp(UINT message, int x, int y, WPARAM keys);  // the Select Annotation tool: the same, and its marquee
bool ShowMenuOfShapeAt(int x, int y);
bool CancelShapeDrag();  // whether there was one

}  // namespace rireriredor::tools
