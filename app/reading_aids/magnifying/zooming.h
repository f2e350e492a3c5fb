#pragma once

#include <optional>

#include "app/chrome/painter.h"

namespace rireriredor::reading_aids {

// While the marquee is on, a rectangle dragged over the pages comes to fill the document area, and a click zooms in by
// a step. The mouse functions answer whether they took it.
class Marquee {
  public:
    bool on = false;

    bool OnLeftDown(POINT point);
    bool OnMove(POINT point);
    bool OnLeftUp(POINT point);
    bool CancelDrag();
    void Paint(const Painter& painter, POINT corner = {}) const;  // `corner`: see PaintOverPane

  private:
    RECT Dragged() const;

    std::optional<POINT> start_;
    POINT end_;
};

// Zooms to the width of what is printed on the current page, without its empty margins.
void FitVisible();

}  // namespace rireriredor::reading_aids
