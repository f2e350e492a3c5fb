#pragma once

#include <functional>

#include "app/shell/window/input.h"
#include "app/tools/selecting/hit_test.h"

// Selecting shapes with the mouse, and moving, resizing and turning them. Each handler says whether it used what
// it got.
namespace rireriredor::tools {

ShapeHit PressedShape(POINT at);  // what a press there is meant for
bool SelDown(const MouseInput& mouse);
bool SelAnnotUp(const MouseInput& mouse);  // the Select Annotation tool: the same, and its marquee
bool ShowMenuOfShapeAt(int x, int y);
bool ShowMenuOfSelected();  // beside it
bool CancelShapeDrag();     // whether there was one
std::function<void()> HoldDrag();

}  // namespace rireriredor::tools
