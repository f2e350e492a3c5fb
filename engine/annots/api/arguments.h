#pragma once

#include <cmath>
#include <string>
#include <vector>

#include "engine/annots/annotation_creation.h"
#include "engine/api/annotations.h"
#include "engine/document/values/pdf_text.h"

// From what the flat API for annotations is given to what the engine works with.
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

}  // namespace tavro
