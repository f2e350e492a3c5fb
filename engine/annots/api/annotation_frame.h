#pragma once

#include <cmath>
#include <string>
#include <vector>

#include "engine/annots/annotation_creation.h"
#include "engine/api/annotations.h"
#include "engine/document/annotations.h"
#include "engine/document/api/api_frame.h"
#include "engine/document/records/annotation_records.h"
#include "engine/document/values/pdf_text.h"

// What the functions of the flat API for annotations have in common.
namespace tavro {

inline std::string TextArgument(const AnnotText& text) {
    return text.wide.empty() ? std::string(text.bytes) : Utf16ToPdfTextString(text.wide);
}

inline Point PointArgument(const TTavroPdfDoc& doc, const TTavroPdfPage* page, double x, double y) {
    const Rect place = ToPdfRect(doc, page, x, y, 0, 0);
    return {place.x0, place.y0};
}

// Points that are not numbers are left out. The others keep the digits that single precision has on a page.
inline std::vector<Point> PointsArgument(const TTavroPdfDoc& doc, const TTavroPdfPage* page, const float* values,
                                         int32_t count) {
    const auto rounded = [](double value) { return std::round(value * 1e4) / 1e4; };
    std::vector<Point> points;
    for (int64_t i = 0; values && i < count; ++i) {
        const double x = rounded(values[2 * i]), y = rounded(values[2 * i + 1]);
        if (std::isfinite(x + y)) points.push_back(PointArgument(doc, page, x, y));
    }
    return points;
}

// A question about one annotation. It does not wait for pages that are being drawn, and imports nothing unless the
// handle is one that nobody has been given yet.
template <class Ask, class Result = decltype(PlainResult(std::declval<Ask>()(std::declval<TTavroPdfDoc&>(),
                                                                             std::declval<AnnotRecord&>())))>
Result AskAnnot(Handle document, int32_t handle, Ask ask, Result failure = {}) {
    if (handle > 0 && !ReadDocument(document, [&](const TTavroPdfDoc& doc) { return !!doc.annots->Find(handle); })) {
        ChangeDocument(document, [&](TTavroPdfDoc& doc) { return FindAnnotation(doc, handle) != nullptr; });
    }
    const auto call = [&](const TTavroPdfDoc&) -> Result {
        TTavroPdfDoc& doc = *DocFromHandle(document);
        AnnotRecord* annot = doc.annots->Find(handle);
        return annot ? PlainResult(ask(doc, *annot)) : failure;
    };
    return ReadDocument(document, call, failure);
}

// Makes a change that is given coordinates on the annotation's page.
template <class Change>
int32_t ChangeOnPage(Handle document, int32_t handle, Change change) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        const AnnotRecord* annot = FindLiveAnnotation(doc, handle);
        return annot && change(doc, annot->page);
    });
}

}  // namespace tavro
