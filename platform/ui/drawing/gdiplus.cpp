/*
 * Carries out GDI+ drawing calls with Qt's painter. The caller creates pens, brushes, paths and a
 * graphics object on the heap and hands each back to its delete call. A path gathers its figures
 * in a QPainterPath, with a flag that tells whether the next piece joins the last. The fill and
 * draw calls all meet in Paint, which borrows the device context's painter, reports the area it
 * will change, draws, and puts the painter back as it was.
 */
#include "platform/ui/gdiplus.h"

#include <QPainterPath>

#include "platform/ui/drawing/drawing_objects.h"

struct GpGraphics {
    // Borrowed: deleting the graphics leaves the context alone, and the context has to outlive it.
    HDC dc;
    bool smooth = false, linesOnEdges = false;
};
struct GpPath {
    QPainterPath path;
    bool open = false;  // the next piece is joined to the last one
};
struct GpPen {
    QPen pen;
};
struct GpBrush {
    QColor color;
};

namespace {

QColor FromArgb(ARGB colour) {
    return QColor::fromRgba(colour);
}

template <typename T>
GpStatus Delete(T* object) {
    delete object;
    return object ? Ok : InvalidParameter;
}

// `draw` gets the painter with its origin where the caller counts from.
template <typename Draw>
GpStatus Paint(GpGraphics* graphics, const GpPen* pen, const GpBrush* brush, const QRectF& bounds, Draw draw) {
    // A pen alone draws outlines and a brush alone fills; with neither there is nothing to do.
    if (!graphics || (!pen && !brush)) return InvalidParameter;
    HDC dc = graphics->dc;
    QPainter* painter = dc->Painter();
    if (!painter) return GenericError;
    const double margin = pen ? pen->pen.widthF() + 1 : 1;
    // Touched counts in pixels of the target, hence the origin. Rounding outwards takes in pixels
    // covered in part: a box from 10 to 20 with a pen 3 wide reports 6 to 24.
    dc->Touched(bounds.adjusted(-margin, -margin, margin, margin).toAlignedRect().translated(dc->now.origin));
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing, graphics->smooth);
    painter->translate(QPointF(dc->now.origin) + (pen && !graphics->linesOnEdges ? QPointF(0.5, 0.5) : QPointF()));
    painter->setPen(pen ? pen->pen : QPen(Qt::NoPen));
    painter->setBrush(brush ? QBrush(brush->color) : QBrush());
    draw(*painter);
    painter->restore();
    return Ok;
}

}  // namespace

GpStatus GdipCreateFromHDC(HDC dc, GpGraphics** graphics) {
    if (!dc) return InvalidParameter;
    *graphics = new GpGraphics{dc};
    return Ok;
}
GpStatus GdipDeleteGraphics(GpGraphics* graphics) {
    return Delete(graphics);
}
GpStatus GdipSetSmoothingMode(GpGraphics* graphics, GpSmoothingMode mode) {
    graphics->smooth = mode == SmoothingModeAntiAlias;
    return Ok;
}
GpStatus GdipSetPixelOffsetMode(GpGraphics* graphics, GpPixelOffsetMode mode) {
    if (!graphics) return InvalidParameter;
    graphics->linesOnEdges = mode == PixelOffsetModeHalf;
    return Ok;
}

GpStatus GdipCreateSolidFill(ARGB colour, GpBrush** brush) {
    *brush = new GpBrush{FromArgb(colour)};
    return Ok;
}
GpStatus GdipDeleteBrush(GpBrush* brush) {
    return Delete(brush);
}

// The unit is ignored: the width counts in the painter's own units. Cap and join are given because
// QPen would start with a square cap and a bevel join.
GpStatus GdipCreatePen1(ARGB colour, REAL width, GpUnit, GpPen** pen) {
    *pen = new GpPen{QPen(FromArgb(colour), width, Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin)};
    return Ok;
}
GpStatus GdipSetPenStartCap(GpPen* pen, GpLineCap cap) {
    // QPen has one cap style for both ends of a line, so this changes the end cap as well.
    pen->pen.setCapStyle(cap == LineCapRound ? Qt::RoundCap : cap == LineCapSquare ? Qt::SquareCap : Qt::FlatCap);
    return Ok;
}
GpStatus GdipSetPenLineJoin(GpPen* pen, GpLineJoin join) {
    pen->pen.setJoinStyle(join == LineJoinRound   ? Qt::RoundJoin
                          : join == LineJoinBevel ? Qt::BevelJoin
                                                  : Qt::MiterJoin);
    return Ok;
}
GpStatus GdipSetPenDashArray(GpPen* pen, const REAL* lengths, int count) {
    if (count < 2) return InvalidParameter;
    // QPen wants pairs of dash and gap, measured in pen widths. An odd last length is dropped: of
    // 5 lengths, 5 / 2 * 2 = 4 are used.
    pen->pen.setDashPattern(QList<qreal>(lengths, lengths + count / 2 * 2));
    return Ok;
}
GpStatus GdipDeletePen(GpPen* pen) {
    return Delete(pen);
}

GpStatus GdipCreatePath(GpFillMode mode, GpPath** path) {
    *path = new GpPath;
    (*path)->path.setFillRule(mode == FillModeWinding ? Qt::WindingFill : Qt::OddEvenFill);
    return Ok;
}
GpStatus GdipDeletePath(GpPath* path) {
    return Delete(path);
}
GpStatus GdipResetPath(GpPath* path) {
    path->path.clear();
    path->open = false;
    return Ok;
}
GpStatus GdipStartPathFigure(GpPath* path) {
    path->open = false;
    return Ok;
}
GpStatus GdipClosePathFigure(GpPath* path) {
    path->path.closeSubpath();
    path->open = false;
    return Ok;
}

namespace {
// Starts a figure at the point, or draws a connecting line to it. After a line to (10, 0), a piece
// that begins at (10, 5) first gets the line between the two.
void GoTo(GpPath* path, QPointF point) {
    path->open ? path->path.lineTo(point) : path->path.moveTo(point);
    path->open = true;
}
}  // namespace

GpStatus GdipAddPathLine(GpPath* path, REAL x1, REAL y1, REAL x2, REAL y2) {
    GoTo(path, QPointF(x1, y1));
    path->path.lineTo(x2, y2);
    return Ok;
}
GpStatus GdipAddPathArc(GpPath* path, REAL x, REAL y, REAL width, REAL height, REAL start, REAL sweep) {
    const QRectF box(x, y, width, height);
    // arcTo draws a line from the current point to where the arc begins. That is wanted inside an
    // open figure; a new one must first move there.
    if (!path->open) path->path.arcMoveTo(box, -start);
    path->open = true;
    path->path.arcTo(box, -start, -sweep);  // Qt counts the other way round
    return Ok;
}
GpStatus GdipAddPathBezier(GpPath* path, REAL x1, REAL y1, REAL x2, REAL y2, REAL x3, REAL y3, REAL x4, REAL y4) {
    GoTo(path, QPointF(x1, y1));
    path->path.cubicTo(x2, y2, x3, y3, x4, y4);
    return Ok;
}
GpStatus GdipAddPathRectangle(GpPath* path, REAL x, REAL y, REAL width, REAL height) {
    path->path.addRect(x, y, width, height);
    // The rectangle is a closed figure of its own, so the next piece must not be joined to it.
    path->open = false;
    return Ok;
}
GpStatus GdipAddPathEllipse(GpPath* path, REAL x, REAL y, REAL width, REAL height) {
    path->path.addEllipse(QRectF(x, y, width, height));
    path->open = false;
    return Ok;
}

// The path is read before Paint checks its arguments, so it must not be null.
GpStatus GdipFillPath(GpGraphics* graphics, GpBrush* brush, GpPath* path) {
    return Paint(graphics, nullptr, brush, path->path.boundingRect(), [&](QPainter& p) { p.drawPath(path->path); });
}
GpStatus GdipDrawPath(GpGraphics* graphics, GpPen* pen, GpPath* path) {
    return Paint(graphics, pen, nullptr, path->path.boundingRect(), [&](QPainter& p) { p.drawPath(path->path); });
}
GpStatus GdipFillRectangle(GpGraphics* graphics, GpBrush* brush, REAL x, REAL y, REAL width, REAL height) {
    const QRectF box(x, y, width, height);
    return Paint(graphics, nullptr, brush, box, [&](QPainter& p) { p.drawRect(box); });
}
