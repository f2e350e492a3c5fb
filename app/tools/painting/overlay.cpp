#include "app/tools/painting/overlay.h"

#include <algorithm>
#include <cmath>

#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/geometry/shape_frames.h"
#include "app/annotwriters/painting/canvas.h"
#include "app/annotwriters/painting/outline_painter.h"
#include "app/annotwriters/writers/annot_style.h"
#include "app/shell/package.h"
#include "app/tools/controller/controller.h"
#include "app/tools/controller/page_view.h"
#include "app/tools/editing/preview.h"
#include "app/tools/gestures/drawing.h"
#include "app/tools/gestures/text_shapes.h"
#include "app/tools/images/page_images.h"
#include "app/tools/stamps/stamp_tool.h"

namespace rireriredor::tools {
namespace {

constexpr int32_t kTextFrame = 0x808080, kStrokeFrame = 0xE56F2E, kRubberBand = 0x303030, kWhite = 0xFFFFFF;

PdfPt PixelOf(const PageView& view, PdfPt point) {
    const PdfPt seen = view.toView.Apply(point);
    return {std::floor(seen.x) + 0.5, std::floor(seen.y) + 0.5};
}

PdfRect SquareAround(PdfPt centre, double side) {
    return Grown(NormalizedBox(centre, centre), side / 2);
}

// The dots lie on a white line, so that they show on a dark page too.
void StrokeDotted(Canvas& canvas, int32_t color) {
    canvas.Stroke({ArgbOf(kWhite, 0.6)}).Stroke({.color = ArgbOf(color), .dashes = {2, 2}}).Clear();
}

void PaintDotted(HDC dc, const PageView& view, std::span<const PdfPt> points, bool closed, int32_t color) {
    std::vector<PdfPt> pixels;
    for (const PdfPt& point : points) pixels.push_back(PixelOf(view, point));
    Canvas canvas(dc);
    canvas.AddPolyline(pixels, closed);
    StrokeDotted(canvas, color);
}

// ---- The selection

void PaintTextBoxHandles(HDC dc, const PageView& view, const Created& shape) {
    const std::array<PdfPt, 4> corners = TextBoxCorners(shape);
    PaintDotted(dc, view, corners, true, kTextFrame);
    Canvas canvas(dc);
    for (const PdfPt& corner : corners) {
        canvas.AddPolyline(CornersOf(SquareAround(PixelOf(view, corner), 9)), true);
        canvas.Fill(ArgbOf(kHandleColor)).Clear();
    }
    const PdfPt knob = PixelOf(view, RotationHandlePoint(shape, view.Zoom()));
    canvas.AddPolyline(std::array{PixelOf(view, CentreOf(NormalizedBox(corners[2], corners[3]))), knob}, false);
    canvas.Stroke({ArgbOf(kHandleColor)}).Clear();
    canvas.AddEllipse(SquareAround(knob, 10));
    canvas.Fill(ArgbOf(kWhite)).Stroke({ArgbOf(kHandleColor)});
}

void PaintSelected(HDC dc, const Created& selected) {
    const std::optional<PageView> view = ViewOfPage(selected.page);
    if (!view) return;
    const Created& shape = AsShown(selected);
    if (IsTextKind(shape.kind) && IsSelected(shape)) {
        if (!IsEditorOpen()) PaintTextBoxHandles(dc, *view, shape);
    } else if (shape.kind == ToolKind::Pencil && !IsResizableShape(shape)) {
        const double margin = shape.style.inkWidth / 2 + 4 / view->Zoom();
        PaintDotted(dc, *view, CornersOf(Grown(ShapeBounds(shape), margin)), true, kStrokeFrame);
    } else {
        PaintOutlineHandles(dc, ShapeOutlineOf(shape), view->toView);
    }
}

// ---- The gesture

void PaintOutlineOf(HDC dc, const PageView& view, const Created& shape) {
    const AnnotStyle look = AnnotStyleOf(shape);
    const OutlinePaintStyle style{look.color,     look.fillColor, look.width,
                                  look.lineStyle, look.opacity,   shape.style.showMeasureLabel};
    const ShapeOutline outline = shape.shape == ShapeType::OutlineShape ? ShapeOutlineOf(shape)
                                 : shape.points.empty()                 ? RectOutline(shape.Box(), look.width)
                                                                        : PolyOutline(shape.points, false, look.width);
    PaintShapeOutline(dc, outline, view.toView, style);
}

void PaintStroke(HDC dc, const PageView& view, ToolKind kind, std::span<const PdfPt> points) {
    const AnnotStyle look = AnnotStyleOf(NewShape(kind, view.page, CurrentToolStyle()));
    Canvas canvas(dc);
    canvas.AddPolyline(points, false, view.toView);
    canvas.Stroke({ArgbOf(look.color, look.opacity), std::max(view.Zoom() * look.width, 1.0), true});
}

void PaintVertices(HDC dc, const PageView& view, ToolKind kind, const GestureState& gesture) {
    Created shape = NewShape(kind, view.page, CurrentToolStyle());
    shape.points = gesture.strokePoints;
    if (shape.points.back() != gesture.dragCurrent) shape.points.push_back(gesture.dragCurrent);
    PaintOutlineOf(dc, view, shape);
    Canvas canvas(dc);
    for (const PdfPt& vertex : gesture.strokePoints)
        canvas.AddPolyline(CornersOf(SquareAround(PixelOf(view, vertex), 6)), true);
    StrokeDotted(canvas, kRubberBand);
}

void PaintGesture(HDC dc, const ToolController& tools) {
    const GestureState& gesture = tools.gesture;
    const ToolKind kind = tools.toolKind;
    const std::optional<PageView> view = gesture.IsUnderWay() ? ViewOfPage(gesture.page) : std::nullopt;
    if (!view || kind == ToolKind::Eraser) return;
    const PdfPt start = gesture.dragStart, end = gesture.dragCurrent;
    if (gesture.collectingVertices) return PaintVertices(dc, *view, kind, gesture);
    if (GestureOf(kind) == Gesture::Freehand) return PaintStroke(dc, *view, kind, gesture.strokePoints);
    if (IsStampKind(kind)) return PaintStampPreview(dc, *view, StampBoxFromDrag(tools.stamp, start, end));
    if (IsOutlineKind(kind) || IsFillSignKind(kind))
        return PaintOutlineOf(dc, *view, ShapeFromDrag(kind, view->page, start, end));
    if (kind == ToolKind::Callout) return PaintDotted(dc, *view, std::array{start, end}, false, kRubberBand);
    PaintDotted(dc, *view, CornersOf(NormalizedBox(start, end)), true, gesture.marquee ? kHandleColor : kRubberBand);
}

}  // namespace

void PaintOverlay(const Painter& painter) {
    const HDC dc = painter.Dc();
    const ToolController& tools = Controller();
    if (!HasDocument()) return;
    KeepEditorOnShape();
    const RECT area = DocumentArea();
    const int saved = SaveDC(dc);
    IntersectClipRect(dc, area.left, area.top, area.right, area.bottom);
    PaintLooseAnnots(dc);
    for (const Created& member : tools.multiSelection) {
        if (!IsSelected(member)) PaintSelected(dc, member);
    }
    if (tools.selected) PaintSelected(dc, *tools.selected);
    if (!IsToolActive()) PaintSelectedImage(dc);
    PaintGesture(dc, tools);
    RestoreDC(dc, saved);
}

}  // namespace rireriredor::tools
