/*
 * Works out where a placed shape lies, how it can be taken hold of, and what a move or stretch
 * does to its record. All state is in the `Created` record that is passed in: its points, its
 * boxes and its style. Moves and stretches go through Transform, which treats both lists alike,
 * and SeenBounds supplies the extent by which KeepOnPage decides on a move. Text boxes are stored
 * unturned, so the functions that place their corners and handle apply the rotation about the
 * box's centre each time.
 */
#include "app/annotwriters/geometry/shape_frames.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "app/annotwriters/geometry/plane.h"
#include "engine/api/annotation_icons.h"
#include "engine/api/geometry.h"

namespace rireriredor::tools {
namespace {

// The handle's distance is in screen pixels and is divided by the zoom; the corner radius is in
// page units.
constexpr double kRotationHandlePixels = 22, kCornerRadius = 6;
constexpr double kNoteSize = 20, kCaretWidth = 12, kCaretHeight = 14;

void Transform(Created& shape, const tavro::Matrix& matrix) {
    for (PdfPt& point : shape.points) point = matrix.Apply(point);
    for (PdfRect& rect : shape.rects) rect = matrix.Apply(rect);
}

std::vector<PdfPt> AllPoints(const Created& shape) {
    std::vector<PdfPt> points = shape.points;
    // Two opposite corners are enough to fix a box, so two points and one box give four points to
    // compare.
    for (const PdfRect& rect : shape.rects) points.insert(points.end(), {{rect.x0, rect.y0}, {rect.x1, rect.y1}});
    return points;
}

}  // namespace

// Only an OutlineShape gets parts to draw. For other shapes the outline builders serve just to
// make handles, so their parts are dropped and their bounds, which include a margin, are replaced.
ShapeOutline ShapeOutlineOf(const Created& shape) {
    if (shape.shape == ShapeType::OutlineShape)
        return OutlineForKind(shape.kind, shape.points, shape.rects, shape.style);
    ShapeOutline frame;
    if (shape.shape == ShapeType::SegmentShape) {
        frame = PolyOutline(shape.points, false, 0);
    } else if (IsResizableShape(shape)) {
        frame = RectOutline(ShapeBounds(shape), 0);
    }
    frame.parts.clear();
    frame.bounds = ShapeBounds(shape);
    return frame;
}

// Once there is a box the points no longer count, so a callout's tip does not widen its bounds.
PdfRect ShapeBounds(const Created& shape) {
    if (shape.rects.empty()) return BoundsOf(shape.points);
    PdfRect bounds = shape.Box();
    for (const PdfRect& rect : shape.rects) bounds = bounds.United(rect);
    return bounds;
}

bool IsMovableShape(const Created& shape) {
    if (shape.shape != ShapeType::PictureShape) return true;
    return shape.type == tavro::kTypeUnknown || IsResizableShape(shape);
}

bool IsResizableShape(const Created& shape) {
    switch (shape.shape) {
        case ShapeType::MarkupShape:
            return shape.kind == ToolKind::AreaHighlight;
        case ShapeType::IconShape:
        case ShapeType::CaretShape:
            return false;
        case ShapeType::PictureShape:
            return shape.kind != ToolKind::None && shape.type != tavro::kTypeCaret;
        default:
            return true;
    }
}

// The point is the top left corner and y grows upwards: at (100, 200) the box is 100, 180, 120,
// 200.
PdfRect NoteBox(PdfPt point, double scale) {
    return {point.x, point.y - scale * kNoteSize, point.x + scale * kNoteSize, point.y};
}

PdfRect AttachmentBox(PdfPt point, int32_t icon, double scale) {
    const tavro::IconProgram& program =
        tavro::AttachmentIconPrograms[std::clamp<int32_t>(icon, tavro::kAttachGraph, tavro::kAttachTag)];
    return {point.x, point.y - scale * program.height, point.x + scale * program.width, point.y};
}

// At (100, 200) the upright box is 94, 200, 106, 214; one quarter turn about the point makes it
// 86, 194, 100, 206.
PdfRect CaretBox(PdfPt point, int turns) {
    const PdfRect upright{point.x - kCaretWidth / 2, point.y, point.x + kCaretWidth / 2, point.y + kCaretHeight};
    return turns ? RotationAbout(point, 90 * turns).Apply(upright) : upright;
}

TextQuad QuadOfBox(const PdfRect& box) {
    return {{{box.x0, box.y1}, {box.x1, box.y1}, {box.x0, box.y0}, {box.x1, box.y0}}};
}

// Each line adds four points and one box in the same order. Both lists are emptied first, so
// `lines` must not refer to the shape's own points.
void SetMarkupLines(Created& shape, std::span<const TextQuad> lines) {
    shape.points.clear();
    shape.rects.clear();
    for (const TextQuad& line : lines) {
        shape.points.insert(shape.points.end(), line.begin(), line.end());
        shape.rects.push_back(BoundsOf(line));
    }
}

// Needs at least two points. The last two are the bottom corners of the last line in reading
// order: from (50, 100) to (50, 180) is 90 degrees, one turn.
int TurnsOfText(const Created& markup) {
    const PdfPt start = markup.points[markup.points.size() - 2], end = markup.points.back();
    return QuarterTurns(std::atan2(end.y - start.y, end.x - start.x) * 180 / std::numbers::pi);
}

PdfRect CaretBehindText(const Created& markup) {
    return CaretBox(markup.points.back(), TurnsOfText(markup));
}

bool LiesOnText(const Created& shape) {
    return IsMarkupKind(shape.kind) && shape.kind != ToolKind::AreaHighlight;
}

std::array<PdfPt, 4> TextBoxCorners(const Created& shape) {
    std::array<PdfPt, 4> corners = CornersOf(shape.Box());
    for (PdfPt& corner : corners) corner = RotatePoint(corner, CentreOf(shape.Box()), shape.style.rotation);
    return corners;
}

PdfPt RotationHandlePoint(const Created& shape, double zoom) {
    const PdfPt centre = CentreOf(shape.Box());
    // At zoom 2 the handle stands 11 units above the box, which is still 22 pixels.
    const double above = kRotationHandlePixels / (zoom > 0 ? zoom : 1);
    return RotatePoint({centre.x, shape.Box().y1 + above}, centre, shape.style.rotation);
}

PdfPt ToShapeFrame(const Created& shape, PdfPt point) {
    return RotatePoint(point, CentreOf(shape.Box()), -shape.style.rotation);
}

PdfRect SeenBounds(const Created& shape) {
    const bool isText = IsTextKind(shape.kind) || shape.type == tavro::kTypeFreeText;
    return isText ? BoundsOf(TextBoxCorners(shape)) : ShapeBounds(shape);
}

bool HasMovableTip(const Created& shape) {
    return shape.kind == ToolKind::Callout && !shape.points.empty() && !shape.isPicture;
}

void MoveOnPage(Created& shape, double dx, double dy) {
    // OffsetShape moves the points too, so a callout's tip is saved first and put back.
    const std::vector<PdfPt> points = shape.points;
    OffsetShape(shape, dx, dy);
    if (HasMovableTip(shape)) shape.points = points;
}

void KeepOnPage(Created& shape, const PdfRect& page) {
    const PdfRect seen = SeenBounds(shape);
    const PdfRect kept = PushedInto(seen, page);
    MoveOnPage(shape, kept.x0 - seen.x0, kept.y0 - seen.y0);
}

void OffsetShape(Created& shape, double dx, double dy) {
    Transform(shape, tavro::Matrix::Translate(dx, dy));
}

void StretchShape(Created& shape, const PdfRect& from, const PdfRect& to) {
    Transform(shape, StretchMatrix(from, to));
    // Must follow the transform, as the marks are made from the new box; a rounded rectangle thus
    // keeps its radius of 6.
    RebuildFsMark(shape);
}

// The first pair sets the offset and the others must agree within 0.001. A different number of
// points, or none at all, gives nothing.
std::optional<PdfPt> OffsetBetween(const Created& before, const Created& after) {
    const std::vector<PdfPt> from = AllPoints(before), to = AllPoints(after);
    if (from.empty() || to.empty()) return std::nullopt;
    const PdfPt offset{to[0].x - from[0].x, to[0].y - from[0].y};
    const auto isMoved = [&](PdfPt a, PdfPt b) { return PointDistance({a.x + offset.x, a.y + offset.y}, b) < 1e-3; };
    return std::ranges::equal(from, to, isMoved) ? std::optional(offset) : std::nullopt;
}

void RebuildFsMark(Created& shape) {
    if (shape.shape == ShapeType::PictureShape) return;
    if (shape.kind == ToolKind::FsCheck)
        shape.points = CheckmarkPoints(shape.Box(), QuarterTurns(shape.style.rotation));
    if (shape.kind == ToolKind::FsCross) shape.points = CrossPoints(shape.Box());
    if (shape.kind == ToolKind::FsRoundRect) shape.points = RoundedRectPoints(shape.Box(), kCornerRadius);
}

}  // namespace rireriredor::tools
