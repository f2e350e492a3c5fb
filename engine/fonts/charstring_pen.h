#pragma once

#include <initializer_list>

#include "engine/api/geometry.h"
#include "platform/base/system_fonts.h"

namespace tavro {

// Draws what charstrings say: steps from the current point. Contours without a line or curve are left out.
class CharstringPen {
  public:
    CharstringPen(const Matrix& matrix, base::GlyphOutline& outline) : matrix_(matrix), outline_(outline) {}

    double x = 0, y = 0;

    void Move(double dx, double dy) {
        Step(dx, dy);
        open_ = false;
    }
    void Close() { open_ = false; }
    void Line(double dx, double dy) {
        Begin();
        outline_.verbs.push_back(base::OutlineVerb::Line);
        Step(dx, dy);
        AddPoint();
    }
    // Each control point from the one before it.
    void Curve(double dx1, double dy1, double dx2, double dy2, double dx3, double dy3) {
        Begin();
        outline_.verbs.push_back(base::OutlineVerb::Cubic);
        for (const Point& d : {Point{dx1, dy1}, Point{dx2, dy2}, Point{dx3, dy3}}) {
            Step(d.x, d.y);
            AddPoint();
        }
    }

  private:
    void Step(double dx, double dy) {
        x += dx;
        y += dy;
    }
    void Begin() {
        if (open_) return;
        open_ = true;
        outline_.verbs.push_back(base::OutlineVerb::Move);
        AddPoint();
    }
    void AddPoint() {
        const Point p = matrix_.Apply(Point{x, y});
        outline_.points.push_back(p.x);
        outline_.points.push_back(p.y);
    }

    const Matrix matrix_;
    base::GlyphOutline& outline_;
    bool open_ = false;
};

// An accented letter that is put together from two others, by their codes in the standard encoding.
struct AccentedGlyph {
    int baseCode = 0, accentCode = 0;
    double accentX = 0, accentY = 0;  // where the accent's origin lies
};

}  // namespace tavro
