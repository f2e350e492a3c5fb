/*
 * Appends closed shapes to a path through MoveTo, LineTo, CurveTo and Close, so a shape is nothing
 * but more segments behind those already there. Round parts are cubic curves, one for each quarter
 * turn. End walks the same segments backwards.
 */
#include "platform/base/vector_path.h"

#include <algorithm>

namespace base {
namespace {

constexpr double kReach = 0.5522847498;  // of the control points, for a quarter of a circle

}  // namespace

void VectorPath::AddEllipse(double x, double y, double width, double height) {
    // A box of 100 by 50 at 0, 0 has its centre at 50, 25 and kx of about 27.6.
    const double rx = width / 2, ry = height / 2, cx = x + rx, cy = y + ry, kx = kReach * rx, ky = kReach * ry;
    MoveTo(cx + rx, cy);
    CurveTo(cx + rx, cy + ky, cx + kx, cy + ry, cx, cy + ry);
    CurveTo(cx - kx, cy + ry, cx - rx, cy + ky, cx - rx, cy);
    CurveTo(cx - rx, cy - ky, cx - kx, cy - ry, cx, cy - ry);
    CurveTo(cx + kx, cy - ry, cx + rx, cy - ky, cx + rx, cy);
    Close();
}

void VectorPath::AddRectangle(double x, double y, double width, double height, double radius) {
    // The radius is cut to half the shorter side: 20 by 10 with a radius of 8 gets 5, so that
    // opposite corners meet but never overlap.
    const double r = std::min({radius, width / 2, height / 2}), right = x + width, bottom = y + height;
    if (r <= 0) {
        MoveTo(x, y);
        LineTo(right, y);
        LineTo(right, bottom);
        LineTo(x, bottom);
        return Close();
    }
    // From the corner of the box to the control point: about 4.5 for a radius of 10.
    const double rest = r * (1 - kReach);
    MoveTo(x, y + r);
    CurveTo(x, y + rest, x + rest, y, x + r, y);
    LineTo(right - r, y);
    CurveTo(right - rest, y, right, y + rest, right, y + r);
    LineTo(right, bottom - r);
    CurveTo(right, bottom - rest, right - rest, bottom, right - r, bottom);
    LineTo(x + r, bottom);
    CurveTo(x + rest, bottom, x, bottom - rest, x, bottom - r);
    Close();
}

VectorPath::Point VectorPath::End() const {
    // Close has no point of its own and is passed over. An empty path gives 0, 0.
    for (auto segment = segments_.rbegin(); segment != segments_.rend(); ++segment) {
        if (segment->step != Step::Close) return segment->points[segment->step == Step::Curve ? 2 : 0];
    }
    return {};
}

}  // namespace base
