#pragma once

#include "app/shell/window/input.h"

namespace rireriredor {
class Painter;
}

// Selecting an image of the page's content, which a click does while no tool is chosen. A bool result says whether the
// function did anything.
namespace rireriredor::tools {

bool OnImageMouse(const MouseInput& mouse);
bool ClearImageSelection();
bool CopySelectedImage();
void PaintSelectedImage(const Painter& painter);
void ForgetPageImages();  // after an edit, which may have moved them

}  // namespace rireriredor::tools
