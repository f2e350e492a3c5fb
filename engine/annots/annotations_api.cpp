/*
 * Flat entry points that each change one property of one annotation. They turn plain arguments
 * into what the setters of annotation_properties.h take: a number into a yes or no, a pointer and
 * a count into a span, the two forms of a text into one PDF text string. Forward then calls the
 * setter with the document behind the handle, while the text setters go through ChangeDocument
 * because they have to build a string first. No rule about annotations is decided here.
 */
#include "engine/api/annotations.h"

#include "engine/annots/annotation_properties.h"
#include "engine/document/api/api_frame.h"
#include "engine/document/values/pdf_text.h"

namespace tavro {
namespace {

// `each` is how many floats make up one item, so 3 items of 2 floats give a span of 6. A null
// pointer or a count of zero or less gives an empty span.
std::span<const float> FloatsArgument(const float* values, int32_t count, size_t each) {
    return {values, values && count > 0 ? static_cast<size_t>(count) * each : 0};
}

}  // namespace

// Any `which` but 0 means the border. The unnamed argument is ignored.
int32_t pdfSetAnnotColor(Handle document, int32_t annotation, int32_t which, int32_t, int32_t color) {
    return Forward(document, SetAnnotColor, annotation, which != 0, color);
}
int32_t pdfSetAnnotOpacity(Handle document, int32_t annotation, double opacity) {
    return Forward(document, SetAnnotOpacity, annotation, opacity);
}
int32_t pdfSetAnnotIcon(Handle document, int32_t annotation, int32_t icon) {
    return Forward(document, SetAnnotIcon, annotation, icon);
}

int32_t pdfSetAnnotBorderWidth(Handle document, int32_t annotation, double width) {
    return Forward(document, SetAnnotBorderWidth, annotation, width);
}
int32_t pdfSetAnnotBorderStyle(Handle document, int32_t annotation, int32_t style) {
    return Forward(document, SetAnnotBorderStyle, annotation, style);
}
int32_t pdfSetAnnotDashPattern(Handle document, int32_t annotation, const float* lengths, int32_t count) {
    return Forward(document, SetAnnotDashPattern, annotation, FloatsArgument(lengths, count, 1));
}
int32_t pdfSetAnnotBorderEffect(Handle document, int32_t annotation, int32_t intensity) {
    return Forward(document, SetAnnotBorderEffect, annotation, intensity);
}

int32_t pdfSetAnnotQuadPoints(Handle document, int32_t annotation, const float* points, int32_t pointCount) {
    return Forward(document, SetAnnotQuadPoints, annotation, FloatsArgument(points, pointCount, 2));
}
int32_t pdfSetAnnotFlags(Handle document, int32_t annotation, int32_t flags) {
    return Forward(document, SetAnnotFlags, annotation, flags);
}
int32_t pdfSetAnnotOpen(Handle document, int32_t annotation, int32_t open) {
    return Forward(document, SetAnnotOpen, annotation, open != 0);
}

int32_t pdfSetAnnotString(Handle document, int32_t annotation, int32_t kind, AnnotText text) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        return SetAnnotString(doc, annotation, kind, std::string(text.bytes) + Utf16ToPdfTextString(text.wide));
    });
}
int32_t pdfSetAnnotSubject(Handle document, int32_t annotation, AnnotText text) {
    return pdfSetAnnotString(document, annotation, kAnnotSubject, text);
}

}  // namespace tavro
