#pragma once

#include <span>

#include "app/annotwriters/records/shape.h"
#include "app/chrome/painter.h"
#include "engine/api/geometry.h"

// Figures of a page, or of any plane, as a Painter takes them: in pixels, where the matrix leads.
namespace rireriredor::tools {

void AddPolyline(VectorPath& path, std::span<const PdfPt> points, bool closed, const tavro::Matrix& toPixels = {});
VectorPath PolylinePath(std::span<const PdfPt> points, bool closed, const tavro::Matrix& toPixels = {});
VectorPath EllipsePath(const PdfRect& box);
Pen PenOf(int32_t color, double width = 1, double opacity = 1);
Pen RoundPenOf(int32_t color, double width = 1, double opacity = 1);
Pen DashedPenOf(int32_t lineStyle, int32_t color, double width, double opacity = 1);

}  // namespace rireriredor::tools
