#pragma once

#include "platform/ui/gdi.h"

namespace rireriredor::tools {

// Over the pages: annotations that their pictures lack, the selection, the gesture that is under way.
void PaintOverlay(HDC dc);

}  // namespace rireriredor::tools
