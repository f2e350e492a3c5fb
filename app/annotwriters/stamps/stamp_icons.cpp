/*
 * Holds the icons of stamps as vector paths and draws one of them into a sink. The paths lie in a
 * unit square with y pointing up, and are built once, on first use, by small helpers for open
 * lines, closed outlines and circles. DrawStampIcon finds an icon by its number, enlarges a copy
 * of its figures, moves them to their corner and passes them to the sink one by one, so a later
 * figure lies over an earlier one.
 */
#include "app/annotwriters/stamps/stamp_playback.h"
#include "engine/api/geometry.h"

namespace rireriredor::tools {
namespace {

using enum StampPathOp::Kind;

// Compared exactly, so a figure with a stroke of 0 is filled and not drawn with a thin line.
constexpr double kFilled = 0;

// One path of an icon, in the unit square.
struct Figure {
    double stroke;  // its width, or kFilled
    StampPath path;
};

StampPath Open(std::initializer_list<PdfPt> points) {
    StampPath path;
    // The path is still empty at the first point, which makes that one the move and the others
    // lines.
    for (const PdfPt& point : points) path.push_back({path.empty() ? Move : Line, {point}});
    return path;
}

StampPath Closed(std::initializer_list<PdfPt> points) {
    StampPath path = Open(points);
    // The closing step has no points of its own. It is by this last step that PdfSink tells a
    // closed path from an open one.
    path.push_back({Close, {}});
    return path;
}

StampPath Circle(double x, double y, double r) {
    // The usual factor for drawing a quarter of a circle as one Bézier curve: the control points
    // lie this far from the ends of the quarter, along the tangents. Four quarters follow
    // anticlockwise from the rightmost point.
    const double k = 0.5523 * r;
    return {{Move, {{x + r, y}}},
            {Curve, {{x + r, y + k}, {x + k, y + r}, {x, y + r}}},
            {Curve, {{x - k, y + r}, {x - r, y + k}, {x - r, y}}},
            {Curve, {{x - r, y - k}, {x - k, y - r}, {x, y - r}}},
            {Curve, {{x + k, y - r}, {x + r, y - k}, {x + r, y}}},
            {Close, {}}};
}

// An icon's number is its place in this list plus one, and the rows of the stamp catalogue carry
// these numbers. A new icon inserted before the end would shift the icons of existing stamps.
const std::vector<std::vector<Figure>>& Icons() {
    static const std::vector<std::vector<Figure>> icons = {
        // A checkmark
        {{0.14, Open({{0.12, 0.5}, {0.4, 0.2}, {0.9, 0.8}})}},
        // A cross
        {{0.14, Open({{0.18, 0.18}, {0.82, 0.82}})}, {0.14, Open({{0.18, 0.82}, {0.82, 0.18}})}},
        // A checkmark in a triangle
        {{0.09, Closed({{0.5, 0.96}, {0.04, 0.1}, {0.96, 0.1}})},
         {0.1, Open({{0.3, 0.42}, {0.45, 0.26}, {0.7, 0.62}})}},
        // A pencil
        {{kFilled, Closed({{0.22, 0.1}, {0.72, 0.6}, {0.86, 0.46}, {0.36, 0}})},
         {kFilled, Closed({{0.22, 0.1}, {0.36, 0}, {0.1, 0}})},
         {kFilled, Closed({{0.76, 0.64}, {0.9, 0.5}, {0.98, 0.58}, {0.84, 0.72}})}},
        // A magnifying glass
        {{0.1, Circle(0.4, 0.6, 0.28)}, {0.15, Open({{0.6, 0.4}, {0.92, 0.08}})}},
        // An envelope
        {{0.09, Closed({{0.04, 0.2}, {0.96, 0.2}, {0.96, 0.8}, {0.04, 0.8}})},
         {0.09, Open({{0.04, 0.8}, {0.5, 0.44}, {0.96, 0.8}})}},
        // A light bulb
        {{0.1, Circle(0.5, 0.64, 0.28)},
         {0.09, Open({{0.38, 0.36}, {0.38, 0.1}, {0.62, 0.1}, {0.62, 0.36}})},
         {0.08, Open({{0.42, 0.02}, {0.58, 0.02}})}},
        // A clock
        {{0.09, Circle(0.5, 0.5, 0.42)},
         {0.09, Open({{0.5, 0.5}, {0.5, 0.8}})},
         {0.09, Open({{0.5, 0.5}, {0.72, 0.5}})}},
        // A warning sign
        {{0.09, Closed({{0.5, 0.96}, {0.02, 0.08}, {0.98, 0.08}})},
         {0.12, Open({{0.5, 0.72}, {0.5, 0.4}})},
         {kFilled, Circle(0.5, 0.24, 0.065)}},
        // A clipboard
        {{0.09, Closed({{0.14, 0.04}, {0.86, 0.04}, {0.86, 0.86}, {0.14, 0.86}})},
         {kFilled, Closed({{0.34, 0.78}, {0.66, 0.78}, {0.66, 0.96}, {0.34, 0.96}})},
         {0.07, Open({{0.28, 0.58}, {0.72, 0.58}})},
         {0.07, Open({{0.28, 0.42}, {0.72, 0.42}})},
         {0.07, Open({{0.28, 0.26}, {0.6, 0.26}})}},
        // A padlock
        {{kFilled, Closed({{0.14, 0.04}, {0.86, 0.04}, {0.86, 0.52}, {0.14, 0.52}})},
         {0.1,
          {{Move, {{0.28, 0.52}}},
           {Line, {{0.28, 0.72}}},
           {Curve, {{0.28, 0.92}, {0.72, 0.92}, {0.72, 0.72}}},
           {Line, {{0.72, 0.52}}}}}},
        // A sheet with a checkmark
        {{0.09, Closed({{0.16, 0.04}, {0.16, 0.96}, {0.62, 0.96}, {0.82, 0.76}, {0.82, 0.04}})},
         {0.07, Open({{0.62, 0.96}, {0.62, 0.76}, {0.82, 0.76}})},
         {0.11, Open({{0.3, 0.44}, {0.45, 0.28}, {0.7, 0.62}})}},
    };
    return icons;
}

}  // namespace

void DrawStampIcon(int32_t code, PdfPt corner, double size, int32_t color, StampSink& sink) {
    // Number 0, which stamps without an icon have, ends here, as does one beyond the list.
    if (code < 1 || code > std::ssize(Icons())) return;
    // With the corner at (12, 10) and a size of 22, the point (0.12, 0.5) goes to (14.64, 21).
    const tavro::Matrix place{size, 0, 0, size, corner.x, corner.y};
    // Taken by value because the points are overwritten below, while the list is shared by all
    // calls.
    for (Figure figure : Icons()[static_cast<size_t>(code - 1)]) {
        for (StampPathOp& op : figure.path) {
            for (PdfPt& point : op.points) point = place.Apply(point);
        }
        sink.Path(figure.path, figure.stroke == kFilled ? StampPaint{.fill = color}
                                                        : StampPaint{.stroke = color, .width = figure.stroke * size});
    }
}

}  // namespace rireriredor::tools
