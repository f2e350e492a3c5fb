/*
 * Tells serifs from the ink of a few letters. HasSerifs encodes a letter, decodes it back to a
 * glyph and fetches its outline, which EdgesOf flattens to straight edges. InkAt then adds up how
 * much of a level line they enclose, once just above the baseline and once a quarter em up. A
 * letter that is much wider at its foot votes for serifs, and the votes decide.
 */
#include "engine/fonts/serifs.h"

#include <algorithm>
#include <cmath>

namespace tavro {
namespace {

// Straight edges of a glyph, curves as a few of them.
std::vector<std::pair<Point, Point>> EdgesOf(const base::GlyphOutline& outline) {
    constexpr int kParts = 4;
    std::vector<std::pair<Point, Point>> edges;
    Point start, at;
    size_t next = 0;
    const auto take = [&] {
        next += 2;
        return Point{outline.points[next - 2], outline.points[next - 1]};
    };
    const auto lineTo = [&](Point to) {
        edges.emplace_back(at, to);
        at = to;
    };
    for (const base::OutlineVerb verb : outline.verbs) {
        if (verb == base::OutlineVerb::Move) {
            // A contour is closed when the next one begins, and the last after the loop. Without
            // that edge InkAt could meet a way in with no way out.
            if (next > 0) lineTo(start);
            start = at = take();
        } else if (verb == base::OutlineVerb::Line) {
            lineTo(take());
        } else {
            const Point from = at, one = take(), two = verb == base::OutlineVerb::Cubic ? take() : one, to = take();
            for (int i = 1; i <= kParts; ++i) {
                const double t = static_cast<double>(i) / kParts, u = 1 - t;
                const auto curve = [&](double a, double b, double c, double d) {
                    return verb == base::OutlineVerb::Cubic
                               ? u * u * u * a + 3 * u * u * t * b + 3 * u * t * t * c + t * t * t * d
                               : u * u * a + 2 * u * t * b + t * t * d;
                };
                lineTo({curve(from.x, one.x, two.x, to.x), curve(from.y, one.y, two.y, to.y)});
            }
        }
    }
    if (next > 0) lineTo(start);
    return edges;
}

// How much of a level line lies within the glyph.
double InkAt(const std::vector<std::pair<Point, Point>>& edges, double y) {
    std::vector<std::pair<double, int>> crossings;
    for (const auto& [from, to] : edges) {
        // An end right on the line counts as below it, so a stroke through a corner there is
        // crossed once. Level edges drop out here too, before the division by their height.
        if ((from.y <= y) == (to.y <= y)) continue;
        crossings.emplace_back(from.x + (y - from.y) / (to.y - from.y) * (to.x - from.x), to.y > from.y ? 1 : -1);
    }
    std::ranges::sort(crossings);
    double ink = 0;
    for (size_t i = 0, winding = 0; i + 1 < crossings.size(); ++i) {
        // A falling edge adds -1 as a wrapped unsigned number, which still lowers the sum by one.
        // Overlapping contours count once, since any sum but zero is ink.
        winding += static_cast<size_t>(crossings[i].second);
        if (winding != 0) ink += crossings[i + 1].first - crossings[i].first;
    }
    return ink;
}

}  // namespace

bool HasSerifs(const PageFont& font) {
    // Letters that stand on upright stems
    constexpr std::u16string_view kLetters = u"nmhlriIHTfkpqNMKFP";
    constexpr double kFoot = 0.02, kStem = 0.25, kWider = 1.45;  // of the size; how much wider a stem with serifs ends
    int with = 0, without = 0;
    for (const char16_t letter : kLetters) {
        std::string bytes;
        std::vector<TextCode> codes;
        base::GlyphOutline outline;
        if (!font.Encode({&letter, 1}, bytes)) continue;
        font.Decode(bytes, codes);
        if (codes.size() != 1 || !font.Outline(codes[0], outline) || outline.verbs.empty()) continue;
        const auto edges = EdgesOf(outline);
        const double stem = InkAt(edges, kStem);
        // A stem 0.08 wide has to spread beyond 0.116 at its foot. With two stems both sums
        // double, so the ratio still holds.
        if (stem > 0) ++(InkAt(edges, kFoot) > kWider * stem ? with : without);
    }
    // More than a third of the votes suffices: 6 against 11 gives true (12 > 11), 5 against 12
    // does not. With no letter measured the answer is false.
    return 2 * with > without;  // slanted small letters end in a curve
}

}  // namespace tavro
