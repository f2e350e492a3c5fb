#pragma once

#include "app/annotwriters/geometry/shape_outline.h"
#include "app/chrome/painter.h"
#include "engine/api/geometry.h"

namespace rireriredor::tools {

struct OutlinePaintStyle {
    int32_t color = 0, fillColor = kNoColor;
    double width = 1;  // points
    int32_t lineStyle = kLineSolid;
    double opacity = 1;
    bool showLabel = true;
    int32_t labelColor = 0x404040, labelBackground = 0xFFFFFF;
};

// Paints a shape that is not in a document yet: the rubber band of a gesture, a sample in a panel.
void PaintShapeOutline(const Painter& painter, const ShapeOutline& outline, const tavro::Matrix& toPixels,
                       const OutlinePaintStyle& style);
// The dotted frame of a selected shape, and its handles.
void PaintOutlineHandles(const Painter& painter, const ShapeOutline& outline, const tavro::Matrix& toPixels,
                         COLORREF colour);

}  // namespace rireriredor::tools
