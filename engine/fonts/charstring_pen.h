#pragma once

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <optional>

#include "engine/api/geometry.h"
#include "engine/fonts/encoding/glyph_encodings.h"
#include "engine/fonts/font_program.h"

namespace tavro {

// Draws what charstrings say: steps from the current point. Contours without a line or curve are left out.
class CharstringPen {
  public:
    CharstringPen(const Matrix& matrix, base::GlyphOutline& outline, Point origin = {})
        : x(origin.x), y(origin.y), matrix_(matrix), outline_(outline) {}

    double x, y;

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
    // Draws a curve. Each control point is given from the one before it.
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
    double baseCode = 0, accentCode = 0;
    Point accentOrigin;
};

// The glyph of such a code; -1 when the font has none.
inline int32_t GlyphIndexForCode(const FontProgram& font, double code) {
    if (!(code >= 0 && code <= 255)) return -1;
    return font.GlyphByName(NamesOfEncoding(NamedEncoding::Standard)[static_cast<size_t>(std::nearbyint(code))]);
}

// What a charstring says besides its outline.
struct CharstringGlyph {
    double width = 0;
    std::optional<AccentedGlyph> accented;
};

// Fills the outline with a glyph and, for an accented letter, with its two parts. `draw(glyph, origin)` runs one
// charstring into that outline. False when there is no such glyph.
template <class Draw>
bool BuildSeacGlyph(const FontProgram& font, uint32_t glyph, base::GlyphOutline& outline, Draw draw) {
    outline.verbs.clear();
    outline.points.clear();
    if (glyph >= font.GlyphCount()) return false;
    const std::optional<AccentedGlyph> parts = draw(glyph, Point{}).accented;
    if (!parts) return true;
    const int32_t letter = GlyphIndexForCode(font, parts->baseCode);
    const int32_t accent = GlyphIndexForCode(font, parts->accentCode);
    if (letter >= 0) draw(static_cast<uint32_t>(letter), Point{});
    if (accent >= 0) draw(static_cast<uint32_t>(accent), parts->accentOrigin);
    return true;
}

}  // namespace tavro
