#pragma once

#include <optional>
#include <span>

#include "app/annotwriters/records/shape.h"

namespace rireriredor::tools {

// From 0 on, the index of a handle of the shape's frame. A text box has its edges behind its four corners.
enum HandleCode : int {
    RotateHandle = -3,
    BodyHandle = -2,
    NoHandle = -1,
    LeftEdge = 4,
    RightEdge,
    TopEdge,
    BottomEdge
};

struct ShapeHit {
    std::optional<Created> shape;
    int handle = NoHandle;
};

// What lies under a point of the client area. Shapes that were not made since the program started count only for the
// Select Annotation tool, and with `anyOrigin`.
ShapeHit HitShapes(int x, int y, bool anyOrigin = false);

// These two take a point in page space and the zoom in pixels a point.
int HitHandle(const Created& shape, PdfPt point, double zoom);
const Created* HitBody(std::span<const Created> shapes, PdfPt point, double zoom, bool anyOrigin);

}  // namespace rireriredor::tools
