/*
 * Writes the PDF operators of an appearance into the canvas's content stream. The path functions
 * only add to the current path, so the caller sets colours and line first and paints afterwards.
 * Ending is the exception: it paints its figure itself and adds it to the covered bounds.
 */
#include "engine/annots/appearance/canvas.h"

#include "engine/document/values/values.h"

namespace tavro {

std::string AppearanceCanvas::Color(const char* key, bool stroking, int32_t absent) const {
    if (!dict->Has(key) && absent != kNoColor) return ColorOperation(ColorComponents(absent), stroking);
    return ColorOperation(source.Numbers(dict->Get(key)), stroking);
}

AppearanceText AppearanceCanvas::Text(const std::string& font, std::u16string_view text, bool bold, bool italic) const {
    return AppearanceText::InStyle(fonts, font, text, bold, italic);
}

void AppearanceCanvas::Transform(const Matrix& m) {
    content({m.a, m.b, m.c, m.d, m.e, m.f}, "cm");
}

void AppearanceCanvas::SetLine(double width, std::span<const double> dashes) {
    content({width}, "w");
    // Without dashes no operator is written, so a pattern set earlier stays in force.
    if (dashes.empty()) return;
    content.text += '[';
    content(dashes, "] 0 d");
}

void AppearanceCanvas::Lines(std::span<const Point> points) {
    // The loop runs over references, so the address tells the first point, which begins the
    // subpath. The path is left open.
    for (const Point& point : points) content({point.x, point.y}, &point == points.data() ? "m" : "l");
}

void AppearanceCanvas::Rectangle(const Rect& rect) {
    content({rect.x0, rect.y0, rect.Width(), rect.Height()}, "re");
}

void AppearanceCanvas::Ellipse(const Rect& r) {
    // The distance of a control point from its end point, as a share of the radius: 5.52 for a
    // radius of 10. Four such curves come very close to an ellipse.
    constexpr double kArc = 0.5522847498307936;  // 4 (sqrt 2 - 1) / 3
    const double cx = (r.x0 + r.x1) / 2, cy = (r.y0 + r.y1) / 2, kx = r.Width() / 2 * kArc, ky = r.Height() / 2 * kArc;
    content({r.x0, cy}, "m");
    content({r.x0, cy + ky, cx - kx, r.y1, cx, r.y1}, "c");
    content({cx + kx, r.y1, r.x1, cy + ky, r.x1, cy}, "c");
    content({r.x1, cy - ky, cx + kx, r.y0, cx, r.y0}, "c");
    content({cx - kx, r.y0, r.x0, cy - ky, r.x0, cy}, "c");
}

Rect AppearanceCanvas::Cloud(const CloudPath& cloud) {
    // A Bézier curve stays within the hull of its end and control points, so their box holds the
    // whole cloud, though it may be larger.
    std::vector<Point> hull{cloud.start};
    content({cloud.start.x, cloud.start.y}, "m");
    for (const auto& [first, second, end] : cloud.segments) {
        content({first.x, first.y, second.x, second.y, end.x, end.y}, "c");
        hull.insert(hull.end(), {first, second, end});
    }
    return BoxAround(hull);
}

void AppearanceCanvas::Ending(Point tip, Point from, int32_t ending, double lineWidth, bool fills) {
    const double length = std::hypot(tip.x - from.x, tip.y - from.y);
    // Points that coincide give no direction, and the division below needs a length.
    if (length < 1e-6) return;
    const LineEndingFigure figure =
        LineEndingAt(tip, {(tip.x - from.x) / length, (tip.y - from.y) / length}, ending, LineEndingSize(lineWidth));
    if (figure.points.empty()) return;
    content({}, "[] 0 d");
    figure.isCircle ? Ellipse(BoxAround(figure.points)) : Lines(figure.points);
    // "b" closes, fills and strokes, "s" closes and strokes. "S" leaves the figure open, as an
    // open arrow needs.
    content({}, !figure.isFilled ? "S" : fills ? "b" : "s");
    Cover(BoxAround(figure.points));
}

}  // namespace tavro
