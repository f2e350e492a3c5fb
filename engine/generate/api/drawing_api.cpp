/*
 * Gives the drawing functions a flat interface: each call takes a document handle and plain
 * numbers or pointers, and runs the matching engine function on the document behind it. Most calls
 * go through Forward with the function and its arguments, while those that need a few steps of
 * their own pass a lambda to ChangeDocument. Raw pointers are checked or wrapped here, so the
 * engine functions get spans, matrices and settings instead. Nothing is kept here between calls,
 * so paths, coordinates, colours and text settings build up in the document and the order of calls
 * matters.
 */
#include "engine/api/drawing.h"

#include "engine/document/api/api_frame.h"
#include "engine/generate/content_builder.h"
#include "engine/generate/drawing.h"
#include "engine/generate/graphics_states.h"
#include "engine/generate/rich_text.h"
#include "engine/generate/text_writing.h"

namespace tavro {

// In PDF a path starts with a move, and lines and curves go on from the point reached last, so a
// move has to come before them.
int32_t pdfMoveTo(Handle document, double x, double y) {
    return Forward(document, MoveTo, x, y);
}
int32_t pdfLineTo(Handle document, double x, double y) {
    return Forward(document, LineTo, x, y);
}
int32_t pdfCurveTo(Handle document, double x1, double y1, double x2, double y2, double x3, double y3) {
    return Forward(document, CurveTo, x1, y1, x2, y2, x3, y3);
}
int32_t pdfStrokePath(Handle document) {
    return Forward(document, StrokePath);
}
// The painting code goes on unchecked, here and in the shapes below, so its range is a matter for
// the function that receives it.
int32_t pdfPaintPath(Handle document, int32_t paintingCode) {
    return Forward(document, PaintPath, paintingCode);
}
int32_t pdfRectangle(Handle document, double x, double y, double width, double height, int32_t paintingCode) {
    return Forward(document, DrawRectangle, x, y, width, height, paintingCode);
}
int32_t pdfEllipse(Handle document, double x, double y, double width, double height, int32_t paintingCode) {
    return Forward(document, Ellipse, x, y, width, height, paintingCode);
}
int32_t pdfRoundRect(Handle document, double x, double y, double width, double height, double rx, double ry,
                     int32_t paintingCode) {
    return Forward(document, RoundRect, x, y, width, height, rx, ry, paintingCode);
}

// In PDF saves and restores nest like brackets, and a restore also brings back the coordinate
// system, colours and line settings in force at the save.
int32_t pdfSaveGraphicsState(Handle document) {
    return Forward(document, SaveGraphicsState);
}
int32_t pdfRestoreGraphicsState(Handle document) {
    return Forward(document, RestoreGraphicsState);
}
int32_t pdfTranslateCoords(Handle document, double dx, double dy) {
    return Forward(document, TranslateCoords, dx, dy);
}
int32_t pdfScaleCoords(Handle document, double sx, double sy) {
    return Forward(document, ScaleCoords, sx, sy);
}
int32_t pdfRotateCoords(Handle document, double degrees, double x, double y) {
    return Forward(document, RotateCoords, degrees, x, y);
}
// Makes later drawing count from the top left of the page as a viewer sees it, with y growing
// downwards. The change is concatenated to the current matrix, so a second call would apply it
// again on top of the first.
int32_t pdfUseShownCoords(Handle document) {
    return ChangeDocument(document, [](TTavroPdfDoc& doc) {
        std::optional<ContentBuilder> target = CurrentContentBuilder(doc);
        // Without content to write to there is nothing to transform, and the call fails.
        if (!target) return false;
        const PageGeometry geometry = target->page.Geometry();
        const Rect media = target->page.mediaBox.value_or(Rect{});  // drawing counts from its corner
        // The leftmost matrix applies first: it flips y within the shown height, then the point
        // goes to user space, then the corner of the media box is taken off. With a shown height
        // of 842, the point (10, 20) becomes (10, 822) in the first step.
        target->Concat(Matrix{1, 0, 0, -1, 0, geometry.Height()} * geometry.ShownToUser() *
                       Matrix::Translate(-media.x0, -media.y0));
        return true;
    });
}
int32_t pdfSetFillColor(Handle document, int32_t color) {
    return Forward(document, SetFillColor, color);
}
int32_t pdfSetStrokeColor(Handle document, int32_t color) {
    return Forward(document, SetStrokeColor, color);
}
int32_t pdfSetLineWidth(Handle document, double width) {
    return Forward(document, SetLineWidth, width);
}
int32_t pdfSetLineCap(Handle document, int32_t cap) {
    return Forward(document, SetLineCap, cap);
}
int32_t pdfSetLineJoin(Handle document, int32_t join) {
    return Forward(document, SetLineJoin, join);
}
int32_t pdfSetDashArray(Handle document, const float* lengths, int32_t count, float phase) {
    // A null pointer or a count of zero or less gives an empty span. The test has to come before
    // the cast, as -1 would turn into a huge size.
    const size_t size = lengths && count > 0 ? static_cast<size_t>(count) : 0;
    return Forward(document, SetDashArray, std::span(lengths, size), phase);
}
// Has the same name as the function it forwards to. The two are overloads, told apart by their
// parameters, so a change to either signature can affect which one is picked here.
int32_t SetLineDashPattern(Handle document, const char* pattern, int32_t phase) {
    return Forward(document, SetLineDashPattern, ByteArgument(pattern), phase);
}

// Runs as a change although it only asks for a number, because TextWidth is given the document in
// its writable form.
double pdfTextWidth(Handle document, const char16_t* text) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) { return TextWidth(doc, WideArgument(text)); });
}
int32_t pdfWriteText(Handle document, double x, double y, const char16_t* text) {
    return Forward(document, WriteText, x, y, WideArgument(text));
}
int32_t pdfWriteTextMatrix(Handle document, const double* matrix, const char16_t* text) {
    // Checked before the six reads below; the caller's array has to hold at least six numbers, as
    // its length can't be checked.
    if (!matrix) return 0;
    const Matrix given{matrix[0], matrix[1], matrix[2], matrix[3], matrix[4], matrix[5]};
    return Forward(document, WriteTextMatrix, given, WideArgument(text));
}
int32_t pdfWriteRichText(Handle document, double x, double y, double width, double height, int32_t alignment,
                         const char16_t* text) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        // The result of DrawRichText is reduced to whether it is above zero, so the caller learns
        // of success but not of the number itself.
        return DrawRichText(doc, x, y, width, height, static_cast<TextAlignment>(alignment), WideArgument(text)) > 0;
    });
}
int32_t pdfSetTextRenderMode(Handle document, int32_t mode) {
    return Forward(document, SetTextRenderMode, mode);
}
int32_t pdfSetWordSpacing(Handle document, double spacing) {
    return Forward(document, SetWordSpacing, spacing);
}

// Fills in neutral values, to be called before single fields are changed. Zeros alone would not
// do, as an alpha of 0 makes everything painted invisible. Returns -1 for success and 0 for null.
int32_t pdfInitExtGState(TExtGStateParams* params) {
    if (!params) return 0;
    *params = {};
    params->blendMode = 1;
    params->fillAlpha = params->strokeAlpha = 1;
    // Counts as set, because pdfCreateExtGState takes any number but 0 as true for this field.
    params->noSoftMask = -1;
    return -1;
}
// Here -1 stands for failure, unlike in pdfInitExtGState: null parameters give it at once, and the
// same value is handed to ChangeDocument as its last argument.
int32_t pdfCreateExtGState(Handle document, const TExtGStateParams* params) {
    if (!params) return -1;
    return ChangeDocument(
        document,
        [&](TTavroPdfDoc& doc) {
            ExtGStateSettings settings;
            settings.fillAlpha = params->fillAlpha;
            settings.strokeAlpha = params->strokeAlpha;
            settings.blendMode = params->blendMode;
            // Only exactly 1 turns this on, so -1 leaves it off, whereas noSoftMask below is on
            // for -1 too. The overprint, adjustment and knockout fields go on as they are.
            settings.alphaIsShape = params->alphaIsShape == 1;
            settings.fillOverprint = params->fillOverprint;
            settings.strokeOverprint = params->strokeOverprint;
            settings.overprintMode = params->overprintMode;
            settings.strokeAdjustment = params->strokeAdjustment;
            settings.textKnockout = params->textKnockout;
            settings.renderingIntent = params->renderingIntent;
            settings.flatness = params->flatness;
            settings.smoothness = params->smoothness;
            settings.noSoftMask = params->noSoftMask != 0;
            settings.softMaskState = params->softMaskState;
            return CreateExtGState(doc, settings);
        },
        -1);
}
int32_t pdfSetExtGState(Handle document, int32_t state) {
    return Forward(document, SetExtGState, state);
}

}  // namespace tavro
