#pragma once

#include "app/chrome/painter.h"
#include "engine/api/geometry.h"
#include "engine/api/handles.h"

namespace rireriredor::tools {

// Has the engine draw one annotation within a rectangle, over the pixels that are there: a highlight darkens them.
void PaintAnnot(const Painter& painter, const RECT& area, tavro::Handle document, int32_t handle,
                const tavro::Matrix& userToPixels);

}  // namespace rireriredor::tools
