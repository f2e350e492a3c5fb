#pragma once

#include <vector>

#include "app/chrome/painter.h"
#include "app/protect/signing/placed_fields.h"
#include "app/shell/window/input.h"

namespace rireriredor::protect {

// The place in a dialog where a signature is drawn with the mouse.
class SignatureCanvas {
  public:
    void Paint(const Painter& painter, const RECT& canvas) const;
    void OnMouse(const MouseInput& mouse, const RECT& canvas);

    std::vector<Stroke> strokes;
};

}  // namespace rireriredor::protect
