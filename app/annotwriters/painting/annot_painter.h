#pragma once

#include "engine/tavro.h"
#include "platform/ui/gdi.h"

namespace rireriredor::tools {

// Has the engine draw one annotation within a rectangle, over the pixels that are there: a highlight darkens them.
void DrawAnnotToDc(HDC dc, RECT area, tavro::Handle document, int32_t handle, const tavro::Matrix& userToPixels);

}  // namespace rireriredor::tools
