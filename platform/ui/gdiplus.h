#pragma once

// Antialiased shapes, the flat calls. A graphics object draws through a device context with that context's clipping and
// origin and must be deleted before it. Fills reach from edge to edge of pixels, lines run through their middles: a
// filled rectangle of 10 x 10 has its outline at 9 x 9. Colours are 0xAARRGGBB, angles degrees clockwise.

#include "platform/ui/types.h"

using ARGB = uint32_t;
using REAL = float;
enum GpStatus { Ok = 0, GenericError = 1, InvalidParameter = 2, OutOfMemory = 3 };
enum GpFillMode { FillModeAlternate = 0, FillModeWinding = 1 };
enum GpUnit { UnitWorld = 0, UnitPixel = 2 };
enum GpSmoothingMode { SmoothingModeNone = 3, SmoothingModeAntiAlias = 4 };
enum GpPixelOffsetMode { PixelOffsetModeNone = 3, PixelOffsetModeHalf = 4 };
enum GpLineCap { LineCapFlat = 0, LineCapSquare = 1, LineCapRound = 2 };
enum GpLineJoin { LineJoinMiter = 0, LineJoinBevel = 1, LineJoinRound = 2 };

struct GpGraphics;
struct GpPath;
struct GpPen;
struct GpBrush;

GpStatus GdipCreateFromHDC(HDC dc, GpGraphics** graphics);
GpStatus GdipDeleteGraphics(GpGraphics* graphics);
GpStatus GdipSetSmoothingMode(GpGraphics* graphics, GpSmoothingMode mode);
// With Half, whole numbers are the edges of pixels for lines too.
GpStatus GdipSetPixelOffsetMode(GpGraphics* graphics, GpPixelOffsetMode mode);

GpStatus GdipCreateSolidFill(ARGB colour, GpBrush** brush);
GpStatus GdipDeleteBrush(GpBrush* brush);
GpStatus GdipCreatePen1(ARGB colour, REAL width, GpUnit unit, GpPen** pen);
GpStatus GdipSetPenStartCap(GpPen* pen, GpLineCap cap);  // one cap for both ends
GpStatus GdipSetPenLineJoin(GpPen* pen, GpLineJoin join);
GpStatus GdipSetPenDashArray(GpPen* pen, const REAL* lengths, int count);  // in widths of the pen
GpStatus GdipDeletePen(GpPen* pen);

GpStatus GdipCreatePath(GpFillMode mode, GpPath** path);
GpStatus GdipDeletePath(GpPath* path);
GpStatus GdipResetPath(GpPath* path);
GpStatus GdipStartPathFigure(GpPath* path);
GpStatus GdipClosePathFigure(GpPath* path);
GpStatus GdipAddPathLine(GpPath* path, REAL x1, REAL y1, REAL x2, REAL y2);  // joined to what is there
GpStatus GdipAddPathArc(GpPath* path, REAL x, REAL y, REAL width, REAL height, REAL start, REAL sweep);
GpStatus GdipAddPathBezier(GpPath* path, REAL x1, REAL y1, REAL x2, REAL y2, REAL x3, REAL y3, REAL x4, REAL y4);
GpStatus GdipAddPathRectangle(GpPath* path, REAL x, REAL y, REAL width, REAL height);
GpStatus GdipAddPathEllipse(GpPath* path, REAL x, REAL y, REAL width, REAL height);

GpStatus GdipFillPath(GpGraphics* graphics, GpBrush* brush, GpPath* path);
GpStatus GdipDrawPath(GpGraphics* graphics, GpPen* pen, GpPath* path);
GpStatus GdipFillRectangle(GpGraphics* graphics, GpBrush* brush, REAL x, REAL y, REAL width, REAL height);
