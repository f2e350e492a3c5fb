#include <array>

#include "engine/annots/appearance/canvas.h"

namespace tavro {
namespace {

constexpr int32_t kBlack = 0, kYellow = 0x00FFFF;

// A piece of a line of text, whichever way that runs.
struct Quad {
    Point bottomLeft, bottomRight, topLeft, topRight;

    // A point of the quadrilateral, by shares of its length and its height.
    Point At(double along, double up) const {
        const auto between = [](Point a, Point b, double share) {
            return Point{a.x + (b.x - a.x) * share, a.y + (b.y - a.y) * share};
        };
        return between(between(bottomLeft, bottomRight, along), between(topLeft, topRight, along), up);
    }
    double Length() const { return std::hypot(bottomRight.x - bottomLeft.x, bottomRight.y - bottomLeft.y); }
    double Height() const { return std::hypot(topLeft.x - bottomLeft.x, topLeft.y - bottomLeft.y); }
};

std::vector<Quad> Quads(AppearanceCanvas& canvas) {
    const std::vector<Point> p = canvas.Points("QuadPoints");
    std::vector<Quad> quads;
    for (size_t i = 0; i + 4 <= p.size(); i += 4) {
        // Nearly all files give /QuadPoints as the top edge and then the bottom edge; the standard goes around from the
        // bottom.
        const bool goesAround =
            (p[i + 1].x - p[i].x) * (p[i + 3].x - p[i + 2].x) + (p[i + 1].y - p[i].y) * (p[i + 3].y - p[i + 2].y) < 0;
        quads.push_back(goesAround ? Quad{p[i], p[i + 1], p[i + 3], p[i + 2]}
                                   : Quad{p[i + 2], p[i + 3], p[i], p[i + 1]});
    }
    const Rect r = AnnotInnerRect(canvas.source, canvas.dict);
    if (quads.empty()) quads.push_back({{r.x0, r.y0}, {r.x1, r.y0}, {r.x0, r.y1}, {r.x1, r.y1}});
    std::erase_if(quads, [](const Quad& quad) { return !(quad.Length() > 0 && quad.Height() > 0); });
    for (const Quad& quad : quads) {
        constexpr double kNegligible = 1.0 / 20;
        const Rect box = BoxAround(std::array{quad.bottomLeft, quad.bottomRight, quad.topLeft, quad.topRight});
        canvas.MakeRoom(box);
        canvas.Cover(Grown(box, -kNegligible * std::min(box.Width(), box.Height())));
    }
    return quads;
}

// Gives no quadrilaterals when the annotation has no colour.
std::vector<Quad> BeginMark(AppearanceCanvas& canvas, bool stroking, int32_t usualColor) {
    canvas.content.text = canvas.Color("C", stroking, usualColor);
    return canvas.content.text.empty() ? std::vector<Quad>() : Quads(canvas);
}

void DrawStraightLines(AppearanceCanvas& canvas, double level, double thickness) {  // shares of the height
    for (const Quad& quad : BeginMark(canvas, true, kBlack)) {
        canvas.content({quad.Height() * thickness}, "w");
        canvas.Lines({quad.At(0, level), quad.At(1, level)});
        canvas.content({}, "S");
    }
}

}  // namespace

// All quadrilaterals are one path, so that the highlight is no darker where lines overlap.
void DrawHighlight(AppearanceCanvas& canvas) {
    const std::vector<Quad> quads = BeginMark(canvas, false, kYellow);
    for (const Quad& quad : quads) canvas.Lines({quad.topLeft, quad.topRight, quad.bottomRight, quad.bottomLeft});
    if (!quads.empty()) canvas.content({}, "f");
}

void DrawUnderline(AppearanceCanvas& canvas) {
    DrawStraightLines(canvas, 0.15, 1.0 / 16);
}

void DrawStrikeOut(AppearanceCanvas& canvas) {
    DrawStraightLines(canvas, 0.444, 1.0 / 18);
}

void DrawSquiggly(AppearanceCanvas& canvas) {
    constexpr double kLow = 0.02, kHigh = 0.157, kMostSteps = 2000;
    for (const Quad& quad : BeginMark(canvas, true, kBlack)) {
        const double step = std::max(quad.Height() / 8 / quad.Length(), 1 / kMostSteps);
        std::vector<Point> wave{quad.At(0, kLow)};
        for (double along = 0; along < 1 - 1e-9;) {
            along = std::min(along + step, 1.0);
            wave.push_back(quad.At(along, wave.size() % 2 ? kHigh : kLow));
        }
        canvas.content({1}, "J")({1}, "j")({std::max(quad.Height() * 0.02, 0.35)}, "w");
        canvas.Lines(wave);
        canvas.content({}, "S");
    }
}

// A frame around what is to go.
void DrawRedactionMark(AppearanceCanvas& canvas) {
    constexpr int32_t kRed = 0x0000FF;
    for (const Quad& quad : BeginMark(canvas, true, kRed)) {
        const double side = std::min(0.5 / quad.Length(), 0.5), up = std::min(0.5 / quad.Height(), 0.5);
        canvas.content({1}, "w");
        canvas.Lines({quad.At(side, up), quad.At(1 - side, up), quad.At(1 - side, 1 - up), quad.At(side, 1 - up)});
        canvas.content({}, "s");
    }
}

}  // namespace tavro
