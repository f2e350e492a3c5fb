/*
 * Computes the outlines of line endings and cloudy borders as plain points and Bezier pieces, and
 * decides which way is up along a line. Both cloud functions settle a radius and counter-clockwise
 * corners, then hand them to Scallops, which spreads circle centres along the edges and joins the
 * outer arcs between neighbouring crossings. Nothing is kept between calls, and an empty figure
 * means that there is nothing to draw.
 */
#include "engine/api/annotation_figures.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace tavro {
namespace {

// Slack for rounding, used for lengths, angles and counts alike.
constexpr double kTiny = 1e-9;
// Shared by ReadableAngle and LeadsUp, so that both take the same lines for upright.
constexpr double kUnsteadyHand = 5;           // degrees
// Must stay below 2, or neighbouring circles no longer cross and CloudValleyDepth takes the root
// of a negative number.
constexpr double kScallopSpacing = 15 / 8.9;  // in radii
// Far more than go around any page. A hostile outline gets larger scallops, and at fewer corners, instead of millions.
constexpr double kMaxScallops = 20000;

double ScallopRadius(int32_t intensity) {
    return intensity == 1 ? 4.45 : intensity == 2 ? 8.9 : 0;
}

double Distance(Point a, Point b) {
    return std::hypot(b.x - a.x, b.y - a.y);
}

// Where the circles around two neighbours cross, on the outer side.
Point Valley(Point from, Point to, double radius) {
    // Half the gap is capped at the radius, which keeps the root real. The offset goes to the
    // right of the way from one centre to the next, which is outside on a counter-clockwise
    // outline: (0, 0) to (15, 0) with radius 8.9 gives about (7.5, -4.79).
    const double distance = Distance(from, to);
    if (distance < kTiny) return {from.x + radius, from.y};
    const double half = std::min(radius, distance / 2), out = std::sqrt(radius * radius - half * half) / distance;
    return {(from.x + to.x) / 2 + (to.y - from.y) * out, (from.y + to.y) / 2 - (to.x - from.x) * out};
}

void AddScallop(CloudPath& cloud, Point centre, double radius, Point from, Point to) {
    constexpr double kQuarter = std::numbers::pi / 2;
    const double start = std::atan2(from.y - centre.y, from.x - centre.x);
    // The arc must run counter-clockwise, so a difference that is not positive gets full turns
    // added: from 170 to -170 degrees is -340, which becomes 20.
    double sweep = std::atan2(to.y - centre.y, to.x - centre.x) - start;
    while (sweep <= kTiny) sweep += 4 * kQuarter;
    const double pieces = std::max(1.0, std::ceil(sweep / kQuarter - kTiny));
    // The usual handle length for a circular arc; a quarter turn gives about 0.552 radii.
    const double step = sweep / pieces, handle = 4.0 / 3 * std::tan(step / 4) * radius;
    const auto at = [&](double angle, double along) {
        const double c = std::cos(angle), s = std::sin(angle);
        return Point{centre.x + radius * c - along * s, centre.y + radius * s + along * c};
    };
    for (double i = 0; i < pieces; ++i) {
        const double angle = start + i * step;
        cloud.segments.push_back({at(angle, handle), at(angle + step, -handle), at(angle + step, 0)});
    }
}

// `corners` run counter-clockwise.
CloudPath Scallops(std::span<const Point> corners, double radius) {
    double perimeter = 0;
    for (size_t i = 0; i < corners.size(); ++i) perimeter += Distance(corners[i], corners[(i + 1) % corners.size()]);
    // Must come before the loops below, since an infinite edge would give an endless count of
    // centres.
    if (!std::isfinite(perimeter)) return {};
    // At radius 8.9 the centres are 15 apart, so a perimeter above 300000 enlarges the scallops;
    // 600000 gives a radius of 17.8.
    radius = std::max(radius, perimeter / kMaxScallops / kScallopSpacing);

    std::vector<Point> centres;
    for (size_t i = 0; i < corners.size(); ++i) {
        const Point from = corners[i], to = corners[(i + 1) % corners.size()];
        // Rounding up only moves centres closer: an edge of 100 at radius 8.9 gets 7, about 14.3
        // apart. An edge without length gets none, so repeated corners do no harm.
        const double count = std::ceil(Distance(from, to) / (radius * kScallopSpacing) - kTiny);
        for (double k = 0; k < count; ++k) {
            centres.push_back({from.x + (to.x - from.x) * k / count, from.y + (to.y - from.y) * k / count});
        }
    }
    if (centres.size() <= 2) return {};
    CloudPath cloud{Valley(centres.back(), centres.front(), radius), {}};
    Point before = cloud.start;
    for (size_t i = 0; i < centres.size(); ++i) {
        const Point behind = Valley(centres[i], centres[(i + 1) % centres.size()], radius);
        AddScallop(cloud, centres[i], radius, before, behind);
        before = behind;
    }
    // Replaces the computed end, which may differ by rounding, so that the curve closes exactly.
    cloud.segments.back().end = cloud.start;
    return cloud;
}

}  // namespace

double LineEndingSize(double lineWidth) {
    return std::max(4.5 * lineWidth, 6.0);
}

LineEndingFigure LineEndingAt(Point tip, Point outward, int32_t ending, double size) {
    // Figures are laid out along `outward` and to its left. An arrow of size 6 at (0, 0) pointing
    // to (1, 0) has its wings at (-6, 3) and (-6, -3).
    const double half = size / 2, cos30 = std::numbers::sqrt3 / 2;
    const auto at = [&](double out, double left) {  // in halves of the size
        return Point{tip.x + half * (out * outward.x - left * outward.y),
                     tip.y + half * (out * outward.y + left * outward.x)};
    };
    switch (ending) {
        case kEndingButt:
            return {{at(0, 1), at(0, -1)}};
        case kEndingSlash:
            return {{at(0.5, cos30), at(-0.5, -cos30)}};
        case kEndingCircle:
            return {{{tip.x - half, tip.y - half}, {tip.x + half, tip.y + half}}, true, true};
        case kEndingOpenArrow:
        case kEndingClosedArrow:
            return {{at(-2, 1), tip, at(-2, -1)}, false, ending == kEndingClosedArrow};
        case kEndingROpenArrow:
        case kEndingRClosedArrow:
            return {{at(2, 1), tip, at(2, -1)}, false, ending == kEndingRClosedArrow};
        case kEndingDiamond:
            return {{at(-1, 0), at(0, 1), at(1, 0), at(0, -1)}, false, true};
        case kEndingSquare:
            return {{at(-1, 1), at(1, 1), at(1, -1), at(-1, -1)}, false, true};
        default:
            return {};
    }
}

double ReadableAngle(double angle) {
    // The remainder lies from -90 to 90, so 170 becomes -10. Below -85 the line counts as upright
    // and is turned over: -88 becomes 92.
    const double readable = std::remainder(angle, 180);
    return readable < kUnsteadyHand - 90 ? readable + 180 : readable;
}

bool LeadsUp(Point across) {
    const double flat = std::hypot(across.x, across.y) * std::sin(kUnsteadyHand * std::numbers::pi / 180);
    return std::abs(across.y) > flat ? across.y > 0 : across.x > 0;
}

bool HasAreaToFill(int32_t ending) {
    // Asks the figure itself, so the answer cannot differ from what is drawn.
    return LineEndingAt({}, {1, 0}, ending, 1).isFilled;
}

CloudPath CloudScallops(double width, double height, int32_t intensity, double inset) {
    inset = std::max(inset, 0.0);
    // A quarter of the free height or width at most: 100 by 20 with inset 1 gives 4.5 instead of
    // 8.9, which leaves room between opposite centres.
    const double radius = std::min(ScallopRadius(intensity), (std::min(width, height) - 2 * inset) / 4);
    if (!(radius > 1e-6)) return {};
    const double near = inset + radius;
    const Point corners[] = {{near, near}, {width - near, near}, {width - near, height - near}, {near, height - near}};
    return Scallops(corners, radius);
}

double ScallopGrowth(double lineWidth) {
    constexpr double kUsualWidth = 2;
    return std::max(lineWidth / kUsualWidth, 1.0);
}

CloudPath CloudAround(std::span<const Point> polygon, int32_t intensity, double lineWidth) {
    const double radius = ScallopRadius(intensity) * ScallopGrowth(lineWidth);
    if (radius == 0) return {};
    std::vector<Point> corners;
    // Thins out huge outlines, since each edge with a length gets at least one scallop: 50000
    // points give a step of 3.
    const size_t step = polygon.size() / static_cast<size_t>(kMaxScallops) + 1;
    for (size_t i = 0; i < polygon.size(); i += step) corners.push_back(polygon[i]);
    double area = 0;
    for (size_t i = 0; i < corners.size(); ++i) {
        const Point next = corners[(i + 1) % corners.size()];
        area += corners[i].x * next.y - corners[i].y * next.x;
    }
    // The sum is twice the signed area, negative for a clockwise outline, whose scallops would
    // otherwise bulge inwards.
    if (area < 0) std::ranges::reverse(corners);
    return Scallops(corners, radius);
}

double CloudHeight(int32_t intensity) {
    // Leaves out ScallopGrowth, by which CloudAround enlarges the radius for thick lines.
    return ScallopRadius(intensity);
}

double CloudValleyDepth(int32_t intensity) {
    // Holds for centres at full spacing, about 4.11 at intensity 2; closer ones have shallower
    // valleys.
    return ScallopRadius(intensity) * (1 - std::sqrt(1 - kScallopSpacing * kScallopSpacing / 4));
}

}  // namespace tavro
