#pragma once

#include <functional>
#include <optional>
#include <span>

#include "app/annotwriters/records/shape.h"

namespace rireriredor::tools {

// What of a shape was hit. From 0 on, the index of a handle of its frame. A text box has its edges behind its four
// corners.
enum HandleCode : int {
    TipHandle = -4,  // of a callout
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

// What lies under a point of the client area.
ShapeHit HitShapes(int x, int y);
// Nothing but the handles of what is selected. A tool that measures passes them by.
ShapeHit HitSelectedHandle(int x, int y);

// The following functions take a point in page space and the zoom in pixels a point.
int HitHandle(const Created& shape, PdfPt point, double zoom);
using ShapeTest = std::function<bool(const Created&)>;
const Created* HitBody(std::span<const Created> shapes, PdfPt point, double zoom, const ShapeTest& counts = {});

}  // namespace rireriredor::tools
