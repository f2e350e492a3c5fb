#pragma once

#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/svg/svg_elements.h"

namespace tavro {

// A box that is united with it stays what it is.
constexpr Rect kSvgNowhere{1e18, 1e18, -1e18, -1e18};

// Operands of an operator, each followed by a blank. Numbers that content cannot hold become the nearest that it can.
std::string SvgOperands(std::initializer_list<double> numbers);

// A corner of a path in user space, with the directions in which the path arrives and leaves; zero where there is none.
struct MarkerVertex {
    Point at, in, out;
};

// Geometry in an element's user space, written as path operators in the coordinates of the content.
class SvgPathWriter {
  public:
    explicit SvgPathWriter(const Matrix& toContent, bool recordVertices = false)
        : toContent_(toContent), recordVertices_(recordVertices) {}

    void WriteMoveTo(Point p);
    void WriteLineTo(Point p);
    void WriteCurveTo(Point control1, Point control2, Point p);
    void WriteClose();

    void WriteRoundedRect(const Rect& box, double radiusX, double radiusY);
    void WriteEllipse(Point center, double radiusX, double radiusY);
    // Draws an arc from the current point, by the parameters of path data.
    void WriteArc(double radiusX, double radiusY, double degrees, bool largeArc, bool sweep, Point p);
    // The text of a "points" attribute. An odd last number is ignored; fewer than two points draw nothing.
    void WritePoints(std::string_view points);
    // The text of a "d" attribute, up to the first thing that can't be read.
    void WritePathData(std::string_view data);

    // Empty for a path that does not begin with a move or has a point beyond all measure.
    std::string_view Text() const { return isSound_ ? text_ : std::string_view(); }
    const Rect& Bounds() const { return bounds_; }  // of the outline, in user space
    const std::vector<MarkerVertex>& Vertices() const { return vertices_; }

  private:
    void WritePoint(Point p);
    // The path has come to `p`, leaving the point before it in the direction `out`.
    void Arrive(Point p, Point out, Point in);

    const Matrix toContent_;
    const bool recordVertices_;
    std::string text_;
    bool isSound_ = true;
    Rect bounds_ = kSvgNowhere;
    std::vector<MarkerVertex> vertices_;
    Point current_, subpathStart_;
};

// The geometry of a shape element; nothing for other elements.
void WriteSvgShape(const SvgNode& node, SvgPathWriter& path);

}  // namespace tavro
