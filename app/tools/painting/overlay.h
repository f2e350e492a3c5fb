#pragma once

#include "app/chrome/painter.h"

namespace rireriredor::tools {

// Over the pages: annotations that their pictures lack, the selection, the gesture that is under way.
void PaintOverlay(const Painter& painter);

}  // namespace rireriredor::tools
