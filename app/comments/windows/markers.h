#pragma once

#include "platform/ui/gdi.h"

// Comments on the pages: mouse and keys over them, and what only the screen shows. The engine draws the comments.
namespace rireriredor::comments {

void PaintOverlay(HDC dc);
bool OnMouse(UINT message, int x, int y, WPARAM keys);
bool OnKey(int key, bool control, bool shift);
void ForgetHoveredComment();

}  // namespace rireriredor::comments
