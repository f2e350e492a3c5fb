/*
 * Builds the outlines by which shapes are painted, hit and taken hold of. OutlineForKind picks a
 * builder for the tool; the builder assembles parts and handles, through OpenPath for lines or
 * InBox for figures within a box, and hands the result to FinishOutline. That step comes last,
 * because it derives the label's box and the total bounds from the parts, anchor and angle set
 * before. OutlineDistance and LabelContains then answer questions about a finished outline.
 * Nothing is kept between calls.
 */
#include "app/annotwriters/geometry/shape_outline.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

#include "app/annotwriters/geometry/measuring.h"
#include "app/annotwriters/geometry/plane.h"
#include "engine/api/annotation_figures.h"

namespace rireriredor::tools {
namespace {

// Anything shorter has no usable direction, and dividing by it would give wild or infinite values.
constexpr double kNoLength = 1e-6;

ShapePart PathPart(std::span<const PdfPt> points, bool closed) {
    ShapePart part;
    part.points.assign(points.begin(), points.end());
    part.closed = closed;
    return part;
}

ShapePart EllipsePart(const PdfRect& box) {
    ShapePart part;
    part.isEllipse = part.closed = true;
    part.box = box;
    return part;
}

// The points replace the handles but the ids are appended, so this is meant for an outline that
// has no ids yet.
void SetHandles(ShapeOutline& outline, std::span<const PdfPt> points) {
    outline.handles.assign(points.begin(), points.end());
    for (size_t i = 0; i < points.size(); ++i) outline.handleIds.push_back(static_cast<int>(i));
}

// The line ending at `tip` of a line that comes from `from`.
void AddLineEnding(ShapeOutline& outline, PdfPt from, PdfPt tip, int32_t ending, double width) {
    const double length = PointDistance(from, tip);
    if (length < kNoLength) return;
    const PdfPt outward{(tip.x - from.x) / length, (tip.y - from.y) / length};
    const tavro::LineEndingFigure figure = tavro::LineEndingAt(tip, outward, ending, tavro::LineEndingSize(width));
    if (figure.points.empty()) return;
    // A round ending is given by points whose bounds become an ellipse; another figure is a path
    // that is closed only when it is filled.
    outline.parts.push_back(figure.isCircle ? EllipsePart(BoundsOf(figure.points))
                                            : PathPart(figure.points, figure.isFilled));
    outline.parts.back().filled = figure.isFilled;
}

// The path is the first part, which PolyOutline relies on when it closes it. Each ending takes its
// direction from the neighbouring point, so a single point gets none.
ShapeOutline OpenPath(std::span<const PdfPt> points, double width, LineEndings endings) {
    ShapeOutline outline;
    outline.parts = {PathPart(points, false)};
    if (points.size() >= 2) {
        AddLineEnding(outline, points[1], points[0], endings.start, width);
        AddLineEnding(outline, points[points.size() - 2], points.back(), endings.end, width);
    }
    SetHandles(outline, points);
    return outline;
}

ShapeOutline InBox(ShapePart part, const PdfRect& box) {
    ShapeOutline outline;
    outline.parts = {std::move(part)};
    outline.labelAnchor = CentreOf(box);
    SetHandles(outline, CornersOf(box));
    return outline;
}

// An estimate made without measuring the font: six characters at size 10 are taken as 39 wide and
// 14 high, so the halves are 19.5 and 7. The width is never below 12.
PdfPt HalfOfLabel(const std::u16string& label, double size) {
    return {std::max(static_cast<double>(label.size()) * size * 0.55 + 6, 12.0) / 2, size * 1.4 / 2};
}

// The outline must have at least one part, since the bounds start from the first.
ShapeOutline FinishOutline(ShapeOutline outline, double margin, std::u16string label = {}, double labelSize = 10) {
    const auto boundsOf = [](const ShapePart& part) { return part.isEllipse ? part.box : BoundsOf(part.points); };
    PdfRect bounds = boundsOf(outline.parts.front());
    for (const ShapePart& part : outline.parts) bounds = bounds.United(boundsOf(part));
    outline.label = std::move(label);
    outline.labelSize = labelSize;
    if (!outline.label.empty()) {
        const PdfPt at = outline.labelAnchor, half = HalfOfLabel(outline.label, labelSize);
        // The label is turned about its anchor, and this upright box encloses the turned text, so
        // it can be larger than the text itself.
        outline.labelBox =
            RotatedBounds({at.x - half.x, at.y - half.y, at.x + half.x, at.y + half.y}, outline.labelAngle);
        bounds = bounds.United(outline.labelBox);
    }
    outline.bounds = Grown(bounds, margin);
    return outline;
}

double MarginWithEndings(double width) {
    return (width + tavro::LineEndingSize(width)) / 2;
}

double AngleOfLabel(PdfPt from, PdfPt to, double upright) {
    constexpr double kNoise = 1e-9;
    const double angle = std::atan2(to.y - from.y, to.x - from.x) * 180 / std::numbers::pi;
    // The angle is made readable relative to the turned view, then brought back to page degrees.
    const double readable = tavro::ReadableAngle(angle - upright) + upright;
    return std::abs(readable) < kNoise ? 0 : readable;
}

// The distance of a point from an ellipse, along the ray from the ellipse's centre.
double EllipseDistance(const PdfRect& box, PdfPt point) {
    const double rx = box.Width() / 2, ry = box.Height() / 2;
    if (rx < kNoLength || ry < kNoLength) return HUGE_VAL;
    const double dx = point.x - CentreOf(box).x, dy = point.y - CentreOf(box).y;
    // `inRadii` is 1 on the ellipse itself. With radii 10 and 5, a point 20 to the right of the
    // centre has 2, so the edge is at 20 / 2 = 10 and the distance is 10. At the centre there is
    // no ray, and the smaller radius is used.
    const double fromCentre = std::hypot(dx, dy), inRadii = std::hypot(dx / rx, dy / ry);
    return inRadii > 1e-9 ? std::abs(fromCentre - fromCentre / inRadii) : std::min(rx, ry);
}

}  // namespace

ShapeOutline RectOutline(const PdfRect& rect, double width) {
    // Corners are numbered from the lower left one, so the box is put in order first to keep the
    // handle ids true to their places.
    const PdfRect box = rect.Normalised();
    return FinishOutline(InBox(PathPart(CornersOf(box), true), box), width / 2);
}

ShapeOutline EllipseOutline(const PdfRect& rect, double width, std::u16string label, double labelSize, double upright) {
    const PdfRect box = rect.Normalised();
    ShapeOutline outline = InBox(EllipsePart(box), box);
    outline.labelAngle = upright;
    return FinishOutline(std::move(outline), width / 2, std::move(label), labelSize);
}

ShapeOutline ArcOutline(const PdfRect& rect, double width, int turns) {
    const PdfRect box = rect.Normalised();
    return FinishOutline(InBox(PathPart(ArcPoints(box, turns), false), box), width / 2);
}

ShapeOutline LineOutline(PdfPt from, PdfPt to, double width, LineEndings endings) {
    return FinishOutline(OpenPath(std::array{from, to}, width, endings), MarginWithEndings(width));
}

ShapeOutline DistanceOutline(PdfPt from, PdfPt to, double width, LineEndings endings, std::u16string label,
                             double labelSize, double leaderLength, double upright) {
    const std::array ends{from, to};
    ShapeOutline outline = OpenPath(ends, width, endings);
    const double length = PointDistance(from, to);
    // The unit vector at a right angle to the line, to its left: from (0, 0) to (100, 0) it is (0,
    // 1). A line without length has no such direction and gets zeros.
    PdfPt up = length > kNoLength ? PdfPt{(from.y - to.y) / length, (to.x - from.x) / length} : PdfPt{};
    // The test is made in the turned view, so the leaders rise there whichever end was drawn
    // first.
    if (!tavro::LeadsUp(RotatePoint(up, {}, -upright))) up = {-up.x, -up.y};
    for (size_t i = 0; i < ends.size(); ++i) {
        const PdfPt top{ends[i].x + leaderLength * up.x, ends[i].y + leaderLength * up.y};
        // Without a length no leader is drawn, yet its handles are still added, so the ids 0, 1,
        // 1000 and 1001 are present in every case.
        if (length > kNoLength) outline.parts.push_back(PathPart(std::array{ends[i], top}, false));
        outline.handles.push_back(top);
        outline.handleIds.push_back(kLeaderHandle + static_cast<int>(i));
    }
    outline.labelAnchor = CentreOf(NormalizedBox(from, to));
    outline.labelAngle = AngleOfLabel(from, to, upright);
    // It would hide a short line, and stands on the side without leaders.
    const double ending = tavro::LineEndingSize(width);
    // For a length of 60, an ending of 12 and a half label of 19.5, only 30 - 12 = 18 is free, so
    // the label moves aside by 7 + 6 + 1 = 14, against `up`.
    if (const PdfPt half = HalfOfLabel(label, labelSize); half.x > length / 2 - ending) {
        const double aside = half.y + ending / 2 + 1;
        outline.labelAnchor = {outline.labelAnchor.x - aside * up.x, outline.labelAnchor.y - aside * up.y};
    }
    return FinishOutline(std::move(outline), MarginWithEndings(width), std::move(label), labelSize);
}

ShapeOutline PolyOutline(std::span<const PdfPt> points, bool closed, double width, LineEndings endings,
                         std::u16string label, double labelSize, double upright) {
    // The middle point below and the bounds in FinishOutline need at least one point.
    if (points.empty()) return {};
    ShapeOutline outline = OpenPath(points, width, closed ? LineEndings{} : endings);
    outline.parts.front().closed = closed;
    outline.labelAngle = upright;
    if (closed) {
        const auto count = static_cast<double>(points.size());
        // The anchor is the mean of the corners: (0, 0), (10, 0), (10, 10) and (0, 10) give (5,
        // 5).
        for (const PdfPt& p : points)
            outline.labelAnchor = {outline.labelAnchor.x + p.x / count, outline.labelAnchor.y + p.y / count};
    } else {
        // Of five points this is the third, of two the second. The label is centred one text size
        // above it as seen in the turned view.
        const PdfPt middle = points[points.size() / 2];
        outline.labelAnchor = RotatePoint({middle.x, middle.y + labelSize}, middle, upright);
    }
    return FinishOutline(std::move(outline), MarginWithEndings(width), std::move(label), labelSize);
}

// Missing points or boxes, or a kind without an outline, give an empty result instead of reading
// past the end. The style's rotation serves as the upright angle of labels and, rounded to
// quarters, as the turn of an arc.
ShapeOutline OutlineForKind(ToolKind kind, std::span<const PdfPt> points, std::span<const PdfRect> rects,
                            const ToolStyle& style) {
    const double width = style.lineWidth, size = style.measureLabelSize, upright = style.rotation;
    const LineEndings endings = EndingsOf(kind, style);
    const std::u16string label = MeasureLabelOf(kind, points, rects.empty() ? PdfRect{} : rects[0], style);
    switch (kind) {
        case ToolKind::Rectangle:
            return rects.empty() ? ShapeOutline{} : RectOutline(rects[0], width);
        case ToolKind::Oval:
        case ToolKind::AreaCircle:
            return rects.empty() ? ShapeOutline{} : EllipseOutline(rects[0], width, label, size, upright);
        case ToolKind::Arc:
            return rects.empty() ? ShapeOutline{} : ArcOutline(rects[0], width, QuarterTurns(upright));
        case ToolKind::Arrow:
        case ToolKind::Line:
            return points.size() < 2 ? ShapeOutline{} : LineOutline(points[0], points[1], width, endings);
        case ToolKind::Distance:
            if (points.size() < 2) return {};
            return DistanceOutline(points[0], points[1], width, endings, label, size, style.leaderLength, upright);
        case ToolKind::Polygon:
        case ToolKind::Cloud:
        case ToolKind::AreaPolygon:
            return PolyOutline(points, true, width, {}, label, size, upright);
        case ToolKind::PolyLine:
        case ToolKind::Perimeter:
            return PolyOutline(points, false, width, endings, label, size, upright);
        default:
            return {};
    }
}

// Measures to the lines, not the area, so a point deep inside a figure is not at distance zero. An
// outline without parts is infinitely far away.
double OutlineDistance(const ShapeOutline& outline, PdfPt point) {
    double nearest = HUGE_VAL;
    for (const ShapePart& part : outline.parts) {
        nearest = std::min(nearest, part.isEllipse ? EllipseDistance(part.box, point)
                                                   : PointPolylineDistance(point, part.points, part.closed));
    }
    return nearest;
}

bool LabelContains(const ShapeOutline& outline, PdfPt point) {
    return !outline.label.empty() && outline.labelBox.Contains(point);
}

}  // namespace rireriredor::tools
