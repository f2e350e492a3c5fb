/*
 * Draws the layer over the page pictures, clipped to the document area: loose annotations first,
 * then the frames and handles of selected shapes, then a selected page image, and the gesture
 * under way last, so that it ends up on top. Shapes and gesture points are held in page
 * coordinates and pass through the view's matrix when they are drawn, whereas handle squares and
 * dots are sized in pixels and look alike at every zoom. What to draw comes from the tool
 * controller, which is read through a const reference on each paint.
 */
#include "app/tools/painting/overlay.h"

#include <algorithm>
#include <cmath>

#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/geometry/shape_frames.h"
#include "app/annotwriters/painting/figures.h"
#include "app/annotwriters/painting/outline_painter.h"
#include "app/annotwriters/writers/annot_style.h"
#include "app/shell/package.h"
#include "app/tools/controller/controller.h"
#include "app/tools/controller/page_view.h"
#include "app/tools/editing/preview.h"
#include "app/tools/gestures/drawing.h"
#include "app/tools/gestures/text_shapes.h"
#include "app/tools/images/page_images.h"
#include "app/tools/settings/measure_scale.h"
#include "app/tools/stamps/stamp_tool.h"

namespace rireriredor::tools {
namespace {

// A COLORREF holds blue, green and red from high byte to low; these are greys, so the order makes
// no difference to them.
constexpr COLORREF kTextFrame = 0x808080, kRubberBand = 0x303030, kWhite = 0xFFFFFF;

// Rounding down and adding a half gives the middle of a pixel: 10.2 and 10.9 both become 10.5. A
// thin line between such points covers whole pixels instead of blurring over two rows.
PdfPt PixelOf(const PageView& view, PdfPt point) {
    const PdfPt seen = view.toView.Apply(point);
    return {std::floor(seen.x) + 0.5, std::floor(seen.y) + 0.5};
}

// A box without size is grown by half the side each way: side 9 around 10.5 spans 6 to 15.
PdfRect SquareAround(PdfPt centre, double side) {
    return Grown(NormalizedBox(centre, centre), side / 2);
}

// The dots lie on a white line, so that they show on a dark page too.
void StrokeDotted(const Painter& painter, const VectorPath& path, COLORREF color) {
    painter.Stroke(path, {.colour = kWhite, .opacity = 0.6});
    painter.Stroke(path, {.colour = color, .dashes = {2, 2}});
}

void PaintDotted(const Painter& painter, const PageView& view, std::span<const PdfPt> points, bool closed,
                 COLORREF color) {
    std::vector<PdfPt> pixels;
    for (const PdfPt& point : points) pixels.push_back(PixelOf(view, point));
    StrokeDotted(painter, PolylinePath(pixels, closed), color);
}

// ---- The selection

void PaintTextBoxHandles(const Painter& painter, const PageView& view, const Created& shape) {
    const std::array<PdfPt, 4> corners = TextBoxCorners(shape);
    PaintDotted(painter, view, corners, true, kTextFrame);
    for (const PdfPt& corner : corners)
        painter.Fill(PolylinePath(CornersOf(SquareAround(PixelOf(view, corner), 9)), true), HandleColour());
    if (HasMovableTip(shape))
        painter.Fill(PolylinePath(CornersOf(SquareAround(PixelOf(view, shape.points.front()), 9)), true),
                     HandleColour());
    const PdfPt knob = PixelOf(view, RotationHandlePoint(shape, view.Zoom()));
    // The box serves only to find the midpoint between corners 2 and 3. That holds for a turned
    // text box too, since the middle of the box spanned by two points is their midpoint however
    // they lie.
    const PdfPt edge = PixelOf(view, CentreOf(NormalizedBox(corners[2], corners[3])));
    painter.Stroke(PolylinePath(std::array{edge, knob}, false), PenOf(HandleColour()));
    const VectorPath disc = EllipsePath(SquareAround(knob, 10));
    // The stem runs to the centre of the knob, so the white disc has to be painted after it to
    // cover its end.
    painter.Fill(disc, kWhite);
    painter.Stroke(disc, PenOf(HandleColour()));
}

void PaintSelected(const Painter& painter, const Created& selected) {
    const std::optional<PageView> view = ViewOfPage(selected.page);
    if (!view) return;
    const Created& shape = AsShown(selected);
    // A locked shape gets a dotted frame without handles, in keeping with HitSelectedHandle, which
    // offers none for it. Dividing by the zoom keeps the gap at 2 pixels: at zoom 4 it is 0.5 page
    // units.
    if (shape.locked) {
        PaintDotted(painter, *view, CornersOf(Grown(ShapeOutlineOf(shape).bounds, 2 / view->Zoom())), true,
                    HandleColour());
    } else if (IsTextKind(shape.kind) && IsSelected(shape)) {
        if (!IsEditorOpen()) PaintTextBoxHandles(painter, *view, shape);
    } else {
        PaintOutlineHandles(painter, ShapeOutlineOf(shape), view->toView, HandleColour());
    }
}

// ---- The gesture

void PaintOutlineOf(const Painter& painter, const PageView& view, const Created& shape) {
    const AnnotStyle look = AnnotStyleOf(shape);
    const OutlinePaintStyle style{look.color,     look.fillColor, look.width,
                                  look.lineStyle, look.opacity,   shape.style.showMeasureLabel};
    const ShapeOutline outline = shape.shape == ShapeType::OutlineShape ? ShapeOutlineOf(shape)
                                 : shape.points.empty()                 ? RectOutline(shape.Box(), look.width)
                                                                        : PolyOutline(shape.points, false, look.width);
    PaintShapeOutline(painter, outline, view.toView, style);
}

void PaintStroke(const Painter& painter, const PageView& view, ToolKind kind, std::span<const PdfPt> points) {
    const AnnotStyle look = AnnotStyleOf(NewShapeOn(kind, view.page));
    // The matrix scales the path but not the pen, so the width is multiplied by the zoom here. It
    // stops at one pixel: width 2 at zoom 0.25 would give 0.5 and is drawn as 1.
    painter.Stroke(PolylinePath(points, false, view.toView),
                   RoundPenOf(look.color, std::max(view.Zoom() * look.width, 1.0), look.opacity));
}

void PaintVertices(const Painter& painter, const PageView& view, ToolKind kind, const GestureState& gesture) {
    Created shape = NewMeasurable(kind, view.page);
    shape.points = gesture.strokePoints;
    // The pointer serves as a provisional last vertex, unless it still rests on the one just
    // placed. Reading back() requires at least one placed vertex.
    if (shape.points.back() != gesture.dragCurrent) shape.points.push_back(gesture.dragCurrent);
    PaintOutlineOf(painter, view, shape);
    VectorPath squares;
    for (const PdfPt& vertex : gesture.strokePoints)
        AddPolyline(squares, CornersOf(SquareAround(PixelOf(view, vertex), 6)), true);
    StrokeDotted(painter, squares, kRubberBand);
}

void PaintGesture(const Painter& painter, const ToolController& tools) {
    const GestureState& gesture = tools.gesture;
    const ToolKind kind = tools.toolKind;
    const std::optional<PageView> view = gesture.IsUnderWay() ? ViewOfPage(gesture.page) : std::nullopt;
    if (!view || kind == ToolKind::Eraser) return;
    const PdfPt start = gesture.dragStart, end = gesture.dragCurrent;
    if (gesture.collectingVertices) return PaintVertices(painter, *view, kind, gesture);
    if (GestureOf(kind) == Gesture::Freehand) return PaintStroke(painter, *view, kind, gesture.strokePoints);
    if (IsStampKind(kind)) {
        // The stamp's box is made in a frame that is turned with the view about the start of the
        // drag. The end point is turned back into that frame, while the start, being the pivot,
        // stays put; the matrix for painting then applies the turn again before the page's own
        // mapping.
        const tavro::Matrix turn = RotationAbout(start, ViewRotation());
        return PaintStampPreview(painter, turn * view->toView,
                                 StampBoxFromDrag(tools.stamp, start, turn.Inverted().Apply(end)));
    }
    if (IsOutlineKind(kind) || IsFillSignKind(kind))
        return PaintOutlineOf(painter, *view, ShapeFromDrag(kind, view->page, start, end));
    if (kind == ToolKind::Callout) return PaintDotted(painter, *view, std::array{start, end}, false, kRubberBand);
    PaintDotted(painter, *view, CornersOf(NormalizedBox(start, end)), true,
                gesture.marquee ? HandleColour() : kRubberBand);
}

}  // namespace

void PaintOverlay(const Painter& painter) {
    const ToolController& tools = Controller();
    if (!HasDocument()) return;
    if (IsEditorOpen()) RunLater(KeepEditorOnShape);  // moved in the middle of this paint, it would lose its own
    const Clipping clipping(painter, DocumentArea());
    PaintLooseAnnots(painter);
    // The main selection is skipped here and painted after the loop, so that it is drawn once and
    // lies over the other members.
    for (const Created& member : tools.multiSelection) {
        if (!IsSelected(member)) PaintSelected(painter, member);
    }
    if (tools.selected) PaintSelected(painter, *tools.selected);
    if (!IsToolActive()) PaintSelectedImage(painter);
    PaintGesture(painter, tools);
}

}  // namespace rireriredor::tools
