/*
 * Paints basic shapes and places markers at their corners. DrawShape builds the path once, already
 * in content coordinates; PaintShape then chooses the inks and writes a self-contained block
 * between q and Q, and DrawMarkers runs last so that markers lie on top. The path writer also
 * supplies the bounds on which gradients and patterns depend, and the vertices with the directions
 * that turn the markers.
 */
#include <algorithm>
#include <numbers>

#include "engine/cos/number_format.h"
#include "engine/svg/svg_converter.h"
#include "engine/svg/svg_syntax.h"

namespace tavro {
namespace {

constexpr SvgPaint kBlack{SvgPaintKind::Color};
constexpr double kMiterLimit = 4;

// Outlines are for stroking: they are filled only with a paint that was given, and one without any paint is still seen.
void AdaptToOutline(SvgPaint& fill, SvgPaint& stroke, bool canFill) {
    // Must be worked out before the fill is changed below. A line never fills, so without a stroke
    // paint it turns black; a polyline with a given fill gets no added stroke.
    const bool isFilled = canFill && fill.IsOn();
    if (stroke.kind == SvgPaintKind::NotGiven && !isFilled) stroke = kBlack;
    if (!isFilled) fill.kind = SvgPaintKind::None;
}

// Six decimals match the 1e-6 from which WriteStroke counts a length as a dash; with the three of
// SvgOperands, 0.0004 would become 0.
std::string FormatDashNumber(double length) {
    return FormatRealPattern("0.######", length);
}

// Where the path is heading at a corner, in radians, halfway between the two directions.
double PathAngle(const MarkerVertex& vertex) {
    const auto unit = [](Point d) {
        const double length = std::hypot(d.x, d.y);
        return length > 0 ? Point{d.x / length, d.y / length} : Point();
    };
    // Unit lengths give both directions equal weight: arriving along (5, 0) and leaving along (0,
    // 1) gives the sum (1, 1), or 45 degrees. At an open end one direction is zero and the other
    // decides.
    const Point in = unit(vertex.in), out = unit(vertex.out), sum{in.x + out.x, in.y + out.y};
    // On a path that turns straight back the two cancel out, so the direction of arrival is used.
    return std::hypot(sum.x, sum.y) > 1e-9 ? std::atan2(sum.y, sum.x) : std::atan2(in.y, in.x);
}

double MarkerAngle(const SvgNode& marker, const MarkerVertex& vertex, bool isStart) {
    const std::string_view orient = GetSvgAttribute(marker, "orient").value_or("");
    if (IsSvgKeyword(orient, "auto")) return PathAngle(vertex);
    if (IsSvgKeyword(orient, "auto-start-reverse")) return PathAngle(vertex) + (isStart ? std::numbers::pi : 0);
    // A fixed angle is in degrees. One that is missing or has a unit reads as 0.
    return GetSvgNumberAttribute(marker, "orient") * std::numbers::pi / 180;
}

}  // namespace

void SvgConverter::DrawShape(const SvgNode& node, const SvgStyle& style) {
    const bool hasCorners = node.name == "path" || node.name == "line" || node.name.starts_with("poly");
    // Vertices are recorded only if a marker will need them; otherwise DrawMarkers gets an empty
    // list.
    SvgPathWriter path(style.transform, hasCorners && (style.markerStart || style.markerMid || style.markerEnd));
    WriteSvgShape(node, path);
    if (path.Text().empty()) return;
    PaintShape(node, style, path);
    DrawMarkers(style, path.Vertices());
}

void SvgConverter::PaintShape(const SvgNode& node, const SvgStyle& style, const SvgPathWriter& path) {
    SvgPaint fillPaint = style.fill, strokePaint = style.stroke;
    if (node.name == "line" || node.name == "polyline") AdaptToOutline(fillPaint, strokePaint, node.name == "polyline");
    // Has to follow AdaptToOutline, which has set the fill of an unfilled outline to None;
    // otherwise such a line would be filled black here.
    if (fillPaint.kind == SvgPaintKind::NotGiven) fillPaint = kBlack;
    if (!(style.strokeWidth > 0)) strokePaint.kind = SvgPaintKind::None;  // content would draw a hairline
    const Ink fill = SelectPaint(fillPaint, false, path.Bounds(), style.transform);
    const Ink stroke = SelectPaint(strokePaint, true, path.Bounds(), style.transform);
    const bool fills = !fill.operators.empty(), strokes = !stroke.operators.empty();
    // A mitred corner stands out furthest.
    ExtendBounds(path.Bounds(), style.transform,
                 strokes ? style.strokeWidth * style.StrokeScale() * kMiterLimit / 2 : 0);
    if (!fills && !strokes) return;

    // Opacities multiply: a fill opacity of 0.5, a gradient mean of 0.5 and an element opacity of
    // 0.5 make 0.125.
    const double opacity = style.opacity * style.outerOpacity;
    Write("q\n");
    WriteOpacity(style.fillOpacity * fill.opacity * opacity, style.strokeOpacity * stroke.opacity * opacity,
                 style.blendMode);
    Write(fill.operators + stroke.operators);
    if (strokes) WriteStroke(style);
    Write(path.Text());
    // Gives B, f or S, and B* or f* under the even-odd rule; S has no such variant, so the star
    // depends on a fill.
    Write(fills ? (strokes ? "B" : "f") : "S");
    Write(fills && style.evenOdd ? "*\nQ\n" : "\nQ\n");
}

void SvgConverter::WriteOpacity(double fillOpacity, double strokeOpacity, int32_t blendMode) {
    // Full opacity with blend mode 0 needs no graphics state. What is set here ends at the Q that
    // PaintShape writes.
    if (!host_.MakeExtGState || (fillOpacity >= 1 && strokeOpacity >= 1 && blendMode == 0)) return;
    const std::string name = host_.MakeExtGState(fillOpacity, strokeOpacity, blendMode);
    if (!name.empty()) Write('/' + name + " gs\n");
}

void SvgConverter::WriteStroke(const SvgStyle& style) {
    const double scale = style.StrokeScale();
    // The path is written in content coordinates, so the width must be scaled by hand: 2 at a
    // scale of 1.5 becomes 3.
    Write(SvgOperands({scale * style.strokeWidth}) + "w\n");
    // A negative cap or join stands for none chosen, and no operator is written.
    if (style.lineCap >= 0) Write(std::to_string(style.lineCap) + " J\n");
    if (style.lineJoin >= 0) Write(std::to_string(style.lineJoin) + " j\n");

    const auto isSound = [scale](double length) { return length >= 0 && scale * length < 1e9; };
    const auto isDash = [scale](double length) { return scale * length >= 1e-6; };
    // One bad length drops the pattern, and so does a list without a visible dash; an empty list
    // also returns here. The line then stays solid.
    if (!std::ranges::all_of(style.dashArray, isSound) || std::ranges::none_of(style.dashArray, isDash)) return;
    std::string dashes;
    for (const double length : style.dashArray)
        dashes += (dashes.empty() ? "" : " ") + FormatDashNumber(scale * length);
    // The offset may be negative while isSound takes no negative length, hence the absolute value.
    const double phase = isSound(std::abs(style.dashOffset)) ? scale * style.dashOffset : 0;
    Write('[' + dashes + "] " + FormatDashNumber(phase) + " d\n");
}

void SvgConverter::DrawMarkers(const SvgStyle& style, const std::vector<MarkerVertex>& vertices) {
    const Rect objectBox = drawn_.objectBox;  // markers are no part of it
    for (size_t i = 0; i < vertices.size(); ++i) {
        // The start is tested first, so a path with a single vertex gets its start marker and no
        // end marker.
        const SvgNode* marker = i == 0                     ? style.markerStart
                                : i + 1 == vertices.size() ? style.markerEnd
                                                           : style.markerMid;
        FollowReference(marker, [&] { DrawMarker(*marker, vertices[i], style, i == 0); });
    }
    drawn_.objectBox = objectBox;
}

// SVG 1.1, 11.6.4
void SvgConverter::DrawMarker(const SvgNode& marker, const MarkerVertex& vertex, const SvgStyle& style, bool isStart) {
    const double width = GetSvgNumberAttribute(marker, "markerWidth", 3);
    const double height = GetSvgNumberAttribute(marker, "markerHeight", 3);
    if (!(width > 0 && height > 0)) return;
    const Matrix toViewport =
        SvgViewBoxTransform(marker, width, height, ReadSvgViewBox(marker).value_or(Rect())).matrix;
    // The reference point is given in view box units: with a view box of 10 by 10 on a marker of 3
    // by 3, refX 5 becomes 1.5.
    const Point anchor =
        toViewport.Apply(Point{GetSvgNumberAttribute(marker, "refX"), GetSvgNumberAttribute(marker, "refY")});
    const bool inUserUnits = IsSvgKeyword(GetSvgAttribute(marker, "markerUnits").value_or(""), "userSpaceOnUse");
    // style.transform is applied again below, so its mean scale is divided out here. If the stroke
    // scales along with the shape, this leaves just the stroke width.
    const double scale = inUserUnits ? 1 : style.strokeWidth * style.StrokeScale() / style.transform.MeanScale();
    const double angle = MarkerAngle(marker, vertex, isStart);
    const double along = scale * std::cos(angle), across = scale * std::sin(angle);
    // Moves the reference point to the origin, turns and scales around it, then sets it on the
    // vertex. At 90 degrees and a scale of 2, (1, 0) goes to (0, 2).
    const Matrix viewport = Matrix::Translate(-anchor.x, -anchor.y) *
                            Matrix{along, across, -across, along, vertex.at.x, vertex.at.y} * style.transform;
    // A clip can only be undone by Q, so each marker needs its own pair.
    Write("q\n");
    ClipToViewport(marker, width, height, viewport);
    DrawChildren(marker, SvgStyle::In(toViewport * viewport));
    Write("Q\n");
}

}  // namespace tavro
