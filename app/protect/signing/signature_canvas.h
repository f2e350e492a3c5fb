#pragma once

#include <optional>
#include <vector>

#include "app/protect/signing/placed_fields.h"
#include "platform/ui/types.h"

namespace rireriredor::protect {

// The place in a dialog where a signature is drawn with the mouse.
class SignatureCanvas {
  public:
    std::optional<LRESULT> OnMessage(HWND window, UINT message, LPARAM lParam);

    std::vector<Stroke> strokes;

  private:
    void AddPoint(HWND window, LPARAM position);
    void Paint(HWND window) const;

    bool isDrawing_ = false;
};

}  // namespace rireriredor::protect
