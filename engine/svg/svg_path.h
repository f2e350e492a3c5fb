#pragma once

#include <string>
#include <string_view>

#include "engine/api/geometry.h"
#include "engine/svg/svg_elements.h"

namespace tavro {

// A box that is united with it stays what it is.
constexpr Rect kSvgNowhere{1e18, 1e18, -1e18, -1e18};

// Geometry in an element's user space, written as path operators in the coordinates of the content.
class SvgPathWriter {
  public:
    explicit SvgPathWriter(const Matrix& toContent) : toContent_(toContent) {}

    void WriteMoveTo(Point p);
    void WriteLineTo(Point p);
    void WriteCurveTo(Point control1, Point control2, Point p);
    void WriteClose();

    void WriteRoundedRect(const Rect& box, double radiusX, double radiusY);
    void WriteEllipse(Point center, double radiusX, double radiusY);
    // From the current point, by the parameters of path data.
    void WriteArc(double radiusX, double radiusY, double degrees, bool largeArc, bool sweep, Point p);
    // The text of a "points" attribute. An odd last number is ignored; fewer than two points draw nothing.
    void WritePoints(std::string_view points);
    // The text of a "d" attribute, up to the first thing that can't be read.
    void WritePathData(std::string_view data);

    const std::string& Text() const { return text_; }
    const Rect& Bounds() const { return bounds_; }  // of all points and control points, in the content

  private:
    void WritePoint(Point p);

    const Matrix toContent_;
    std::string text_;
    Rect bounds_ = kSvgNowhere;
    Point current_, subpathStart_;
};

// The geometry of a shape element; false for other elements.
bool WriteSvgShape(const SvgNode& node, SvgPathWriter& path);

}  // namespace tavro
