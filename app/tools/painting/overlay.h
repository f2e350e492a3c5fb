#pragma once

namespace rireriredor {
class Painter;
}

namespace rireriredor::tools {

// Paints over the pages: annotations that their pictures lack, the selection, the gesture that is under way.
void PaintOverlay(const Painter& painter);

}  // namespace rireriredor::tools
