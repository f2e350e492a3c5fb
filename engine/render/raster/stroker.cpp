#include "engine/render/raster/stroker.h"

#include <numbers>
#include <span>

namespace tavro {

namespace {

constexpr double kPi = std::numbers::pi;
constexpr double kFaintest = 0.5;  // pixels that a line is wide at least
// More dashes than these would not be told apart: the line is drawn solid.
constexpr double kMaxDashes = 50'000;         // of one contour
constexpr size_t kMaxDashPoints = 1'000'000;  // in the outline of a whole path

Point operator+(Point a, Point b) {
    return {a.x + b.x, a.y + b.y};
}
Point operator-(Point a, Point b) {
    return {a.x - b.x, a.y - b.y};
}
Point operator*(Point a, double k) {
    return {a.x * k, a.y * k};
}
double Cross(Point a, Point b) {
    return a.x * b.y - a.y * b.x;
}
double Dot(Point a, Point b) {
    return a.x * b.x + a.y * b.y;
}
double Length(Point a) {
    return std::sqrt(Dot(a, a));
}

struct Vertex {
    Point at;
    bool smooth = false;
    Point normal{};     // of the edge that leaves here, half a line width long
    double length = 0;  // of that edge
};

// Walks around a line and writes its outline.
class OutlineWriter {
  public:
    OutlineWriter(const StrokeStyle& style, double halfWidth, double pixelsPerUnit, const Matrix& toPixels,
                  PolygonList& result)
        : style_(style), half_(halfWidth), toPixels_(toPixels), result_(result) {
        // The longest arc whose chord stays within a thirtieth of a pixel.
        const double radius = std::max(halfWidth * pixelsPerUnit, 0.1);
        arcStep_ = std::clamp(std::sqrt(8 * 0.03 / radius), 0.05, kPi / 2);
    }

    void Write(std::vector<Vertex>& line, bool closed) {
        RemoveDoubles(line, closed);
        if (line.size() < 2) {
            if (!line.empty()) WriteDot(line[0].at);
            return;
        }
        const size_t edges = closed ? line.size() : line.size() - 1;
        for (size_t i = 0; i < edges; ++i) {
            const Point along = line[(i + 1) % line.size()].at - line[i].at;
            line[i].length = Length(along);
            line[i].normal = Point{along.y, -along.x} * (half_ / line[i].length);
        }
        if (closed) {
            for (size_t i = 0; i < edges; ++i) Join(line[i], line[(i + edges - 1) % edges], line[i], 1);
            result_.EndContour(true);
            for (size_t i = edges; i-- > 0;) Join(line[i], line[i], line[(i + edges - 1) % edges], -1);
        } else {
            Cap(line[0].at, line[0].normal * -1);
            for (size_t i = 1; i < edges; ++i) Join(line[i], line[i - 1], line[i], 1);
            Cap(line[edges].at, line[edges - 1].normal);
            for (size_t i = edges - 1; i > 0; --i) Join(line[i], line[i], line[i - 1], -1);
        }
        result_.EndContour(true);
    }

  private:
    void Add(Point p) { result_.points.push_back(toPixels_.Apply(p)); }

    void RemoveDoubles(std::vector<Vertex>& line, bool closed) const {
        const double tiny = half_ * 1e-3 + 1e-9;
        size_t kept = 0;
        for (const Vertex& v : line) {
            if (kept && Length(v.at - line[kept - 1].at) < tiny) continue;
            line[kept++] = v;
        }
        while (closed && kept > 1 && Length(line[kept - 1].at - line[0].at) < tiny) --kept;
        line.resize(kept);
    }

    // A line without length shows only through round caps: square ones would not know which way to lie (ISO 32000-2,
    // 8.5.3.2).
    void WriteDot(Point at) {
        if (style_.cap != LineCap::Round) return;
        Cap(at, {0, half_});
        Cap(at, {0, -half_});
        result_.EndContour(true);
    }

    // Draws the cap of a line, from at + normal around its end to at - normal.
    void Cap(Point at, Point normal) {
        const Point ahead{-normal.y, normal.x};
        switch (style_.cap) {
            case LineCap::Butt:
                Add(at + normal);
                Add(at - normal);
                break;
            case LineCap::Square:
                Add(at + normal + ahead);
                Add(at - normal + ahead);
                break;
            case LineCap::Round:
                Arc(at, normal, kPi);
                break;
        }
    }

    void Arc(Point centre, Point from, double angle) {
        const int steps = std::max(1, static_cast<int>(std::ceil(std::abs(angle) / arcStep_)));
        const double c = std::cos(angle / steps), s = std::sin(angle / steps);
        for (int i = 0; i <= steps; ++i, from = {from.x * c - from.y * s, from.x * s + from.y * c}) Add(centre + from);
    }

    // One side of a corner: `before` and `after` are the edges in the direction of walking, `side` -1 on the way back.
    void Join(const Vertex& corner, const Vertex& before, const Vertex& after, double side) {
        const Point a = before.normal * side, b = after.normal * side;
        const double turn = Cross(a, b), cosine = Dot(a, b) / (half_ * half_);
        const Point p = corner.at;
        if (std::abs(turn) < 1e-9 * half_ * half_ && cosine > 0) return Add(p + b);
        // The corner of both offset edges lies on the bisector.
        const Point miter = p + (a + b) * (1 / (1 + cosine));
        if (turn < 0) {  // the inner side
            // Both offset edges have to be long enough to meet, with room for the next corner.
            const double reach = 2 * half_ * std::sqrt(std::max(0.0, (1 - cosine) / (1 + cosine)));
            if (reach < before.length && reach < after.length) return Add(miter);
            Add(p + a);
            Add(p);
            return Add(p + b);
        }
        if (corner.smooth && cosine > 0.98) return Add(miter);
        const LineJoin join = corner.smooth ? LineJoin::Round : style_.join;
        if (join == LineJoin::Round) return Arc(p, a, std::atan2(std::abs(turn), Dot(a, b)));
        // Miter length over line width is 1 / sin(half the angle between the edges).
        if (join == LineJoin::Miter && 2 <= style_.miterLimit * style_.miterLimit * (1 + cosine)) return Add(miter);
        Add(p + a);
        Add(p + b);
    }

    const StrokeStyle& style_;
    const double half_;
    const Matrix toPixels_;
    PolygonList& result_;
    double arcStep_;
};

// The part of an edge that lies within the box, as distances from its start.
std::pair<double, double> SeenPart(Point from, Point to, const Rect& box) {
    double first = 0, last = 1;
    const auto cut = [&](double start, double way, double low, double high) {
        if (way == 0) {
            if (start < low || start > high) last = 0;
            return;
        }
        first = std::max(first, ((way > 0 ? low : high) - start) / way);
        last = std::min(last, ((way > 0 ? high : low) - start) / way);
    };
    cut(from.x, to.x - from.x, box.x0, box.x1);
    cut(from.y, to.y - from.y, box.y0, box.y1);
    const double length = Length(to - from);
    return first < last ? std::pair(first * length, last * length) : std::pair(0.0, 0.0);
}

// Cuts a line into its dashes; those outside `seen` may be left out.
template <class Write>
void Dash(const std::vector<Vertex>& line, bool closed, const StrokeStyle& style, double unit, const Rect& seen,
          Write&& write) {
    std::vector<double> dashes = style.dashes;
    if (dashes.size() % 2) dashes.insert(dashes.end(), style.dashes.begin(), style.dashes.end());
    double period = 0;
    for (double& d : dashes) period += d = std::max(d, 0.0) * unit;
    // Dots are dashes without length. They need a trace of it, since square caps have a direction.
    const double trace = style.width * unit * 0.002;
    for (size_t i = 0; i < dashes.size(); i += 2) {
        if (dashes[i] > 0 || dashes[i + 1] <= trace) continue;
        dashes[i] = trace;
        dashes[i + 1] -= trace;
    }
    double total = 0;
    const size_t edges = closed ? line.size() : line.size() - 1;
    double longest = 0;
    for (size_t i = 0; i < edges; ++i) {
        const Point from = line[i].at, to = line[(i + 1) % line.size()].at;
        const auto [first, last] = SeenPart(from, to, seen);
        total += last - first;
        longest = std::max(longest, Length(to - from));
    }
    constexpr double kMaxPeriods = 1e12;  // beyond it a dash is lost in rounding
    if (!(longest / period < kMaxPeriods) || total / period * static_cast<double>(dashes.size() / 2) > kMaxDashes) {
        std::vector<Vertex> whole = line;
        return write(whole, closed);
    }

    size_t index = 0;
    double phase = std::fmod(style.dashPhase * unit, period);
    if (phase < 0) phase += period;
    while (phase >= dashes[index]) {
        phase -= dashes[index];
        index = (index + 1) % dashes.size();
    }
    double left = dashes[index] - phase;
    const bool startsOn = index % 2 == 0;
    bool on = startsOn;
    std::vector<Vertex> piece, firstPiece;
    bool isFirst = true;
    if (on) piece.push_back({line[0].at});
    const auto finish = [&] {
        // The dash that a closed line begins with goes on from the one that it ends with.
        if (isFirst && closed && startsOn) {
            firstPiece = std::move(piece);
        } else {
            write(piece, false);
        }
        isFirst = false;
        piece.clear();
    };
    for (size_t i = 0; i < edges; ++i) {
        const Vertex from = line[i], to = line[(i + 1) % line.size()];
        const double length = Length(to.at - from.at);
        const auto [firstSeen, lastSeen] = SeenPart(from.at, to.at, seen);
        double done = 0;
        while (length - done > left) {
            if (!on) {
                const double unseen = (done > lastSeen ? length : firstSeen) - done - left;
                done += std::max(0.0, std::floor(unseen / period) - 1) * period;
            }
            done += left;
            const Point cut = from.at + (to.at - from.at) * (done / length);
            if (on) {
                piece.push_back({cut});
                finish();
            } else {
                piece.assign(1, {cut});
            }
            on = !on;
            index = (index + 1) % dashes.size();
            left = dashes[index];
        }
        left -= length - done;
        if (on) piece.push_back(to);
    }
    if (on && isFirst && closed && startsOn) {
        piece.pop_back();
        return write(piece, true);
    }
    if (on && !firstPiece.empty()) {
        piece.insert(piece.end(), firstPiece.begin(), firstPiece.end());
        firstPiece.clear();
    }
    if (on && !piece.empty()) write(piece, false);
    if (!firstPiece.empty()) write(firstPiece, false);
}

bool IsSimilarity(const Matrix& m) {
    const double size = std::abs(m.a) + std::abs(m.b) + std::abs(m.c) + std::abs(m.d);
    const bool turned = std::abs(m.a - m.d) + std::abs(m.b + m.c) < 1e-3 * size;
    const bool mirrored = std::abs(m.a + m.d) + std::abs(m.b - m.c) < 1e-3 * size;
    return turned || mirrored;
}

bool AreClose(double a, double b) {
    return std::abs(a - b) < 0.02;
}

// Rules and table borders stand sharp when their edges lie on pixel borders. False for lines that go another way.
bool AlignToPixels(std::span<Point> points, double width) {
    if (points.size() < 2) return false;
    Rect box{points[0].x, points[0].y, points[0].x, points[0].y};
    for (size_t i = 1; i < points.size(); ++i) {
        if (!AreClose(points[i].x, points[i - 1].x) && !AreClose(points[i].y, points[i - 1].y)) return false;
        box = box.United({points[i].x, points[i].y, points[i].x, points[i].y});
    }
    // A box without room between its lines would only grow.
    if (points.size() > 2 && std::min(box.Width(), box.Height()) < 2 * std::max(width, 1.0)) return false;
    const bool isOdd = std::lround(width) % 2 != 0;
    const auto align = [&](double v) { return isOdd ? std::floor(v) + 0.5 : std::round(v); };
    // A single line keeps its length; what is nearly one coordinate becomes exactly one.
    const bool keepsX = points.size() == 2 && !AreClose(points[0].x, points[1].x);
    const bool keepsY = points.size() == 2 && !AreClose(points[0].y, points[1].y);
    const Point start = points[0], alignedStart{align(start.x), align(start.y)};
    Point before = start, alignedBefore = alignedStart;
    for (Point& p : points) {
        const auto place = [&](double Point::*axis) {
            if (AreClose(p.*axis, before.*axis)) return alignedBefore.*axis;
            return AreClose(p.*axis, start.*axis) ? alignedStart.*axis : align(p.*axis);
        };
        const Point aligned{place(&Point::x), place(&Point::y)};
        before = p;
        alignedBefore = aligned;
        if (!keepsX) p.x = aligned.x;
        if (!keepsY) p.y = aligned.y;
    }
    return true;
}

// Puts a line where it looks best and returns its width.
double FitToPixels(std::span<Point> points, double width, LineFit fit) {
    constexpr double kWidestAligned = 4;
    // A rule thinner than a pixel is a little paler than one that fills it, so that hatching does not turn black.
    constexpr double kFaintestRule = 0.7;
    if (width <= 0) width = 1;
    if (fit == LineFit::Exact || width >= kWidestAligned) return width;
    if (fit != LineFit::Crisp || !AlignToPixels(points, std::max(width, 1.0))) return std::max(width, kFaintest);
    return width < 1 ? std::max(width, kFaintestRule) : std::round(width);
}

}  // namespace

void StrokePath(const Path& path, const StrokeStyle& style, const Matrix& userToPixels, const IntRect& seen,
                PolygonList& result, LineFit fit) {
    const Matrix& m = userToPixels;
    const double scale = std::max(std::hypot(m.a, m.b), std::hypot(m.c, m.d));
    const double pixelWidth = style.width * scale;
    if (!std::isfinite(pixelWidth)) return;
    // The pen is round in user space. Where that is a circle on the page too, and for hairlines, pixels are simpler.
    const bool isHairline = pixelWidth <= 1 && (style.dashes.empty() || pixelWidth == 0);
    const bool inPixels = isHairline || IsSimilarity(m) || !m.IsInvertible();
    const Matrix toPixels = inPixels ? Matrix() : userToPixels, toPen = toPixels.Inverted();
    const double reach = std::max(pixelWidth, 1.0) * std::max(style.miterLimit, 2.0);
    const Rect reached{seen.x0 - reach, seen.y0 - reach, seen.x1 + reach, seen.y1 + reach};
    const Rect near = toPen.Apply(reached);
    PolygonList lines;
    // Where a dash begins depends on the length of all that comes before it.
    Flatten(path, {}, style.dashes.empty() ? reached : kAnywhere, lines, true);

    std::vector<Vertex> line;
    uint32_t first = 0;
    for (const PolygonList::Contour& contour : lines.contours) {
        const std::span points(lines.points.data() + first, contour.end - first);
        const double width = inPixels ? FitToPixels(points, pixelWidth, fit) : std::max(style.width, kFaintest / scale);
        line.clear();
        for (uint32_t i = first; i < contour.end; ++i) line.push_back({toPen.Apply(lines.points[i]), lines.smooth[i]});
        first = contour.end;
        if (line.size() < 2 && !contour.closed) continue;  // "m" alone draws nothing
        OutlineWriter writer(style, width / 2, inPixels ? 1 : scale, toPixels, result);
        if (style.dashes.empty() || line.size() < 2 || result.points.size() > kMaxDashPoints) {
            writer.Write(line, contour.closed && line.size() > 1);
        } else {
            Dash(line, contour.closed, style, inPixels ? m.MeanScale() : 1, near,
                 [&](std::vector<Vertex>& dash, bool closed) { writer.Write(dash, closed); });
        }
    }
}

}  // namespace tavro
