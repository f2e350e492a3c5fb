#include "app/tools/selecting/hit_test.h"

#include <algorithm>
#include <cmath>

#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/geometry/shape_frames.h"
#include "app/shell/settings/preferences.h"
#include "app/tools/controller/controller.h"
#include "app/tools/controller/page_view.h"
#include "app/tools/controller/trace.h"
#include "engine/api/annotation_codes.h"

namespace rireriredor::tools {
namespace {

constexpr double kHandleReach = 1.4, kRotationHandleReach = 1.8;  // in tolerances

double Tolerance(double zoom) {
    constexpr int kPixels = 5;
    constexpr double kLeastZoom = 0.05;
    return HitReach(kPixels) / std::max(zoom, kLeastZoom);
}

int FirstWithin(std::span<const PdfPt> handles, PdfPt point, double reach) {
    const auto handle = std::ranges::find_if(handles, [&](PdfPt each) { return PointDistance(each, point) <= reach; });
    return handle == handles.end() ? NoHandle : static_cast<int>(handle - handles.begin());
}

int NearestEdge(const PdfRect& box, PdfPt point, double reach) {
    if (!Grown(box, reach).Contains(point)) return NoHandle;
    int nearest = NoHandle;
    const std::pair<int, double> edges[] = {{LeftEdge, point.x - box.x0},
                                            {RightEdge, point.x - box.x1},
                                            {TopEdge, point.y - box.y1},
                                            {BottomEdge, point.y - box.y0}};
    for (const auto& [edge, distance] : edges) {
        if (std::abs(distance) > reach) continue;
        reach = std::abs(distance);
        nearest = edge;
    }
    return nearest;
}

bool HitsDrawing(const Created& shape, PdfPt point, double tolerance) {
    if (shape.shape == ShapeType::ImportedShape) return false;
    if (IsTextKind(shape.kind)) return shape.Box().Contains(ToShapeFrame(shape, point));
    if (shape.kind == ToolKind::Pencil || shape.kind == ToolKind::FsLine) {
        return PointPolylineDistance(point, shape.points, false) <=
               shape.style.*WidthFieldOf(shape.kind) / 2 + tolerance;
    }
    if (IsFillSignKind(shape.kind)) return Grown(ShapeBounds(shape), tolerance).Contains(point);
    if (shape.shape == ShapeType::OutlineShape) {
        const ShapeOutline outline = ShapeOutlineOf(shape);
        return OutlineDistance(outline, point) <= shape.style.lineWidth / 2 + tolerance ||
               (shape.style.showMeasureLabel && LabelContains(outline, point));
    }
    return std::ranges::any_of(shape.rects, [&](const PdfRect& rect) { return rect.Contains(point); });
}

bool HitsInside(const Created& shape, PdfPt point) {
    if (shape.shape != ShapeType::OutlineShape) return false;
    if (!shape.rects.empty()) return shape.Box().Contains(point);
    return shape.type == tavro::kTypePolygon && PolygonContains(shape.points, point);
}

}  // namespace

int HitHandle(const Created& shape, PdfPt point, double zoom) {
    const double tolerance = Tolerance(zoom), reach = kHandleReach * tolerance;
    if (IsTextKind(shape.kind)) {
        if (PointDistance(RotationHandlePoint(shape, zoom), point) <= kRotationHandleReach * tolerance)
            return RotateHandle;
        const int corner = FirstWithin(TextBoxCorners(shape), point, reach);
        return corner != NoHandle ? corner : NearestEdge(shape.Box(), ToShapeFrame(shape, point), reach);
    }
    const std::vector<PdfPt> handles = ShapeOutlineOf(shape).handles;
    const PdfPt first = handles.empty() ? PdfPt{} : handles.front();
    const PdfRect box = shape.Box();
    ToolsLog("HitShapes p=(%.1f,%.1f) tol=%.2f handles=%d first=(%.1f,%.1f) rect=(%.1f,%.1f,%.1f,%.1f)", point.x,
             point.y, tolerance, static_cast<int>(handles.size()), first.x, first.y, box.x0, box.y0, box.x1, box.y1);
    return FirstWithin(handles, point, reach);
}

const Created* HitBody(std::span<const Created> shapes, PdfPt point, double zoom, bool anyOrigin) {
    const double tolerance = Tolerance(zoom);
    const auto topmost = [&](const auto& isHit) -> const Created* {
        for (auto shape = shapes.rbegin(); shape != shapes.rend(); ++shape) {
            if ((anyOrigin || !shape->imported) && isHit(*shape)) return &*shape;
        }
        return nullptr;
    };
    // Strokes go before interiors, so that a line behind a rectangle can still be selected.
    if (const Created* hit = topmost([&](const Created& shape) { return HitsDrawing(shape, point, tolerance); }))
        return hit;
    if (const Created* hit = topmost([&](const Created& shape) { return HitsInside(shape, point); })) return hit;
    return topmost(
        [&](const Created& shape) { return shape.imported && Grown(ShapeBounds(shape), tolerance).Contains(point); });
}

ShapeHit HitShapes(int x, int y, bool anyOrigin) {
    const ToolController& tools = Controller();
    // A handle may stand beside its page.
    if (const std::optional<PageView> view = tools.selected ? ViewOfPage(tools.selected->page) : std::nullopt) {
        const int handle = HitHandle(*tools.selected, view->ToPage(x, y), view->Zoom());
        if (handle != NoHandle) return {tools.selected, handle};
    }
    const std::optional<PageView> view = ViewAtPoint(x, y);
    if (!view) return {};
    const PdfPt point = view->ToPage(x, y);
    ToolsLog("HitShapes imported-loop kind=%d page=%d p=(%.1f,%.1f)", static_cast<int>(tools.toolKind), view->page,
             point.x, point.y);
    anyOrigin |= tools.toolKind == ToolKind::SelectAnnot;
    const Created* body = nullptr;
    if (anyOrigin || tools.hasMadeShapes) body = HitBody(ShapesOnPage(view->page), point, view->Zoom(), anyOrigin);
    if (!body && tools.selected && tools.selected->page == view->page)
        body = HitBody({&*tools.selected, 1}, point, view->Zoom(), true);
    return body ? ShapeHit{*body, BodyHandle} : ShapeHit{};
}

}  // namespace rireriredor::tools
