#pragma once

#include "app/chrome/painter.h"
#include "app/shell/window/input.h"

// Comments on the pages: mouse and keys over them, and what only the screen shows. The engine draws the comments.
namespace rireriredor::comments {

void PaintOverlay(const Painter& painter);
bool OnMouse(const MouseInput& mouse);
bool OnKey(const KeyPress& press);
bool ShowMenuOfSelected();
void ForgetHoveredComment();
void ShowCommentInPanel(int32_t id);

}  // namespace rireriredor::comments
