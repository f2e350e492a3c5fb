#pragma once

#include <vector>

#include "engine/render/raster/path.h"

namespace tavro {

enum class LineCap : uint8_t { Butt, Round, Square };
enum class LineJoin : uint8_t { Miter, Round, Bevel };

struct StrokeStyle {
    double width = 1;
    LineCap cap = LineCap::Butt;
    LineJoin join = LineJoin::Miter;
    double miterLimit = 10;
    std::vector<double> dashes{};  // empty: a solid line
    double dashPhase = 0;
};

enum class LineFit : uint8_t {
    Crisp,    // lines along the axes stand exactly on pixels, none gets too thin to be seen
    Visible,  // only the latter
    Exact
};

// The outline of a stroke as shapes to fill with the nonzero rule: overlapping parts are painted once. `path` is in
// pixels, the style in user space, which `userToPixels` maps to pixels. The width 0 means one pixel. Dashes are
// made only where they reach into `seen`.
void StrokePath(const Path& path, const StrokeStyle& style, const Matrix& userToPixels, const IntRect& seen,
                PolygonList& result, LineFit fit = LineFit::Crisp);

}  // namespace tavro
