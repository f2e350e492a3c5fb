/*
 * Turns points and boxes into a VectorPath, and style values into a Pen, for Painter calls.
 * Polylines go through the matrix point by point; an ellipse's box is taken as it is, so the
 * caller converts it to pixels first.
 */
#include "app/annotwriters/painting/figures.h"

namespace rireriredor::tools {

void AddPolyline(VectorPath& path, std::span<const PdfPt> points, bool closed, const tavro::Matrix& toPixels) {
    if (points.size() < 2) return;
    for (const PdfPt& point : points) {
        // The first point is known by its address, not its value, so a later point equal to it
        // still gets a line.
        const PdfPt at = toPixels.Apply(point);
        &point == points.data() ? path.MoveTo(at.x, at.y) : path.LineTo(at.x, at.y);
    }
    if (closed) path.Close();
}

VectorPath PolylinePath(std::span<const PdfPt> points, bool closed, const tavro::Matrix& toPixels) {
    VectorPath path;
    AddPolyline(path, points, closed, toPixels);
    return path;
}

VectorPath EllipsePath(const PdfRect& box) {
    VectorPath path;
    path.AddEllipse(box.x0, box.y0, box.Width(), box.Height());
    return path;
}

Pen PenOf(int32_t color, double width, double opacity) {
    return {.colour = static_cast<COLORREF>(color), .width = width, .opacity = opacity};
}

Pen RoundPenOf(int32_t color, double width, double opacity) {
    Pen pen = PenOf(color, width, opacity);
    pen.round = true;
    return pen;
}

Pen DashedPenOf(int32_t lineStyle, int32_t color, double width, double opacity) {
    Pen pen = PenOf(color, width, opacity);
    // Width 1 leaves the lengths in pen widths: a 3, 2 pattern stays 3, 2 for a pen of any width.
    // A style without dashes leaves the list empty.
    const std::vector<float> dashes = DashPattern(lineStyle, 1);
    pen.dashes.assign(dashes.begin(), dashes.end());
    return pen;
}

}  // namespace rireriredor::tools
