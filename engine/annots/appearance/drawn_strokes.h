#pragma once

#include <optional>
#include <span>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/cos/object_source.h"
#include "engine/document/object_cache.h"

namespace tavro {

// An ink annotation's picture that another program drew, with swelling or smooth strokes.
struct DrawnStrokes {
    IPtr<IPdfStreamObj> form;
    Rect rect;  // the annotation's /Rect, into which the form is fitted
};

// Whether a line of the picture runs no further than `reach` from a point of the page.
bool IsDrawnAt(ObjectCache& cache, const ObjectSource& source, const DrawnStrokes& drawn, Point point, double reach);

// The picture without one of the strokes, the others as they are; nothing when it does not tell them apart.
std::optional<DrawnStrokes> WithoutStroke(ObjectCache& cache, const ObjectSource& source, const DrawnStrokes& drawn,
                                          std::span<const std::vector<Point>> strokes, size_t stroke);

struct StrokePen {
    int32_t color;
    double oldWidth, width;
};
// The picture, whose strokes have one colour, with all of them drawn by another pen.
std::optional<DrawnStrokes> WithPen(ObjectCache& cache, const ObjectSource& source, const DrawnStrokes& drawn,
                                    const StrokePen& pen);

}  // namespace tavro
