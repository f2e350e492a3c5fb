#pragma once

#include <cstdint>

#include "engine/api/handles.h"

// Drawing into the open template, else the open page. Everything answers -1, or 0 when there is neither. Positions and
// sizes are in points from the page's lower left corner, or from its upper left one as pdfSetOrigin says.
namespace tavro {

int32_t pdfMoveTo(Handle document, double x, double y);  // begins a path, which the following four need
int32_t pdfLineTo(Handle document, double x, double y);
int32_t pdfCurveTo(Handle document, double x1, double y1, double x2, double y2, double x3, double y3);
int32_t pdfStrokePath(Handle document);
// 0 fill, 1 stroke, 2 both; 3 to 5 the same on the closed path; 6 and 8 fill by the even-odd rule, 7 and 9 with the
// stroke; 10 goes on with the path, 11 closes it, anything else drops it.
int32_t pdfPaintPath(Handle document, int32_t paintingCode);
int32_t pdfRectangle(Handle document, double x, double y, double width, double height, int32_t paintingCode);
int32_t pdfEllipse(Handle document, double x, double y, double width, double height, int32_t paintingCode);
int32_t pdfRoundRect(Handle document, double x, double y, double width, double height, double rx, double ry,
                     int32_t paintingCode);

// What these functions set holds for what is drawn later, up to pdfRestoreGraphicsState.
int32_t pdfSaveGraphicsState(Handle document);
int32_t pdfRestoreGraphicsState(Handle document);
int32_t pdfTranslateCoords(Handle document, double dx, double dy);
int32_t pdfScaleCoords(Handle document, double sx, double sy);
int32_t pdfRotateCoords(Handle document, double degrees, double x, double y);  // about the point
// What is drawn on the open page, up to pdfRestoreGraphicsState, is placed on the page as it is shown: in points from
// the lower left corner that one sees, whatever its boxes and its /Rotate.
int32_t pdfUseShownCoords(Handle document);
int32_t pdfSetFillColor(Handle document, int32_t color);  // 0x00BBGGRR
int32_t pdfSetStrokeColor(Handle document, int32_t color);
int32_t pdfSetLineWidth(Handle document, double width);
int32_t pdfSetLineCap(Handle document, int32_t cap);    // 0 butt, 1 round, 2 square
int32_t pdfSetLineJoin(Handle document, int32_t join);  // 0 mitred, 1 round, 2 bevelled
int32_t pdfSetDashArray(Handle document, const float* lengths, int32_t count, float phase);  // null for solid lines
int32_t SetLineDashPattern(Handle document, const char* pattern, int32_t phase);             // "3 2"; "[]" is solid

// Text in the font that SetFont has selected.
double pdfTextWidth(Handle document, const char16_t* text);
int32_t pdfWriteText(Handle document, double x, double y, const char16_t* text);  // from the baseline's beginning
int32_t pdfWriteTextMatrix(Handle document, const double* matrix, const char16_t* text);  // six numbers
// Lines within `width`, the first one below y: 0 from the left, 1 centred, 2 from the right, 3 justified. A height of 0
// or less reaches to the end of the page; lines that find no room go on a new page. Mark-up: [b], [i], [u],
// [font=Family] and [color=255] up to their [/b] and so on; [rtl] for paragraphs from right to left; "[[" for a
// bracket. What is no such tag is text.
int32_t pdfWriteRichText(Handle document, double x, double y, double width, double height, int32_t alignment,
                         const char16_t* text);
int32_t pdfSetTextRenderMode(Handle document, int32_t mode);  // 0 to 7: 0 filled, 1 stroked, 3 invisible
int32_t pdfSetWordSpacing(Handle document, double spacing);

struct TExtGStateParams {
    int32_t reserved;
    // 1 Normal, 2 Color, 3 ColorBurn, 4 ColorDodge, 5 Darken, 6 Difference, 7 Exclusion, 8 HardLight, 9 Hue,
    // 10 Lighten, 11 Luminosity, 12 Multiply, 13 Overlay, 14 Saturation, 15 Screen, 16 SoftLight; 0 leaves it
    int32_t blendMode;
    // 0 or 1; anything else leaves them as they are
    int32_t fillOverprint, strokeOverprint, overprintMode, strokeAdjustment, textKnockout;
    int32_t renderingIntent;  // 0 to 3, likewise
    float fillAlpha, strokeAlpha;
    float flatness, smoothness;  // less than 0 leaves them
    int32_t noSoftMask;
    int32_t alphaIsShape;
    int32_t softMaskState;  // another state, whose soft mask this one takes whatever noSoftMask says; 0 for none
};
int32_t pdfInitExtGState(TExtGStateParams* params);
int32_t pdfCreateExtGState(Handle document, const TExtGStateParams* params);  // its handle, from 1; -1 on failure
int32_t pdfSetExtGState(Handle document, int32_t state);

}  // namespace tavro
