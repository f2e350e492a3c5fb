#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/api/annotation_codes.h"
#include "engine/api/geometry.h"

// The figures from which appearances are made, for whoever paints the same thing elsewhere: over the page during a
// gesture, or in a panel. Points, y up.
namespace tavro {

struct LineEndingFigure {
    std::vector<Point> points;  // none for no ending; two opposite corners of its box for a circle
    bool isCircle = false;
    bool isFilled = false;  // and closed; open where its line has no fill colour
};
double LineEndingSize(double lineWidth);
// `outward` has the length 1 and points away from the line.
LineEndingFigure LineEndingAt(Point tip, Point outward, int32_t ending, double size);
bool HasAreaToFill(int32_t ending);

// How letters along a line stand that runs at an angle, in degrees from upright: never upside down. Along an upright
// line they read from below, and that is one too which a hand has drawn nearly so.
double ReadableAngle(double angle);
// Whether this way across a line leads to its upper side; of an upright line, to the right one.
bool LeadsUp(Point across);

// A closed curve: each piece begins where the one before ends.
struct CloudSegment {
    Point control1, control2, end;
};
struct CloudPath {
    Point start;
    std::vector<CloudSegment> segments;  // none when there is no cloud
};
// The cloud that fills a box from (0, 0) to (width, height) but for `inset`; the intensity is 1 or 2.
CloudPath CloudScallops(double width, double height, int32_t intensity, double inset);
// Thick lines need larger scallops than the usual ones, or no cloud is seen.
double ScallopGrowth(double lineWidth);
// The cloud whose scallops have their centres on a polygon, whichever way that runs.
CloudPath CloudAround(std::span<const Point> polygon, int32_t intensity, double lineWidth);
// How deep the valleys between the scallops are.
double CloudValleyDepth(int32_t intensity);
double CloudHeight(int32_t intensity);  // how far it reaches beyond the polygon

}  // namespace tavro
