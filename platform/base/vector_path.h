#pragma once

// Lines and curves to be drawn: what is filled, and how a pen follows it.

#include <cstdint>
#include <vector>

#include "platform/base/geometry.h"

namespace base {

// Points are pixels; whole numbers lie on their edges, so that a filled rectangle of whole numbers is sharp. A line of
// one pixel is sharp when it runs through their middles.
class VectorPath {
  public:
    struct Point {
        double x = 0, y = 0;
    };
    enum class Step : uint8_t { Move, Line, Curve, Close };
    struct Segment {
        Step step;
        Point points[3];  // a curve has all three, its end last; Close has none
    };

    void MoveTo(double x, double y) { segments_.push_back({Step::Move, {{x, y}}}); }
    void LineTo(double x, double y) { segments_.push_back({Step::Line, {{x, y}}}); }
    void CurveTo(double x1, double y1, double x2, double y2, double x, double y) {
        segments_.push_back({Step::Curve, {{x1, y1}, {x2, y2}, {x, y}}});
    }
    void Close() { segments_.push_back({Step::Close, {}}); }
    void AddEllipse(double x, double y, double width, double height);  // in that box
    void AddRectangle(double x, double y, double width, double height, double radius = 0);

    const std::vector<Segment>& Segments() const { return segments_; }
    Point End() const;  // of the last line or curve

  private:
    std::vector<Segment> segments_;
};

struct VectorPen {
    COLORREF colour = 0;
    double width = 1, opacity = 1;
    bool round = false;               // ends and joins
    std::vector<double> dashes = {};  // lengths of dashes and gaps in turn, in widths of the pen
};

}  // namespace base
