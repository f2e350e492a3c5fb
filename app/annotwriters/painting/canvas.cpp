/*
 * Gathers figures in one GDI+ path and paints them on a device context. Each segment call passes
 * its own start point, so current_ carries the end of one segment to the next. Fill and Stroke
 * paint the whole path and leave it in place, so a figure can be filled and then stroked; Clear
 * has to come before an unrelated figure.
 */
#include "app/annotwriters/painting/canvas.h"

#include <algorithm>
#include <cmath>

namespace rireriredor::tools {
namespace {

REAL Real(double value) {
    return static_cast<REAL>(value);
}

}  // namespace

// Swaps red and blue and puts the opacity in the top byte, whatever the color had there:
// 0x000000FF at opacity 0.5 gives alpha 128 and 0x80FF0000.
ARGB ArgbOf(int32_t color, double opacity) {
    const auto alpha = static_cast<ARGB>(std::lround(std::clamp(opacity, 0.0, 1.0) * 255));
    const auto bgr = static_cast<ARGB>(color);
    return alpha << 24 | (bgr & 0xFF) << 16 | (bgr & 0xFF00) | (bgr >> 16 & 0xFF);
}

Canvas::Canvas(HDC dc) {
    if (GdipCreateFromHDC(dc, &graphics_) == Ok) GdipSetSmoothingMode(graphics_, SmoothingModeAntiAlias);
    // Puts whole coordinates on pixel edges; otherwise they would mean pixel centres and the sides
    // of an upright box would blur.
    GdipSetPixelOffsetMode(graphics_, PixelOffsetModeHalf);
    GdipCreatePath(FillModeAlternate, &path_);
}

Canvas::~Canvas() {
    GdipDeletePath(path_);
    GdipDeleteGraphics(graphics_);
}

// Adds no point by itself; it only keeps the next segment from being joined to the previous
// figure.
void Canvas::MoveTo(PdfPt point) {
    GdipStartPathFigure(path_);
    current_ = point;
}

void Canvas::LineTo(PdfPt point) {
    GdipAddPathLine(path_, Real(current_.x), Real(current_.y), Real(point.x), Real(point.y));
    current_ = point;
}

void Canvas::CurveTo(PdfPt control1, PdfPt control2, PdfPt end) {
    GdipAddPathBezier(path_, Real(current_.x), Real(current_.y), Real(control1.x), Real(control1.y), Real(control2.x),
                      Real(control2.y), Real(end.x), Real(end.y));
    current_ = end;
}

void Canvas::Close() {
    GdipClosePathFigure(path_);
}

void Canvas::AddPolyline(std::span<const PdfPt> points, bool closed, const tavro::Matrix& toPixels) {
    // A single point makes no line, so the path and current_ stay as they were.
    if (points.size() < 2) return;
    MoveTo(toPixels.Apply(points.front()));
    for (const PdfPt& point : points.subspan(1)) LineTo(toPixels.Apply(point));
    if (closed) Close();
}

void Canvas::AddEllipse(const PdfRect& box) {
    GdipAddPathEllipse(path_, Real(box.x0), Real(box.y0), Real(box.Width()), Real(box.Height()));
}

Canvas& Canvas::Fill(ARGB color) {
    GpBrush* brush = nullptr;
    GdipCreateSolidFill(color, &brush);
    GdipFillPath(graphics_, brush, path_);
    GdipDeleteBrush(brush);
    return *this;
}

Canvas& Canvas::Stroke(const Pen& pen) {
    GpPen* made = nullptr;
    GdipCreatePen1(pen.color, Real(pen.width), UnitPixel, &made);
    if (pen.round) {
        GdipSetPenLineJoin(made, LineJoinRound);
        GdipSetPenStartCap(made, LineCapRound);
    }
    if (!pen.dashes.empty()) GdipSetPenDashArray(made, pen.dashes.data(), static_cast<int>(pen.dashes.size()));
    GdipDrawPath(graphics_, made, path_);
    GdipDeletePen(made);
    return *this;
}

void Canvas::Clear() {
    GdipResetPath(path_);
}

}  // namespace rireriredor::tools
