#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "app/annotwriters/records/shape.h"
#include "engine/api/geometry.h"

// Points, boxes and simple figures. Angles are degrees anticlockwise.
namespace rireriredor::tools {

PdfRect NormalizedBox(PdfPt a, PdfPt b);
std::vector<PdfPt> PointsOf(std::span<const float> coordinates);  // of x and y in turn
PdfRect BoundsOf(std::span<const PdfPt> points);                  // all zero for none
PdfRect Grown(const PdfRect& box, double by);
PdfPt CentreOf(const PdfRect& box);
std::array<PdfPt, 4> CornersOf(const PdfRect& box);  // anticlockwise from the lower left one
bool Overlap(const PdfRect& a, const PdfRect& b);    // more than an edge
// The box moved as little as it takes to lie within another; its top left corner counts when it is too large.
PdfRect PushedInto(const PdfRect& box, const PdfRect& room);
tavro::Matrix StretchMatrix(const PdfRect& from, const PdfRect& to);

tavro::Matrix RotationAbout(PdfPt centre, double degrees);
PdfPt RotatePoint(PdfPt point, PdfPt centre, double degrees);
PdfRect RotatedBounds(const PdfRect& box, double degrees);  // around the box when it is turned about its centre

double PointDistance(PdfPt p, PdfPt q);
double PointSegmentDistance(PdfPt p, PdfPt a, PdfPt b);
double PointPolylineDistance(PdfPt p, std::span<const PdfPt> points, bool closed);
bool PolygonContains(std::span<const PdfPt> polygon, PdfPt p);  // even-odd
double PolylineLength(std::span<const PdfPt> points, bool closed);
double PolygonArea(std::span<const PdfPt> points);
double EllipseArea(const PdfRect& box);

// What stands upright in the view in which it is made is turned on its page, by quarters anticlockwise.
int QuarterTurns(double degrees);  // 0 to 3, the nearest
std::vector<PdfPt> CheckmarkPoints(const PdfRect& box, int turns = 0);
PdfRect CheckmarkBox(std::span<const PdfPt> points);  // the inverse of CheckmarkPoints
int CheckmarkTurns(std::span<const PdfPt> points);
std::vector<PdfPt> CrossPoints(const PdfRect& box);  // two diagonals
std::vector<PdfPt> RoundedRectPoints(const PdfRect& box, double radius);
// The half of an ellipse that stands on the box's bottom edge.
std::vector<PdfPt> ArcPoints(const PdfRect& box, int turns = 0);
int ArcTurns(std::span<const PdfPt> points);

// The cursor for a handle in this direction from the centre: 0 west-east, 1 north-east, 2 north-south, 3 north-west.
int ResizeCursorIndex(double dx, double dy, double rotation);

}  // namespace rireriredor::tools
