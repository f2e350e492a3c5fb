#pragma once

#include "platform/ui/gdi.h"

// Selecting a picture of the page, which a click does while no tool is chosen. Each that answers says whether it did
// something.
namespace rireriredor::tools {

bool OnImageMouse(UINT message, int x, int y);
bool ClearImageSelection();
bool CopySelectedImage();
void PaintSelectedImage(HDC dc);
void ForgetPageImages();  // after an edit, which may have moved them

}  // namespace rireriredor::tools
