// Lines and filled shapes on device contexts.

#include <QPolygon>
#include <algorithm>
#include <cmath>

#include "platform/ui/drawing/drawing_objects.h"

using namespace desktop;

namespace {

void Fill(HDC dc, const QRect& rect, const QColor& color) {
    if (!color.isValid() || rect.isEmpty()) return;
    dc->Touched(rect);
    if (!dc->pixels) {
        if (QPainter* painter = dc->Painter()) painter->fillRect(rect, color);
        return;
    }
    const uint32_t value = color.rgb();
    for (const QRect& visible : dc->Visible()) {
        const QRect part = visible & rect;
        for (int y = part.top(); y <= part.bottom(); ++y) {
            std::fill_n(dc->pixels->Row(y) + part.left(), part.width(), value);
        }
    }
}

// The painter with pen and brush of the context. Curves and slanted lines are smooth.
QPainter* Ready(HDC dc, const QRect& touched, bool smooth) {
    QPainter* painter = dc->Painter();
    if (!painter) return nullptr;
    dc->Touched(touched);
    painter->setRenderHint(QPainter::Antialiasing, smooth);
    painter->setPen(dc->CurrentPen());
    const QColor brush = dc->CurrentBrush();
    painter->setBrush(brush.isValid() ? QBrush(brush) : QBrush());
    return painter;
}

// Where the middle of an outline lies, for a shape that fills the rectangle.
QRectF Outline(HDC dc, const QRect& rect) {
    if (dc->CurrentPen().style() == Qt::NoPen) return rect;
    return QRectF(rect).adjusted(0.5, 0.5, -0.5, -0.5);
}

}  // namespace

BOOL MoveToEx(HDC dc, int x, int y, POINT* before) {
    if (before) *before = {dc->now.position.x(), dc->now.position.y()};
    dc->now.position = {x, y};
    return TRUE;
}

BOOL LineTo(HDC dc, int x, int y) {
    const QPoint from = dc->now.position + dc->now.origin, to = QPoint(x, y) + dc->now.origin;
    dc->now.position = {x, y};
    const int dx = to.x() - from.x(), dy = to.y() - from.y();
    const int steps = std::max(std::abs(dx), std::abs(dy));
    if (steps == 0) return TRUE;
    const QPen pen = dc->CurrentPen();
    if ((dx == 0 || dy == 0) && pen.style() == Qt::SolidLine && pen.width() == 1) {
        const QPoint first(dx < 0 ? to.x() + 1 : from.x(), dy < 0 ? to.y() + 1 : from.y());
        Fill(dc, {first, QSize(std::max(std::abs(dx), 1), std::max(std::abs(dy), 1))}, pen.color());
        return TRUE;
    }
    QPainter* painter =
        Ready(dc, QRect(from, to).normalized().adjusted(-pen.width(), -pen.width(), pen.width(), pen.width()),
              dx != 0 && dy != 0);
    if (!painter) return FALSE;
    const QPointF middle(0.5, 0.5), last = QPointF(to) - QPointF(dx, dy) / steps;
    painter->drawLine(QPointF(from) + middle, last + middle);
    return TRUE;
}

int FillRect(HDC dc, const RECT* rect, HBRUSH brush) {
    if (!brush) return 0;
    Fill(dc, dc->Placed(*rect), brush->ofContext ? ToColor(dc->now.brushColour) : brush->color);
    return 1;
}

namespace {

void Invert(HDC dc, const QRect& rect, int step) {
    if (!dc->pixels) return;
    dc->Touched(rect);
    for (const QRect& visible : dc->Visible()) {
        const QRect part = visible & rect;
        for (int y = part.top(); y <= part.bottom(); ++y) {
            uint32_t* row = dc->pixels->Row(y);
            for (int x = part.left(); x <= part.right(); ++x) {
                if (step == 1 || (x + y) % step == 0) row[x] ^= 0xFFFFFF;
            }
        }
    }
}

}  // namespace

BOOL InvertRect(HDC dc, const RECT* rect) {
    Invert(dc, dc->Placed(*rect), 1);
    return TRUE;
}

// The dots invert the pixels, so drawing the rectangle a second time removes it.
BOOL DrawFocusRect(HDC dc, const RECT* rect) {
    const QRect all = dc->Placed(*rect);
    if (all.width() < 2 || all.height() < 2) return FALSE;
    Invert(dc, {all.left(), all.top(), all.width(), 1}, 2);
    Invert(dc, {all.left(), all.bottom(), all.width(), 1}, 2);
    Invert(dc, {all.left(), all.top() + 1, 1, all.height() - 2}, 2);
    Invert(dc, {all.right(), all.top() + 1, 1, all.height() - 2}, 2);
    return TRUE;
}

BOOL Rectangle(HDC dc, int left, int top, int right, int bottom) {
    const QRect rect = dc->Placed({left, top, right, bottom});
    QPainter* painter = Ready(dc, rect, false);
    if (!painter || rect.isEmpty()) return FALSE;
    painter->drawRect(Outline(dc, rect));
    return TRUE;
}
