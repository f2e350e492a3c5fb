// Smooth lines and curves on device contexts.

#include <QPainterPath>
#include <algorithm>
#include <cmath>

#include "platform/base/vector_path.h"
#include "platform/ui/drawing/drawing_objects.h"

using namespace desktop;

namespace {

using Step = base::VectorPath::Step;

// Move and Line use one point, Curve three: two control points and the end.
QPainterPath ToQPath(const base::VectorPath& path) {
    QPainterPath result;  // even-odd
    const auto point = [](const base::VectorPath::Point& p) { return QPointF(p.x, p.y); };
    for (const auto& [step, points] : path.Segments()) {
        if (step == Step::Move) result.moveTo(point(points[0]));
        if (step == Step::Line) result.lineTo(point(points[0]));
        if (step == Step::Curve) result.cubicTo(point(points[0]), point(points[1]), point(points[2]));
        if (step == Step::Close) result.closeSubpath();
    }
    return result;
}

QColor WithOpacity(COLORREF colour, double opacity) {
    QColor result = ToColor(colour);
    // Opacity outside 0 to 1 is clamped before it becomes an alpha: 0.5 gives 127.5, rounded to
    // 128, and 1.7 gives 255.
    result.setAlpha(static_cast<int>(std::lround(std::clamp(opacity, 0.0, 1.0) * 255)));
    return result;
}

void Draw(HDC dc, const base::VectorPath& path, const QPen& pen, const QBrush& brush) {
    QPainter* painter = dc->Painter();
    if (!painter) return;
    // The origin is added to the shape itself, so its bounds are already in pixels of the target,
    // as Touched expects.
    const QPainterPath shape = ToQPath(path).translated(dc->now.origin);
    const double margin = pen.style() == Qt::NoPen ? 1 : pen.widthF() + 1;
    dc->Touched(shape.boundingRect().adjusted(-margin, -margin, margin, margin).toAlignedRect());
    // The painter belongs to the context and serves later calls too, so its settings are put back
    // afterwards.
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(pen);
    painter->setBrush(brush);
    painter->drawPath(shape);
    painter->restore();
}

}  // namespace

void FillPath(HDC dc, const base::VectorPath& path, COLORREF colour, double opacity) {
    Draw(dc, path, Qt::NoPen, WithOpacity(colour, opacity));
}

void StrokePath(HDC dc, const base::VectorPath& path, const base::VectorPen& style) {
    // One flag decides both the ends and the corners.
    QPen pen(WithOpacity(style.colour, style.opacity), style.width, Qt::SolidLine,
             style.round ? Qt::RoundCap : Qt::FlatCap, style.round ? Qt::RoundJoin : Qt::MiterJoin);
    // Qt measures dashes in pen widths: {2, 1} with a width of 3 draws 6 and skips 3. Without
    // dashes the line stays solid.
    if (!style.dashes.empty()) pen.setDashPattern(QList<qreal>(style.dashes.begin(), style.dashes.end()));
    Draw(dc, path, pen, Qt::NoBrush);
}
