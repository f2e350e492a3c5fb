/*
 * Turns drawn paths into the fixed-point outlines that the rasterizer reads. A Path gathers verbs
 * and points from rectangles, glyphs and other paths. Flatten maps them to pixels and cuts curves
 * into lines in a PolygonList, and AppendOutline moves those to a frame's corner, rounds them to
 * 1/256 pixel and splits them into chains. Verbs and points are read in step, so a verb must come
 * with exactly the points that belong to it. Flatten and AppendOutline add to their results
 * without clearing them.
 */
#include "engine/render/raster/path.h"

#include <limits>

namespace tavro {

namespace {

// How far a curve may leave its lines, in pixels.
constexpr double kTolerance = 0.05;
// Limits a curve that is not halved further, such as one flattened with `kAnywhere`, outside of
// which nothing finite lies.
constexpr double kMaxPieces = 500;
// From so many pieces on, only what is to be seen of a curve needs them.
constexpr double kFewPieces = 64;
constexpr int kMostHalvings = 40;
// Where one path has so many points already, nobody sees how round its other curves are.
constexpr size_t kManyPoints = 2'000'000;
constexpr double kRoughPieces = 4;

// How far points may lie, in pixels from the corner of an outline's frame: 2^31 / 256, with room for sums.
constexpr double kFar = 2'000'000;

// Into how many pieces a curve is cut, by its four points: a whole number from 1.
double PieceCount(const std::array<Point, 4>& curve) {
    const auto& [a, b, c, d] = curve;
    const auto squaredBend = [](Point p, Point q, Point r) {
        const double x = p.x - 2 * q.x + r.x, y = p.y - 2 * q.y + r.y;
        return x * x + y * y;
    };
    // The second differences of the four points bound the gap between curve and lines, which
    // shrinks with the square of the count; hence the outer root. A bend of 60 pixels gives
    // sqrt(15 * 60) = 30, so 31 pieces.
    const double count = std::sqrt(0.75 / kTolerance * std::sqrt(std::max(squaredBend(a, b, c), squaredBend(b, c, d))));
    // A NaN would otherwise reach the cast to int in DivideCurve. One piece means no inner points.
    return std::isfinite(count) ? std::floor(count) + 1 : 1;
}

bool Holds(const Rect& outer, const Rect& inner) {
    return inner.x0 >= outer.x0 && inner.y0 >= outer.y0 && inner.x1 <= outer.x1 && inner.y1 <= outer.y1;
}

bool AreApart(const Rect& a, const Rect& b) {
    return a.x1 < b.x0 || a.x0 > b.x1 || a.y1 < b.y0 || a.y0 > b.y1;
}

// Adds the points between the ends of a curve. What lies wholly on one side of `seen` is a straight line: it encloses
// the same part of it.
template <class Add>
void DivideCurve(const std::array<Point, 4>& curve, const Rect& seen, double mostPieces, int halvings, const Add& add) {
    const auto& [a, b, c, d] = curve;
    const double count = PieceCount(curve);
    // A first call with few pieces needs no bounds: `halvings` and `count` alone decide both tests
    // below.
    const Rect box = halvings || count > kFewPieces ? BoundsOf(curve) : seen;
    // A part out of sight adds nothing, and the halving points around it join up as a line. The
    // depth limit ends the recursion for parts that stay too curved.
    if (halvings == kMostHalvings || (halvings && AreApart(box, seen))) return;
    if (count > kFewPieces && !Holds(seen, box)) {
        // Repeated midpoints split the curve at t = 0.5 without changing its course. Second
        // differences fall to a quarter or less, so about 200 pieces become twice 100, then four
        // times 50, which are cut directly. `half` is added between the two calls to keep the
        // points in order.
        const auto middle = [](Point p, Point q) { return Point{(p.x + q.x) / 2, (p.y + q.y) / 2}; };
        const Point ab = middle(a, b), bc = middle(b, c), cd = middle(c, d), abc = middle(ab, bc), bcd = middle(bc, cd);
        const Point half = middle(abc, bcd);
        DivideCurve({a, ab, abc, half}, seen, mostPieces, halvings + 1, add);
        add(half);
        DivideCurve({half, bcd, cd, d}, seen, mostPieces, halvings + 1, add);
        return;
    }
    const int pieces = static_cast<int>(std::min(count, mostPieces));
    const double step = 1.0 / pieces;
    // Both ends are left out: the caller has the start already and adds the end itself.
    for (int i = 1; i < pieces; ++i) {
        const double t = i * step, s = 1 - t;
        const double ka = s * s * s, kb = 3 * s * s * t, kc = 3 * s * t * t, kd = t * t * t;
        add({ka * a.x + kb * b.x + kc * c.x + kd * d.x, ka * a.y + kb * b.y + kc * c.y + kd * d.y});
    }
}

bool IsNear(Point p) {
    return std::abs(p.x) <= kFar && std::abs(p.y) <= kFar;
}

Outline::Vertex ToFixed(Point p) {
    // For -0.6 units, adding 0.5 gives -0.1, which a bare cast would turn into 0; lifted, it is
    // cut down to -1. Points within kFar stay below 2^30 units, so the sum fits an int32_t.
    constexpr int32_t kLift = 1 << 30;  // above 0, cutting off the fraction rounds down
    return {static_cast<int32_t>(p.x * 256 + (kLift + 0.5)) - kLift,
            static_cast<int32_t>(p.y * 256 + (kLift + 0.5)) - kLift};
}

// An edge that leads farther than the rasterizer counts keeps its course up to the limit, and follows the limit from
// there.
void AppendFarEdge(Point from, Point to, std::vector<Outline::Vertex>& vertices) {
    const auto append = [&](Point p) {
        // A NaN fails the comparison and lands on -kFar, so ToFixed can still cast it.
        const auto limit = [](double v) { return v > -kFar ? std::min(v, kFar) : -kFar; };
        vertices.push_back(ToFixed({limit(p.x), limit(p.y)}));
    };
    std::vector<double> crossings;
    for (const auto axis : {&Point::x, &Point::y}) {
        for (const double limit : {-kFar, kFar}) {
            // An edge parallel to the limit divides by 0, and the infinity or NaN then fails the
            // test for t.
            const double t = (limit - from.*axis) / (to.*axis - from.*axis);
            if (t > 0 && t < 1) crossings.push_back(t);
        }
    }
    std::ranges::sort(crossings);
    // `from` was added by the edge before. From (1'000'000, 0) to (4'000'000, 300) the limit is
    // met at t = 1/3, which adds (2'000'000, 100) and then (2'000'000, 300).
    for (const double t : crossings) append({from.x + (to.x - from.x) * t, from.y + (to.y - from.y) * t});
    append(to);
}

}  // namespace

void Path::AddRect(const Rect& r, const Matrix& m) {
    MoveTo(m.Apply(Point{r.x0, r.y0}));
    LineTo(m.Apply(Point{r.x1, r.y0}));
    LineTo(m.Apply(Point{r.x1, r.y1}));
    LineTo(m.Apply(Point{r.x0, r.y1}));
    Close();
}

void Path::Append(const Path& other, const Matrix& m) {
    verbs.insert(verbs.end(), other.verbs.begin(), other.verbs.end());
    // `other` must not be this path, since the vectors grow while those of `other` are read.
    for (const Point& p : other.points) points.push_back(m.Apply(p));
}

void Path::Append(const base::GlyphOutline& outline, const Matrix& m) {
    const double* next = outline.points.data();
    const auto take = [&] {
        const Point p{next[0], next[1]};
        next += 2;
        return m.Apply(p);
    };
    bool open = false;
    Point current;
    for (base::OutlineVerb verb : outline.verbs) {
        switch (verb) {
            case base::OutlineVerb::Move:
                // No verb here closes a contour, so a Move closes the one before it and the end
                // closes the last.
                if (open) Close();
                open = true;
                MoveTo(current = take());
                break;
            case base::OutlineVerb::Line:
                LineTo(current = take());
                break;
            case base::OutlineVerb::Quad: {
                // Points are taken before the call because the order in which arguments are
                // evaluated is not fixed.
                const Point q = take(), end = take();
                // The cubic's controls lie two thirds of the way from each end to the quadratic's
                // control: (0, 0), (3, 6), (6, 0) gives (2, 4) and (4, 4).
                CurveTo({current.x + (q.x - current.x) * 2 / 3, current.y + (q.y - current.y) * 2 / 3},
                        {end.x + (q.x - end.x) * 2 / 3, end.y + (q.y - end.y) * 2 / 3}, end);
                current = end;
                break;
            }
            case base::OutlineVerb::Cubic: {
                const Point a = take(), b = take();
                CurveTo(a, b, current = take());
                break;
            }
        }
    }
    if (open) Close();
}

bool Path::IsRect(Rect& rect) const {
    if (points.size() < 4 || points.size() > 5 || verbs.size() < 4 || verbs.size() > 6) return false;
    for (size_t i = 0; i < verbs.size(); ++i) {
        // Beyond the points only Close may follow. Four corners pass without it too, and a fifth
        // point must equal the first exactly. `rect` is written only on success.
        const Verb expected = i == 0 ? Verb::Move : i < points.size() ? Verb::Line : Verb::Close;
        if (verbs[i] != expected) return false;
    }
    if (points.size() == 5 && points[4] != points[0]) return false;
    const Point* p = points.data();
    const auto same = [](double a, double b) { return std::abs(a - b) < 1e-3; };
    const bool flatFirst = same(p[0].y, p[1].y) && same(p[1].x, p[2].x) && same(p[2].y, p[3].y) && same(p[3].x, p[0].x);
    const bool steepFirst =
        same(p[0].x, p[1].x) && same(p[1].y, p[2].y) && same(p[2].x, p[3].x) && same(p[3].y, p[0].y);
    if (!flatFirst && !steepFirst) return false;
    rect = Rect{p[0].x, p[0].y, p[2].x, p[2].y}.Normalised();
    return true;
}

void PolygonList::EndContour(bool closed) {
    const uint32_t first = contours.empty() ? 0 : contours.back().end;
    // Without new points nothing is ended, so a Close followed by a Move makes one contour, and
    // AppendOutline can rely on a last point in each.
    if (points.size() > first) contours.push_back({static_cast<uint32_t>(points.size()), closed});
}

Rect BoundsOf(std::span<const Point> points) {
    constexpr double kInfinity = std::numeric_limits<double>::infinity();
    Rect box{kInfinity, kInfinity, -kInfinity, -kInfinity};
    for (const Point& p : points) {
        box.x0 = std::min(box.x0, p.x);
        box.y0 = std::min(box.y0, p.y);
        box.x1 = std::max(box.x1, p.x);
        box.y1 = std::max(box.y1, p.y);
    }
    return points.empty() ? Rect{} : box;
}

void AppendOutline(const PolygonList& shape, const IntRect& frame, Outline& outline) {
    constexpr uint32_t kChainEdges = 24;
    const auto point = [&, x = double(frame.x0), y = double(frame.y0)](uint32_t i) {
        return Point{shape.points[i].x - x, shape.points[i].y - y};
    };
    std::vector<Outline::Vertex>& vertices = outline.vertices;
    uint32_t next = 0;
    for (const PolygonList::Contour& contour : shape.contours) {
        const auto start = static_cast<uint32_t>(vertices.size());
        // The first edge leads from the last point to the first, which closes the contour whatever
        // its `closed` says.
        for (Point from = point(contour.end - 1); next < contour.end; ++next) {
            const Point to = point(next);
            IsNear(from) && IsNear(to) ? vertices.push_back(ToFixed(to)) : AppendFarEdge(from, to, vertices);
            from = to;
        }
        const auto end = static_cast<uint32_t>(vertices.size());
        // The first vertex is repeated so that edge i always runs from vertex i to i + 1. 50 edges
        // make chains of 24, 24 and 2, which share their border vertices.
        vertices.push_back(vertices[start]);
        for (uint32_t first = start; first < end; first += kChainEdges) {
            Outline::Chain chain{first, std::min(first + kChainEdges, end), INT32_MAX, INT32_MIN};
            for (uint32_t i = first; i <= chain.last; ++i) {
                chain.top = std::min(chain.top, vertices[i].y);
                chain.bottom = std::max(chain.bottom, vertices[i].y);
            }
            outline.chains.push_back(chain);
        }
    }
}

void Flatten(const Path& path, const Matrix& m, const Rect& seen, PolygonList& result, bool forStroke) {
    const Point* next = path.points.data();
    Point current, start;
    const auto add = [&](Point p, bool smooth = false) {
        // A dropped point leaves `current` at the last one added, where the next curve then
        // starts.
        if (!std::isfinite(p.x) || !std::isfinite(p.y)) return;
        result.points.push_back(p);
        if (forStroke) result.smooth.push_back(smooth);
        current = p;
    };
    bool closedBefore = false;
    for (Path::Verb verb : path.verbs) {
        // Drawing goes on at the start of a contour that was closed.
        if (closedBefore && (verb == Path::Verb::Line || verb == Path::Verb::Cubic)) add(start);
        closedBefore = false;
        switch (verb) {
            case Path::Verb::Move:
                result.EndContour(false);
                add(start = m.Apply(*next++));
                break;
            case Path::Verb::Line:
                add(m.Apply(*next++));
                break;
            case Path::Verb::Cubic: {
                const Point end = m.Apply(next[2]);
                const double most = result.points.size() < kManyPoints ? kMaxPieces : kRoughPieces;
                DivideCurve({current, m.Apply(next[0]), m.Apply(next[1]), end}, seen, most, 0,
                            [&](Point p) { add(p, true); });
                next += 3;
                // The end is not marked smooth, as a corner may follow.
                add(end);
                break;
            }
            case Path::Verb::Close:
                result.EndContour(true);
                closedBefore = true;
                break;
        }
    }
    result.EndContour(false);
}

}  // namespace tavro
