#pragma once

#include <cmath>
#include <cstdint>
#include <span>
#include <vector>

#include "engine/render/raster/bitmap.h"
#include "engine/render/raster/rasterizer.h"
#include "platform/base/system_fonts.h"

namespace tavro {

Rect BoundsOf(std::span<const Point> points);

// Outlines as content draws them, in any space.
struct Path {
    enum class Verb : uint8_t { Move, Line, Cubic, Close };
    std::vector<Verb> verbs;
    std::vector<Point> points;  // 1 for Move and Line, 3 for Cubic

    bool IsEmpty() const { return verbs.empty(); }
    void Clear() {
        verbs.clear();
        points.clear();
    }
    void MoveTo(Point p) {
        verbs.push_back(Verb::Move);
        points.push_back(p);
    }
    void LineTo(Point p) {
        verbs.push_back(Verb::Line);
        points.push_back(p);
    }
    void CurveTo(Point a, Point b, Point end) {
        verbs.push_back(Verb::Cubic);
        points.insert(points.end(), {a, b, end});
    }
    void Close() { verbs.push_back(Verb::Close); }
    void AddRect(const Rect& r, const Matrix& m);
    void Append(const Path& other, const Matrix& m);
    void Append(const base::GlyphOutline& outline, const Matrix& m);

    // The path when it is one rectangle along the axes.
    bool IsRect(Rect& rect) const;
};

// Straight-edged shapes in pixels, ready for the rasterizer. Contours are closed by themselves when filled.
struct PolygonList {
    struct Contour {
        uint32_t end = 0;  // one past its last point
        bool closed = false;
    };
    std::vector<Point> points;
    std::vector<Contour> contours;
    // Points inside a flattened curve, where a stroke bends without a corner. Kept only for strokes.
    std::vector<bool> smooth;

    void Clear() {
        points.clear();
        contours.clear();
        smooth.clear();
    }
    void EndContour(bool closed);
    Rect Bounds() const { return BoundsOf(points); }
};

// Curves become lines that stay within a twentieth of a pixel, as far as they lie in `seen`. `m` leads to pixels.
void Flatten(const Path& path, const Matrix& m, const Rect& seen, PolygonList& result, bool forStroke = false);
constexpr Rect kAnywhere{-HUGE_VAL, -HUGE_VAL, HUGE_VAL, HUGE_VAL};

// Adds a shape to an outline for the rasterizer, counted from the top left corner of `frame`.
void AppendOutline(const PolygonList& shape, const IntRect& frame, Outline& outline);

// Fills shapes strip by strip; sink as in Rasterizer::Finish.
template <class Sink>
void FillPolygons(Rasterizer& rasterizer, const PolygonList& shape, FillRule rule, const IntRect& area, Sink&& sink) {
    const IntRect box = IntRect::Around(shape.Bounds()).Intersected(area);
    if (box.IsEmpty()) return;
    Outline outline;
    AppendOutline(shape, box, outline);
    for (IntRect strip = FirstStrip(box); !strip.IsEmpty(); strip = NextStrip(strip, box)) {
        rasterizer.Begin(strip, outline, outline.chains, box);
        rasterizer.Finish(rule, sink);
    }
}

}  // namespace tavro
