/*
 * Finds the shape or handle under a point of the window. Pixels are turned into page coordinates
 * first, and the reach is divided by the zoom so that it feels the same at every scale. Handles of
 * the selected shape are tried before anything else, then the bodies of the page's shapes in three
 * passes: drawn lines and contents, interiors of outlines, and pictures. Which bodies count
 * depends on the controller's tool and selection, passed to HitBody as a test.
 */
#include "app/tools/selecting/hit_test.h"

#include <algorithm>
#include <cmath>

#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/geometry/shape_frames.h"
#include "app/shell/package.h"
#include "app/shell/settings/preferences.h"
#include "app/tools/controller/controller.h"
#include "app/tools/controller/page_view.h"
#include "app/tools/controller/trace.h"
#include "engine/api/annotation_codes.h"
#include "engine/api/annotation_details.h"
#include "engine/api/annotation_figures.h"

namespace rireriredor::tools {
namespace {

constexpr double kHandleReach = 1.4, kRotationHandleReach = 1.8;  // in tolerances

double Tolerance(double zoom) {
    constexpr int kPixels = 5;
    constexpr double kLeastZoom = 0.05;
    return HitReach(kPixels) / std::max(zoom, kLeastZoom);
}

// Takes the first handle in list order that is near enough, not the nearest. The index is also the
// handle's code, which DragShapeTo uses to look up the same corner or handle.
int FirstWithin(std::span<const PdfPt> handles, PdfPt point, double reach) {
    const auto handle = std::ranges::find_if(handles, [&](PdfPt each) { return PointDistance(each, point) <= reach; });
    return handle == handles.end() ? NoHandle : static_cast<int>(handle - handles.begin());
}

int NearestEdge(const PdfRect& box, PdfPt point, double reach) {
    // Without this test a point far along the extension of an edge would hit it, since only the
    // distance across the edge is measured below.
    if (!Grown(box, reach).Contains(point)) return NoHandle;
    int nearest = NoHandle;
    const std::pair<int, double> edges[] = {{LeftEdge, point.x - box.x0},
                                            {RightEdge, point.x - box.x1},
                                            {TopEdge, point.y - box.y1},
                                            {BottomEdge, point.y - box.y0}};
    for (const auto& [edge, distance] : edges) {
        if (std::abs(distance) > reach) continue;
        // The reach shrinks to each edge found, so a later one must be at least as near. With
        // reach 4, a point 3 from the left edge and 1 from the top takes the left first and then
        // the top.
        reach = std::abs(distance);
        nearest = edge;
    }
    return nearest;
}

// Other programs draw a dimension away from what it measures, at the end of its leader lines.
bool HitsLineOnLeaders(const Created& shape, PdfPt point, double reach) {
    tavro::TLineDetails line;
    // The shape's own fields are checked before the engine is asked, and Handle() is called only
    // when there is a handle to return. A leader length of zero means that the line lies where it
    // measures.
    if (shape.type != tavro::kTypeLine || shape.points.size() != 2 || shape.handles.empty() ||
        !tavro::pdfGetLineDetails(ActiveDocument(), shape.Handle(), &line) || line.leaderLength == 0)
        return false;
    const PdfPt from = shape.points[0], to = shape.points[1];
    const double length = std::max(PointDistance(from, to), 1e-6);
    // The offset extends the leader in its own direction: length -20 with offset 5 makes -25.
    // Division by the line's length suits the next step, which multiplies by a normal as long as
    // the line.
    const double away = (line.leaderLength + std::copysign(line.leaderOffset, line.leaderLength)) / length;
    // Moves the point back instead of the line forward. For a line from (0, 0) to (100, 0) with a
    // leader of 20, away is 0.2, and a point at height 20 is tested at height 0.
    const PdfPt back{point.x + away * (to.y - from.y), point.y - away * (to.x - from.x)};
    return PointPolylineDistance(back, shape.points, false) <= reach;
}

// Other programs draw a curve through the few points of a hand's stroke, or beside them.
bool HitsCurve(const Created& shape, PdfPt point, double reach) {
    // A curve may leave the bounds of its points, so half the longer side is allowed around them:
    // a 100 by 40 box with reach 5 grows by 55. Points further off are settled without asking the
    // engine.
    const PdfRect box = ShapeBounds(shape);
    if (shape.type != tavro::kTypeInk || shape.handles.empty() ||
        !Grown(box, reach + std::max(box.Width(), box.Height()) / 2).Contains(point)) {
        return false;
    }
    const AnnotPage page = ActivePage(shape.page);
    const PdfPt at = page.toUser.Apply(point);
    // The engine measures in user space, so the reach is converted along with the point: where one
    // user unit is two page units, a reach of 6 becomes 3.
    return tavro::pdfIsInkDrawnAt(page.document, shape.Handle(), at.x, at.y,
                                  reach / page.toUser.Inverted().MeanScale());
}

bool HitsDrawing(const Created& shape, PdfPt point, double tolerance) {
    // Pictures are left to the last pass of HitBody, so that they do not hide what is drawn on
    // them.
    if (shape.shape == ShapeType::PictureShape) return false;
    // A text box counts as a whole, and the point is turned into its frame instead of the box
    // being turned.
    if (IsTextKind(shape.kind)) return shape.Box().Contains(ToShapeFrame(shape, point));
    if (shape.kind == ToolKind::Pencil || shape.kind == ToolKind::FsLine) {
        // The field that holds the width depends on the kind. Points lie along the middle of the
        // line, so half of it counts: width 4 with tolerance 5 reaches 7.
        const double reach = shape.style.*WidthFieldOf(shape.kind) / 2 + tolerance;
        return std::ranges::any_of(shape.Strokes(),
                                   [&](std::span<const PdfPt> stroke) {
                                       return PointPolylineDistance(point, stroke, false) <= reach;
                                   }) ||
               HitsCurve(shape, point, tolerance);
    }
    if (IsFillSignKind(shape.kind)) return Grown(ShapeBounds(shape), tolerance).Contains(point);
    if (shape.shape == ShapeType::OutlineShape) {
        const ShapeOutline outline = ShapeOutlineOf(shape);
        // A cloud's line swells out of the polygon that it goes around.
        const bool isInBulge = shape.kind == ToolKind::Cloud && !PolygonContains(shape.points, point);
        const double swelling = isInBulge ? tavro::CloudHeight(CloudIntensity(kLineCloudier)) : 0;
        const double reach = swelling + shape.style.lineWidth / 2 + tolerance;
        return OutlineDistance(outline, point) <= reach || HitsLineOnLeaders(shape, point, reach) ||
               (shape.style.showMeasureLabel && LabelContains(outline, point));
    }
    if (shape.kind == ToolKind::ReplaceText && CaretBehindText(shape).Contains(point)) return true;
    return std::ranges::any_of(shape.rects, [&](const PdfRect& rect) { return rect.Contains(point); });
}

bool HitsInside(const Created& shape, PdfPt point) {
    if (shape.shape != ShapeType::OutlineShape) return false;
    // A shape with a rectangle is filled by its box, and one with points only if it is a polygon;
    // an open line has no inside.
    if (!shape.rects.empty()) return shape.Box().Contains(point);
    return shape.type == tavro::kTypePolygon && PolygonContains(shape.points, point);
}

// Whether a click on a shape is meant for it. Without the Select Annotation tool it is meant for the page where a
// picture covers that, and what no tool draws is left to the comments.
bool IsMeant(const Created& shape, const PageView& view) {
    constexpr double kMostOfPage = 0.8;
    if (Controller().toolKind == ToolKind::SelectAnnot || IsSelected(shape)) return true;
    // Only the part on the page is compared. On a 600 by 800 page the limit is 384000, so a
    // picture showing 600 by 700, which is 420000, is passed over.
    const PdfRect page = ActivePage(view.page).bounds, seen = ShapeBounds(shape).Intersected(page);
    const bool isPicture = shape.shape == ShapeType::PictureShape || shape.shape == ShapeType::StampShape;
    return shape.kind != ToolKind::None &&
           !(isPicture && seen.Width() * seen.Height() > kMostOfPage * page.Width() * page.Height());
}

}  // namespace

int HitHandle(const Created& shape, PdfPt point, double zoom) {
    // The bounds limit the reach on small marks: with tolerance 5 the reach would be 7, but a mark
    // 9 long gets 3. The rotation handle and the tip are tested without this limit.
    const PdfRect bounds = ShapeBounds(shape);
    // The middle third of a small mark is left to move it by.
    const double tolerance = Tolerance(zoom),
                 reach = std::min(kHandleReach * tolerance, std::max(bounds.Width(), bounds.Height()) / 3);
    if (IsTextKind(shape.kind)) {
        if (PointDistance(RotationHandlePoint(shape, zoom), point) <= kRotationHandleReach * tolerance)
            return RotateHandle;
        if (HasMovableTip(shape) && PointDistance(shape.points.front(), point) <= kHandleReach * tolerance)
            return TipHandle;
        // Corners come before edges, because a point near a corner is also within reach of the two
        // edges that meet there.
        const int corner = FirstWithin(TextBoxCorners(shape), point, reach);
        return corner != NoHandle ? corner : NearestEdge(shape.Box(), ToShapeFrame(shape, point), reach);
    }
    const std::vector<PdfPt> handles = ShapeOutlineOf(shape).handles;
    // This and the box serve the log line only; without handles it shows a zero point.
    const PdfPt first = handles.empty() ? PdfPt{} : handles.front();
    const PdfRect box = shape.Box();
    ToolsLog("HitShapes p=(%.1f,%.1f) tol=%.2f handles=%d first=(%.1f,%.1f) rect=(%.1f,%.1f,%.1f,%.1f)", point.x,
             point.y, tolerance, static_cast<int>(handles.size()), first.x, first.y, box.x0, box.y0, box.x1, box.y1);
    return FirstWithin(handles, point, reach);
}

// Returns a pointer into the given shapes, or null when nothing is hit, so the result lasts no
// longer than their storage. An empty test lets every shape count.
const Created* HitBody(std::span<const Created> shapes, PdfPt point, double zoom, const ShapeTest& counts) {
    const double tolerance = Tolerance(zoom);
    const auto topmost = [&](const auto& isHit) -> const Created* {
        // Later shapes lie on top, hence the walk from the end.
        for (auto shape = shapes.rbegin(); shape != shapes.rend(); ++shape) {
            if (isHit(*shape) && (!counts || counts(*shape))) return &*shape;
        }
        return nullptr;
    };
    // Strokes go before interiors, so that a line behind a rectangle can still be selected.
    if (const Created* hit = topmost([&](const Created& shape) { return HitsDrawing(shape, point, tolerance); }))
        return hit;
    // Of those around the point the smallest, so that one within another can be taken too.
    const auto smallest = [&](const auto& isHit) {
        const Created* found = nullptr;
        for (const Created& shape : shapes) {
            if (!isHit(shape) || (counts && !counts(shape))) continue;
            // The first hit is compared with itself and so is taken. As equal areas also pass, the
            // later of two equally large shapes wins.
            const PdfRect box = ShapeBounds(shape), known = found ? ShapeBounds(*found) : box;
            if (box.Width() * box.Height() <= known.Width() * known.Height()) found = &shape;
        }
        return found;
    };
    if (const Created* hit = smallest([&](const Created& shape) { return HitsInside(shape, point); })) return hit;
    return smallest([&](const Created& shape) {
        return shape.shape == ShapeType::PictureShape && Grown(ShapeBounds(shape), tolerance).Contains(point);
    });
}

// An empty shape in the result means no hit. Tests only the single selected shape, and not while
// it is locked.
ShapeHit HitSelectedHandle(int x, int y) {
    const std::optional<Created>& selected = Controller().selected;
    if (IsMeasureKind(Controller().toolKind)) return {};  // the next wall begins where the last one ends
    // A handle may stand beside its page.
    const std::optional<PageView> view = selected && !selected->locked ? ViewOfPage(selected->page) : std::nullopt;
    const int handle = view ? HitHandle(*selected, view->ToPage(x, y), view->Zoom()) : NoHandle;
    return handle != NoHandle ? ShapeHit{selected, handle} : ShapeHit{};
}

ShapeHit HitShapes(int x, int y) {
    // This comes before the search for a page, since a handle can be hit where no page lies under
    // the pointer.
    if (const ShapeHit handle = HitSelectedHandle(x, y); handle.shape) return handle;
    const std::optional<PageView> view = ViewAtPoint(x, y);
    if (!view) return {};
    const PdfPt point = view->ToPage(x, y);
    ToolsLog("HitShapes bodies kind=%d page=%d p=(%.1f,%.1f)", static_cast<int>(Controller().toolKind), view->page,
             point.x, point.y);
    // The test needs the view to tell how much of the page a picture covers.
    const Created* body = HitBody(ShapesOnPage(view->page), point, view->Zoom(),
                                  [&](const Created& shape) { return IsMeant(shape, *view); });
    return body ? ShapeHit{*body, BodyHandle} : ShapeHit{};
}

}  // namespace rireriredor::tools
