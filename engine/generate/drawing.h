#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "engine/document/document.h"

namespace tavro {

// Drawing into the open template or page. Everything answers false when there is none. What sets a colour, a line or a
// matrix holds for the rest of the page, up to RestoreGraphicsState.

// Colours are 0x00BBGGRR, or 0xKKYYMMCC or grey in the lowest byte when the document's colour mode says so.
bool SetFillColor(TTavroPdfDoc& doc, int32_t color);
bool SetStrokeColor(TTavroPdfDoc& doc, int32_t color);
// Writes a colour for a device's colour mode.
void WriteColorOperator(ContentStreamWriter& content, bool fill, int32_t colorMode, int32_t color);

bool SetLineWidth(TTavroPdfDoc& doc, double width);
bool SetLineCap(TTavroPdfDoc& doc, int32_t cap);
bool SetLineJoin(TTavroPdfDoc& doc, int32_t join);
bool SetMiterLimit(TTavroPdfDoc& doc, double limit);
bool SetDashArray(TTavroPdfDoc& doc, std::span<const float> lengths, double phase);  // none for solid lines
// Lengths between blanks or commas, with or without brackets around them. Anything else is reported.
bool SetLineDashPattern(TTavroPdfDoc& doc, std::string_view pattern, double phase);

bool SaveGraphicsState(TTavroPdfDoc& doc);
bool RestoreGraphicsState(TTavroPdfDoc& doc);
bool ConcatTransform(TTavroPdfDoc& doc, const Matrix& matrix);
bool TranslateCoords(TTavroPdfDoc& doc, double dx, double dy);
bool ScaleCoords(TTavroPdfDoc& doc, double sx, double sy);
bool RotateCoords(TTavroPdfDoc& doc, double degrees, double x, double y);  // counter-clockwise about the point

// A path goes from MoveTo to what paints it; without one the others answer false.
bool MoveTo(TTavroPdfDoc& doc, double x, double y);
bool LineTo(TTavroPdfDoc& doc, double x, double y);
bool CurveTo(TTavroPdfDoc& doc, double x1, double y1, double x2, double y2, double x3, double y3);
bool StrokePath(TTavroPdfDoc& doc);
// 0 fill, 1 stroke, 2 both; 3 to 5 the same on the closed path; 6 and 8 fill by the even-odd rule, 7 and 9 with the
// stroke; 10 goes on with the path, 11 closes it, anything else drops it.
bool PaintPath(TTavroPdfDoc& doc, int32_t paintingCode);

bool DrawRectangle(TTavroPdfDoc& doc, double x, double y, double width, double height, int32_t paintingCode);
bool RoundRect(TTavroPdfDoc& doc, double x, double y, double width, double height, double rx, double ry,
               int32_t paintingCode);
bool Ellipse(TTavroPdfDoc& doc, double x, double y, double width, double height, int32_t paintingCode);

}  // namespace tavro
