/*
 * Does the geometry of boxes and point lists in a plane whose y runs upwards. Checkmarks and arcs
 * are drawn upright and then turned counterclockwise by quarters, and CheckmarkTurns, CheckmarkBox
 * and ArcTurns find the turn or the box again from the points alone. The shares and the order of
 * points in the drawing functions therefore have to match what these readers expect. Polyline and
 * polygon measurements go through ForEachSegment, which decides how an outline closes.
 */
#include "app/annotwriters/geometry/plane.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace rireriredor::tools {
namespace {

using std::numbers::pi;

// The heights of a checkmark's points, as shares of its box.
constexpr double kCheckStart = 0.45, kCheckBottom = 0.1, kCheckTop = 0.95;

void AppendArcPoints(std::vector<PdfPt>& points, PdfPt centre, PdfPt radii, double from, double to, int segments) {
    // Both ends are included, so six segments give seven points.
    for (int i = 0; i <= segments; ++i) {
        const double angle = from + (to - from) * i / segments;
        points.push_back({centre.x + radii.x * std::cos(angle), centre.y + radii.y * std::sin(angle)});
    }
}

template <class Visit>
void ForEachSegment(std::span<const PdfPt> points, bool closed, const Visit& visit) {
    for (size_t i = 1; i < points.size(); ++i) visit(points[i - 1], points[i]);
    // Two points get no closing segment, as it would run back over the first one and double the
    // length.
    if (closed && points.size() >= 3) visit(points.back(), points.front());
}

// The points that `draw` gives for an upright box, in one that is turned.
template <class Draw>
std::vector<PdfPt> DrawTurned(const PdfRect& box, int turns, const Draw& draw) {
    const PdfPt centre = CentreOf(box);
    // A 40 by 20 box with one turn is drawn as 20 by 40 round the same centre, and the points are
    // then turned by 90 degrees into the real box.
    std::vector<PdfPt> points = draw(RotatedBounds(box, -90 * turns));
    for (PdfPt& point : points) point = RotatePoint(point, centre, 90 * turns);
    return points;
}

}  // namespace

PdfRect NormalizedBox(PdfPt a, PdfPt b) {
    return PdfRect{a.x, a.y, b.x, b.y}.Normalised();
}

std::vector<PdfPt> PointsOf(std::span<const float> coordinates) {
    std::vector<PdfPt> points;
    for (size_t i = 0; i + 1 < coordinates.size(); i += 2) points.push_back({coordinates[i], coordinates[i + 1]});
    return points;
}

PdfRect BoundsOf(std::span<const PdfPt> points) {
    if (points.empty()) return {};
    // Starting from the first point, and not from an empty rectangle, keeps the origin out of the
    // bounds.
    PdfRect bounds = NormalizedBox(points[0], points[0]);
    for (const PdfPt& p : points) bounds = bounds.United({p.x, p.y, p.x, p.y});
    return bounds;
}

PdfRect Grown(const PdfRect& box, double by) {
    // A negative `by` shrinks the box and can carry its edges past each other.
    return {box.x0 - by, box.y0 - by, box.x1 + by, box.y1 + by};
}

PdfPt CentreOf(const PdfRect& box) {
    return {(box.x0 + box.x1) / 2, (box.y0 + box.y1) / 2};
}

std::array<PdfPt, 4> CornersOf(const PdfRect& box) {
    return {{{box.x0, box.y0}, {box.x1, box.y0}, {box.x1, box.y1}, {box.x0, box.y1}}};
}

bool Overlap(const PdfRect& a, const PdfRect& b) {
    return a.x1 > b.x0 && a.x0 < b.x1 && a.y1 > b.y0 && a.y0 < b.y1;
}

PdfRect PushedInto(const PdfRect& box, const PdfRect& room) {
    // If the box is too big for the room, its left and top edges win. From 0 to 150 in a room from
    // 0 to 100, it stays where it is in x but moves by -50 in y, so that its top is at 100.
    const double dx = std::max(std::min(0.0, room.x1 - box.x1), room.x0 - box.x0);
    const double dy = std::min(std::max(0.0, room.y0 - box.y0), room.y1 - box.y1);
    return {box.x0 + dx, box.y0 + dy, box.x1 + dx, box.y1 + dy};
}

tavro::Matrix StretchMatrix(const PdfRect& from, const PdfRect& to) {
    constexpr double kThinnest = 0.001;
    // The box is brought to the origin before it is scaled, or its distance from there would be
    // scaled too. The least width and height keep a level or upright line from causing a division
    // by zero.
    return tavro::Matrix::Translate(-from.x0, -from.y0) *
           tavro::Matrix::Scale(to.Width() / std::max(from.Width(), kThinnest),
                                to.Height() / std::max(from.Height(), kThinnest)) *
           tavro::Matrix::Translate(to.x0, to.y0);
}

tavro::Matrix RotationAbout(PdfPt centre, double degrees) {
    const double cosine = std::cos(degrees * pi / 180), sine = std::sin(degrees * pi / 180);
    return tavro::Matrix::Translate(-centre.x, -centre.y) *
           tavro::Matrix{cosine, sine, -sine, cosine, centre.x, centre.y};
}

PdfPt RotatePoint(PdfPt point, PdfPt centre, double degrees) {
    return degrees == 0 ? point : RotationAbout(centre, degrees).Apply(point);
}

PdfRect RotatedBounds(const PdfRect& box, double degrees) {
    return degrees == 0 ? box : RotationAbout(CentreOf(box), degrees).Apply(box);
}

double PointDistance(PdfPt p, PdfPt q) {
    return std::hypot(p.x - q.x, p.y - q.y);
}

double PointSegmentDistance(PdfPt p, PdfPt a, PdfPt b) {
    const double dx = b.x - a.x, dy = b.y - a.y, square = dx * dx + dy * dy;
    // t is the share of the way from a to b, held between 0 and 1 so that a point beyond an end is
    // measured to that end. A segment of almost no length counts as the point a.
    const double t = square > 1e-9 ? std::clamp(((p.x - a.x) * dx + (p.y - a.y) * dy) / square, 0.0, 1.0) : 0;
    return PointDistance(p, {a.x + t * dx, a.y + t * dy});
}

double PointPolylineDistance(PdfPt p, std::span<const PdfPt> points, bool closed) {
    // Fewer than two points leave this value standing, so nothing counts as near to them.
    double nearest = HUGE_VAL;
    ForEachSegment(points, closed,
                   [&](PdfPt a, PdfPt b) { nearest = std::min(nearest, PointSegmentDistance(p, a, b)); });
    return nearest;
}

bool PolygonContains(std::span<const PdfPt> polygon, PdfPt p) {
    bool inside = false;
    ForEachSegment(polygon, true, [&](PdfPt a, PdfPt b) {
        // A ray to the right flips the state at each edge it crosses. Using the same > for both
        // ends counts a crossing at a shared corner once, and leaves out level edges, for which
        // the division would be by zero.
        if ((a.y > p.y) != (b.y > p.y) && p.x < a.x + (p.y - a.y) * (b.x - a.x) / (b.y - a.y)) inside = !inside;
    });
    return inside && polygon.size() >= 3;
}

double PolylineLength(std::span<const PdfPt> points, bool closed) {
    double length = 0;
    ForEachSegment(points, closed, [&](PdfPt a, PdfPt b) { length += PointDistance(a, b); });
    return length;
}

double PolygonArea(std::span<const PdfPt> points) {
    double twice = 0;
    // The sum is negative for clockwise points, so its sign is dropped below. A 10 by 5 box adds
    // up to 100 and has an area of 50.
    if (points.size() >= 3) ForEachSegment(points, true, [&](PdfPt a, PdfPt b) { twice += a.x * b.y - a.y * b.x; });
    return std::abs(twice) / 2;
}

double EllipseArea(const PdfRect& box) {
    return pi * std::abs(box.Width() * box.Height()) / 4;
}

int QuarterTurns(double degrees) {
    // -90 degrees rounds to -1, which & 3 makes 3 turns; 360 degrees gives 0.
    return static_cast<int>(std::lround(degrees / 90) & 3);
}

std::vector<PdfPt> CheckmarkPoints(const PdfRect& box, int turns) {
    return DrawTurned(box, turns, [](const PdfRect& upright) {
        const double height = upright.Height();
        return std::vector<PdfPt>{{upright.x0, upright.y0 + kCheckStart * height},
                                  {upright.x0 + 0.35 * upright.Width(), upright.y0 + kCheckBottom * height},
                                  {upright.x1, upright.y0 + kCheckTop * height}};
    });
}

// How a checkmark is turned, by its knee: upright, that is the lowest point.
int CheckmarkTurns(std::span<const PdfPt> points) {
    if (points.size() != 3) return 0;
    const PdfPt start = points[0], knee = points[1], end = points[2];
    // In an upright 100 by 100 box the knee is at (35, 10). One turn takes it to (90, 35), to the
    // right of both other points.
    return knee.x > std::max(start.x, end.x)   ? 1
           : knee.y > std::max(start.y, end.y) ? 2
           : knee.x < std::min(start.x, end.x) ? 3
                                               : 0;
}

PdfRect CheckmarkBox(std::span<const PdfPt> points) {
    const int turns = CheckmarkTurns(points);
    const PdfPt centre = CentreOf(BoundsOf(points));
    std::vector<PdfPt> upright;
    for (const PdfPt& point : points) upright.push_back(RotatePoint(point, centre, -90 * turns));
    const PdfRect bounds = BoundsOf(upright);
    // The points cover the shares from 0.1 to 0.95. If they run from 10 to 95, the height is 85 /
    // 0.85 = 100 and the bottom is 10 - 0.1 * 100 = 0.
    const double height = bounds.Height() / (kCheckTop - kCheckBottom), bottom = bounds.y0 - kCheckBottom * height;
    const PdfRect box{bounds.x0, bottom, bounds.x1, bottom + height};
    return turns ? RotationAbout(centre, 90 * turns).Apply(box) : box;
}

std::vector<PdfPt> CrossPoints(const PdfRect& box) {
    // The first two points are one stroke and the last two the other, so their order must stay.
    return {{box.x0, box.y1}, {box.x1, box.y0}, {box.x0, box.y0}, {box.x1, box.y1}};
}

std::vector<PdfPt> RoundedRectPoints(const PdfRect& box, double radius) {
    // The radius stops at half the shorter side, where the arcs of two corners meet.
    const double r = std::max(0.0, std::min({radius, box.Width() / 2, box.Height() / 2}));
    const std::array<PdfPt, 4> centres = CornersOf(Grown(box, -r));
    std::vector<PdfPt> points;
    for (int quarter = 1; quarter <= 4; ++quarter) {  // from the upper left corner
        // The first quarter takes corner 3 of CornersOf, the upper left one, from 90 to 180
        // degrees; corners 0, 1 and 2 follow counterclockwise.
        AppendArcPoints(points, centres[static_cast<size_t>(quarter + 2) % 4], {r, r}, quarter * pi / 2,
                        (quarter + 1) * pi / 2, 6);
    }
    points.push_back(points.front());
    return points;
}

std::vector<PdfPt> ArcPoints(const PdfRect& box, int turns) {
    return DrawTurned(box, turns, [](const PdfRect& upright) {
        // The ellipse has its centre on the bottom edge and only its upper half is drawn, so the
        // upright radius is the full height.
        const PdfPt radii{upright.Width() / 2, upright.Height()};
        // A larger arc gets more segments to stay smooth: a box of 200 by 100 gets 157.
        const int segments = static_cast<int>(std::clamp(std::max(radii.x, radii.y) * pi / 2 + 0.5, 24.0, 360.0));
        std::vector<PdfPt> points;
        AppendArcPoints(points, {CentreOf(upright).x, upright.y0}, radii, 0, pi, segments);
        return points;
    });
}

int ArcTurns(std::span<const PdfPt> points) {
    // An upright arc starts at its right end, so the way from end to start points to 0 degrees;
    // after one turn it points to 90. The list must not be empty.
    const PdfPt start = points.front(), end = points.back();
    return QuarterTurns(std::atan2(start.y - end.y, start.x - end.x) * 180 / pi);
}

int ResizeCursorIndex(double dx, double dy, double rotation) {
    if (std::abs(dx) < 1e-6 && std::abs(dy) < 1e-6) return 3;
    double angle = std::fmod(std::atan2(dy, dx) * 180 / pi + rotation, 180);
    if (angle < 0) angle += 180;
    // Opposite directions share an index. Adding 22.5 centres the ranges on multiples of 45: 45
    // degrees gives 1, and 170 gives 192.5 / 45, which is cut to 4 and wraps to 0.
    return static_cast<int>((angle + 22.5) / 45) % 4;
}

}  // namespace rireriredor::tools
