/*
 * Works out the shape that a drag would produce, on a copy that the caller hands over by value.
 * Drag picks the operation from the handle code and changes the copy in place; when it returns
 * false the half-changed copy is dropped and the caller gets nothing. Nothing is kept between
 * calls, so a result depends on the arguments alone.
 */
#include "app/tools/selecting/drag_shape.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/geometry/shape_frames.h"
#include "app/tools/selecting/hit_test.h"
#include "engine/api/geometry.h"

namespace rireriredor::tools {
namespace {

constexpr double kSnapDegrees = 15, kSmallestTextBox = 8, kSmallestMark = 2, kSmallestBox = 1;

bool IsAtLeast(const PdfRect& box, double size) {
    return box.Width() >= size && box.Height() >= size;
}

PdfPt OppositeCorner(const PdfRect& box, int corner) {
    // The corners go round the box, so the opposite one is two further on: corner 3 gives 5 % 4 =
    // 1.
    return CornersOf(box)[static_cast<size_t>(corner + 2) % 4];
}

bool Rotate(Created& shape, PdfPt to, bool snap) {
    const PdfPt centre = CentreOf(shape.Box());
    // With the pointer on the centre there is no direction to turn to.
    if (PointDistance(centre, to) < 1e-6 || shape.isPicture) return false;
    // Zero is straight above the centre and angles grow counterclockwise: a pointer straight to
    // the left gives 90, one to the right -90, which is stored as 270.
    double angle = -std::atan2(to.x - centre.x, to.y - centre.y) * 180 / std::numbers::pi;
    // Rounds to the nearest step: 52 degrees become 45, 53 become 60.
    if (snap) angle = std::floor(angle / kSnapDegrees + 0.5) * kSnapDegrees;
    shape.style.rotation = std::fmod(angle + 360, 360);
    return true;
}

bool ResizeTextBox(Created& shape, int handle, PdfPt to) {
    const PdfRect old = shape.Box();
    const PdfPt at = ToShapeFrame(shape, to);
    PdfRect box = handle < LeftEdge ? NormalizedBox(OppositeCorner(old, handle), at) : old;
    if (handle == LeftEdge) box.x0 = at.x;
    if (handle == RightEdge) box.x1 = at.x;
    if (handle == TopEdge) box.y1 = at.y;
    if (handle == BottomEdge) box.y0 = at.y;
    // An edge that is pulled past the opposite one leaves the box inside out until here.
    box = box.Normalised();
    // The box turns about its new centre, and the sides that were not taken have to stay where they are seen.
    const PdfPt centre = CentreOf(box), seen = RotatePoint(centre, CentreOf(old), shape.style.rotation);
    // Turned by 180 degrees, a box from 0 to 10 whose right edge goes to 14 has its centre at 7,
    // seen at 3. It shifts by -4 to lie from -4 to 10, and its left edge is still seen at 10.
    shape.rects = {tavro::Matrix::Translate(seen.x - centre.x, seen.y - centre.y).Apply(box)};
    return IsAtLeast(box, kSmallestTextBox);
}

bool KeepsProportions(const Created& shape) {
    constexpr ToolKind kMarks[] = {ToolKind::FsCheck, ToolKind::FsCross, ToolKind::FsDot, ToolKind::FsSignDraw,
                                   ToolKind::FsSignSaved};
    // The size test also keeps MoveCorner from dividing by a width or height of zero.
    return (shape.shape == ShapeType::StampShape || std::ranges::count(kMarks, shape.kind)) &&
           shape.Box().Width() > 1 && shape.Box().Height() > 1;
}

bool MoveCorner(Created& shape, int corner, PdfPt to) {
    const PdfRect old = shape.Box();
    const PdfPt fixed = OppositeCorner(old, corner);
    if (KeepsProportions(shape)) {
        const double dx = to.x - fixed.x, dy = to.y - fixed.y;
        // The larger scale wins: a 40 by 20 box pulled to 60 by 25 has scales 1.5 and 1.25 and
        // becomes 60 by 30. The signs of dx and dy keep it on the pointer's side of the fixed
        // corner.
        const double scale = std::max(std::abs(dx) / old.Width(), std::abs(dy) / old.Height());
        to = {fixed.x + std::copysign(scale * old.Width(), dx), fixed.y + std::copysign(scale * old.Height(), dy)};
    }
    const PdfRect box = NormalizedBox(fixed, to);
    StretchShape(shape, old, box);
    shape.rects = {box};
    return IsAtLeast(box, IsFillSignKind(shape.kind) ? kSmallestMark : kSmallestBox);
}

bool MoveFrameHandle(Created& shape, size_t handle, PdfPt to) {
    const ShapeOutline frame = ShapeOutlineOf(shape);
    if (handle >= frame.handleIds.size()) return false;
    // The remainder makes a leader's end and the point it belongs to share one index. For a shape
    // with a rectangle that index is a corner, otherwise a place in its points.
    const int id = frame.handleIds[handle] % kLeaderHandle;
    if (!shape.rects.empty()) return MoveCorner(shape, id, to);
    // The end of a leader takes its point along.
    PdfPt& point = shape.points[static_cast<size_t>(id)];
    // The point moves by as much as the handle does: with the point at 100 and its handle at 110,
    // a drag to 115 puts the point at 105.
    point = {point.x + to.x - frame.handles[handle].x, point.y + to.y - frame.handles[handle].y};
    return true;
}

bool Drag(Created& shape, int handle, PdfPt anchor, PdfPt to, bool snap) {
    if (handle == RotateHandle) return Rotate(shape, to, snap);
    if (handle == TipHandle) {
        shape.points = {to};
        return true;
    }
    if (handle == BodyHandle) {
        // The offset counts from the anchor, so the shape passed in has to be the one from when
        // the anchor was taken, or the moves would add up.
        MoveOnPage(shape, to.x - anchor.x, to.y - anchor.y);
        return IsMovableShape(shape);
    }
    return IsTextKind(shape.kind) ? ResizeTextBox(shape, handle, to)
                                  : MoveFrameHandle(shape, static_cast<size_t>(handle), to);
}

}  // namespace

std::optional<Created> DragShapeTo(Created shape, int handle, PdfPt anchor, PdfPt to, bool snap) {
    return Drag(shape, handle, anchor, to, snap) ? std::optional(std::move(shape)) : std::nullopt;
}

}  // namespace rireriredor::tools
