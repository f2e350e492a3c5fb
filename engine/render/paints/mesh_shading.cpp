/*
 * Paints mesh shadings into a bitmap: free-form and lattice triangles, and Coons and tensor
 * patches, which are cut into triangles as well. DrawMeshShading sets up a MeshReader, which takes
 * flags, points and colours bit by bit from the decoded stream, and a MeshPainter, which owns the
 * pixels. A loop for the shading's type moves vertices from one to the other. Reading past the end
 * makes the reader fail for good, and the painter has a budget of pixels and triangles, so the
 * loops test both. What was painted before either ran out is kept.
 */
#include <array>
#include <optional>
#include <tuple>

#include "engine/render/paints/shading_source.h"

namespace tavro {

namespace {

// Hostile meshes pile up triangles; this many times the area may be painted.
constexpr int64_t kMaxCoverage = 128;
// Counts triangles without area and those outside the bitmap too, which cost no pixels but do cost
// time.
constexpr int64_t kMaxTriangles = 8'000'000;

struct Vertex {
    Point at;
    std::array<double, 3> color{};  // red, green, blue from 0 to 255; with a function the share of its domain
};

// Reads from the highest bit of each byte down. IsValid() has to be asked before anything is read,
// because the read methods index Decode and divide by a field's largest value without checks of
// their own. The colours are kept by reference and must outlive the reader.
class MeshReader {
  public:
    MeshReader(const ObjectSource& source, const IPtr<IPdfStreamObj>& shading, const ShadingColors& colors)
        : colors_(colors),
          data_(source.GetDecodedStream(shading)),
          decode_(source.Numbers(source.ResolveKey(shading, "Decode"))) {
        // Anything too large becomes 33, one more than IsValid() accepts for a coordinate, so that
        // a huge number cannot be narrowed to an int that looks valid.
        const auto bits = [&](const char* key) {
            return static_cast<int>(std::clamp<int64_t>(source.IntKey(shading, key, 0), 0, 33));
        };
        coordinateBits_ = bits("BitsPerCoordinate");
        componentBits_ = bits("BitsPerComponent");
        flagBits_ = bits("BitsPerFlag");
        components_ = colors.HasFunction() ? 1 : colors.Components();
    }

    // Decode holds a pair for x, one for y and one for each component: 10 numbers for three
    // components, 6 with a function. At least one bit keeps the divisor in Decoded() from being 0.
    bool IsValid() const {
        return coordinateBits_ >= 1 && coordinateBits_ <= 32 && componentBits_ >= 1 && componentBits_ <= 16 &&
               components_ >= 1 && components_ <= ColorSpace::kMaxComponents &&
               decode_.size() >= 4 + 2 * static_cast<size_t>(components_);
    }
    // Records end on whole bytes, so this asks for at least one more byte. Whether that is enough
    // for a whole record shows only in Failed() after reading it.
    bool HasMore() const { return !failed_ && position_ + 8 <= data_.size() * 8; }
    bool Failed() const { return failed_; }
    double LowParameter() const { return decode_[4]; }
    double HighParameter() const { return decode_[5]; }

    int Flag() { return static_cast<int>(ReadMeshBits(flagBits_)) & 3; }
    Point ReadMeshPoint() {
        const double x = Decoded(coordinateBits_, 0);
        return {x, Decoded(coordinateBits_, 2)};
    }
    // With a function the parameter becomes its share of the range, which is how the ramp is
    // addressed: in a range from 2 to 6 the parameter 3 gives 0.25. A range without width gives 0
    // instead of a division by 0.
    std::array<double, 3> ReadMeshColor() {
        double values[ColorSpace::kMaxComponents];
        for (int i = 0; i < components_; ++i) values[i] = Decoded(componentBits_, 4 + 2 * static_cast<size_t>(i));
        if (colors_.HasFunction()) {
            const double range = HighParameter() - LowParameter();
            return {range != 0 ? (values[0] - LowParameter()) / range : 0, 0, 0};
        }
        const Pixel color = colors_.At({values, static_cast<size_t>(components_)});
        return {static_cast<double>(Channel(color, 0)), static_cast<double>(Channel(color, 1)),
                static_cast<double>(Channel(color, 2))};
    }
    void ToNextByte() { position_ = (position_ + 7) & ~uint64_t{7}; }

  private:
    // Joins bits from as many bytes as they touch. Twelve bits from position 4 of the bytes AB CD
    // take the low half of the first, B, then shift it up and add the whole second byte: BCD. When
    // too few bits are left the position stays, and this and each later read gives 0.
    uint64_t ReadMeshBits(int count) {
        if (position_ + static_cast<uint64_t>(count) > data_.size() * 8) failed_ = true;
        if (failed_) return 0;
        uint64_t value = 0;
        for (int left = count; left > 0;) {
            const int offset = static_cast<int>(position_ & 7), take = std::min(left, 8 - offset);
            const auto byte = static_cast<uint8_t>(data_[static_cast<size_t>(position_ >> 3)]);
            value = value << take | (static_cast<uint64_t>(byte) >> (8 - offset - take) & ((1u << take) - 1));
            position_ += static_cast<uint64_t>(take);
            left -= take;
        }
        return value;
    }
    // Raw 0 stands for the first number of the pair at `index`, and all bits set for the second.
    // With 8 bits and the pair -100 and 100, raw 51 is a share of 0.2 and gives -60.
    double Decoded(int bits, size_t index) {
        const double share = static_cast<double>(ReadMeshBits(bits)) / static_cast<double>((uint64_t{1} << bits) - 1);
        return decode_[index] + (decode_[index + 1] - decode_[index]) * share;
    }

    const ShadingColors& colors_;
    const std::string data_;
    const std::vector<double> decode_;
    int coordinateBits_ = 0, componentBits_ = 0, flagBits_ = 0, components_ = 0;
    uint64_t position_ = 0;
    bool failed_ = false;
};

class MeshPainter {
  public:
    MeshPainter(const IntRect& area, const Matrix& toPixels, const std::optional<ColorRamp>& ramp)
        : pixels(area, 0),
          toPixels_(toPixels),
          ramp_(ramp),
          pixelsLeft_(static_cast<int64_t>(pixels.pixels.size()) * kMaxCoverage) {}

    // Both counts only go down, so a spent painter stays spent, and triangles that still arrive
    // before a loop tests this paint nothing.
    bool IsSpent() const { return pixelsLeft_ < 0 || trianglesLeft_ < 0; }
    Point ToPixels(Point p) const { return toPixels_.Apply(p); }

    // Pixels whose centre lies inside; those on a shared edge belong to one of both triangles.
    void FillGouraudTriangle(const Vertex& a, const Vertex& b, const Vertex& c) {
        // Twice the area, negative for one direction of turning. Span() divides by the same value,
        // so the sign cancels and the corners may come in either direction.
        const double area = (b.at.x - a.at.x) * (c.at.y - a.at.y) - (c.at.x - a.at.x) * (b.at.y - a.at.y);
        // A finite area proves all six coordinates finite too, which the sort and the casts to int
        // below rely on.
        if (--trianglesLeft_ < 0 || !std::isfinite(area) || area == 0) return;
        const Vertex* v[3] = {&a, &b, &c};
        std::sort(v, v + 3, [](const Vertex* p, const Vertex* q) { return p->at.y < q->at.y; });
        const IntRect& box = pixels.box;
        // Starts at the first row whose centre reaches the smallest y and stops before the first
        // whose centre reaches the largest. From 1.5 to 3.5 that is rows 1 and 2; row 3, with its
        // centre at 3.5, is left to the next triangle. Columns follow the same rule.
        const int top = static_cast<int>(std::clamp(std::ceil(v[0]->at.y - 0.5), double(box.y0), double(box.y1)));
        const int bottom = static_cast<int>(std::clamp(std::ceil(v[2]->at.y - 0.5), double(box.y0), double(box.y1)));
        for (int y = top; y < bottom; ++y) {
            const double centre = y + 0.5;
            // No division by 0 here: the centre lies at or past p and before q. As the ends come
            // sorted by y, both triangles at a shared edge compute the very same x.
            const auto crossing = [&](const Vertex& p, const Vertex& q) {
                return p.at.x + (q.at.x - p.at.x) * (centre - p.at.y) / (q.at.y - p.at.y);
            };
            double left = crossing(*v[0], *v[2]);
            double right = centre < v[1]->at.y ? crossing(*v[0], *v[1]) : crossing(*v[1], *v[2]);
            if (left > right) std::swap(left, right);
            const int x0 = static_cast<int>(std::clamp(std::ceil(left - 0.5), double(box.x0), double(box.x1)));
            const int x1 = static_cast<int>(std::clamp(std::ceil(right - 0.5), double(box.x0), double(box.x1)));
            if (x0 >= x1) continue;
            if ((pixelsLeft_ -= x1 - x0) < 0) return;
            Span(a, b, c, area, x0, x1, y);
        }
    }

    // Has to be declared ahead of pixelsLeft_, whose starting value is taken from its size.
    Bitmap pixels;

  private:
    // Weighs the corners at the first pixel's centre, then only adds, since the values are linear
    // along a row. With a at (0, 0), b at (4, 0) and c at (0, 4), pixel (0, 0) takes 0.125 of b
    // and each step to the right 0.25 more; if b has 80 where the others have 0, row 0 goes 10,
    // 30, 50.
    void Span(const Vertex& a, const Vertex& b, const Vertex& c, double area, int x0, int x1, int y) {
        const double px = x0 + 0.5 - a.at.x, py = y + 0.5 - a.at.y;
        double ofB = (px * (c.at.y - a.at.y) - (c.at.x - a.at.x) * py) / area;
        double ofC = ((b.at.x - a.at.x) * py - px * (b.at.y - a.at.y)) / area;
        const double stepB = (c.at.y - a.at.y) / area, stepC = -(b.at.y - a.at.y) / area;
        std::array<double, 3> color, step;
        for (size_t i = 0; i < 3; ++i) {
            color[i] = a.color[i] + ofB * (b.color[i] - a.color[i]) + ofC * (c.color[i] - a.color[i]);
            step[i] = stepB * (b.color[i] - a.color[i]) + stepC * (c.color[i] - a.color[i]);
        }
        Pixel* row = pixels.At(x0, y);
        for (int x = x0; x < x1; ++x, ++row) {
            if (ramp_) {
                *row = ramp_->At(color[0]);
            } else {
                const auto channel = [&](size_t i) {
                    // The added steps can drift past the ends, and converting a negative double to
                    // unsigned is undefined.
                    return static_cast<uint32_t>(std::clamp(color[i], 0.0, 255.0) + 0.5);
                };
                *row = OpaquePixel(channel(0), channel(1), channel(2));
            }
            for (size_t i = 0; i < 3; ++i) color[i] += step[i];
        }
    }

    const Matrix toPixels_;
    const std::optional<ColorRamp>& ramp_;
    int64_t pixelsLeft_;
    int64_t trianglesLeft_ = kMaxTriangles;
};

// The calls follow the order of the stream. A flag, where there is one, must have been read
// before, as the padding comes after flag, point and colour together.
Vertex ReadVertex(MeshReader& reader, const MeshPainter& painter) {
    Vertex vertex;
    vertex.at = painter.ToPixels(reader.ReadMeshPoint());
    vertex.color = reader.ReadMeshColor();
    reader.ToNextByte();
    return vertex;
}

// A vertex with flag 0 brings two more, whose own flags are read only to get past them. After the
// triangle A B C a vertex D gives B C D with flag 1, and A C D with 2 or 3. One that wants to go
// on before there is a triangle is read and dropped.
void DrawFreeFormMesh(MeshReader& reader, MeshPainter& painter) {
    Vertex a, b, c;
    bool hasTriangle = false;
    while (reader.HasMore() && !painter.IsSpent()) {
        const int flag = reader.Flag();
        const Vertex next = ReadVertex(reader, painter);
        if (flag == 0) {
            a = next;
            reader.Flag();
            b = ReadVertex(reader, painter);
            reader.Flag();
            c = ReadVertex(reader, painter);
            hasTriangle = true;
        } else if (hasTriangle) {  // goes on from the side b-c or a-c
            if (flag == 1) a = b;
            b = c;
            c = next;
        }
        // Tested before painting, so that a vertex cut off by the end of the stream is not drawn
        // from zeros.
        if (reader.Failed()) return;
        if (hasTriangle) painter.FillGouraudTriangle(a, b, c);
    }
}

// Keeps just two rows and joins them with two triangles for each cell. The first row only becomes
// `above`.
void DrawLatticeMesh(MeshReader& reader, MeshPainter& painter, int64_t perRow) {
    if (perRow < 2 || perRow > 1'000'000) return;
    std::vector<Vertex> above, row;
    while (reader.HasMore() && !painter.IsSpent()) {
        row.clear();
        for (int64_t i = 0; i < perRow; ++i) {
            row.push_back(ReadVertex(reader, painter));
            // Tested for each vertex, so that a short stream with a large perRow cannot make the
            // row grow long.
            if (reader.Failed()) return;
        }
        for (size_t i = 0; !above.empty() && i + 1 < row.size(); ++i) {
            painter.FillGouraudTriangle(above[i], above[i + 1], row[i]);
            painter.FillGouraudTriangle(above[i + 1], row[i + 1], row[i]);
        }
        std::swap(above, row);
    }
}

// The colours belong to the corners, which are points 0, 3, 6 and 9.
struct Patch {
    std::array<Point, 16> points;  // in the order of the stream
    std::array<std::array<double, 3>, 4> colors;
};

std::array<double, 4> BezierWeights(double t) {
    const double s = 1 - t;
    return {s * s * s, 3 * s * s * t, 3 * s * t * t, t * t * t};
}

// Into how many straight pieces a curve of so many pixels is cut.
int PiecesFor(double size) {
    // 10 pixels give 3 pieces, 100 give 25, and anything above 252 gives 64, which limits a patch
    // to 8192 triangles.
    return static_cast<int>(std::clamp(std::ceil(size / 4), 1.0, 64.0));
}

// One side of a patch. Its pieces depend on nothing but its curve, not even on the end that it begins with, so that the
// patch at its other side meets it everywhere.
class PatchSide {
  public:
    int pieces = 1;

    // Two patches may list a shared side from opposite ends. Turning the curve into one agreed
    // direction makes both do the same sums in the same order, and so get equal points to the last
    // bit.
    PatchSide(Point a, Point b, Point c, Point d)
        : points_{a, b, c, d}, isTurned_(std::tuple(d.x, d.y, c.x, c.y) < std::tuple(a.x, a.y, b.x, b.y)) {
        if (isTurned_) std::ranges::reverse(points_);
        double length = 0;
        for (size_t i = 0; i < 3; ++i)
            length += std::hypot(points_[i + 1].x - points_[i].x, points_[i + 1].y - points_[i].y);
        pieces = PiecesFor(length);
    }

    // The end of a piece, from 0.
    Point At(int piece) const {
        // The caller still counts from its own first point: in a turned side of 5 pieces, end 1 is
        // computed as 4.
        const auto weights = BezierWeights(static_cast<double>(isTurned_ ? pieces - piece : piece) / pieces);
        Point at;
        for (size_t i = 0; i < 4; ++i) {
            at.x += points_[i].x * weights[i];
            at.y += points_[i].y * weights[i];
        }
        return at;
    }

  private:
    std::array<Point, 4> points_;
    const bool isTurned_;
};

void DrawPatch(const Patch& patch, bool isTensor, MeshPainter& painter) {
    // Where the points of the stream stand in the grid of 4 x 4 control points.
    static constexpr struct {
        int row, column;
    } kPlaces[16] = {{0, 0}, {0, 1}, {0, 2}, {0, 3}, {1, 3}, {2, 3}, {3, 3}, {3, 2},
                     {3, 1}, {3, 0}, {2, 0}, {1, 0}, {1, 1}, {1, 2}, {2, 2}, {2, 1}};
    Point p[4][4];
    for (size_t i = 0; i < 16; ++i) p[kPlaces[i].row][kPlaces[i].column] = painter.ToPixels(patch.points[i]);
    if (!isTensor) {  // the inner points that make a Coons patch
        // Reads border points only. The weights add up to 9, so an even grid stays even: with
        // columns at x 0, 3, 6 and 9, inner(1, 1) gets (18 - 18 + 36 - 9) / 9 = 3.
        const auto inner = [&](int r, int c) {
            const int nearR = r == 1 ? 0 : 3, farR = 3 - nearR, nearC = c == 1 ? 0 : 3, farC = 3 - nearC;
            const auto mix = [&](double Point::*v) {
                return (-4 * (p[nearR][nearC].*v) + 6 * (p[nearR][c].*v + p[r][nearC].*v) -
                        2 * (p[nearR][farC].*v + p[farR][nearC].*v) + 3 * (p[farR][c].*v + p[r][farC].*v) -
                        p[farR][farC].*v) /
                       9;
            };
            return Point{mix(&Point::x), mix(&Point::y)};
        };
        const Point inside[4] = {inner(1, 1), inner(1, 2), inner(2, 1), inner(2, 2)};
        p[1][1] = inside[0], p[1][2] = inside[1], p[2][1] = inside[2], p[2][2] = inside[3];
    }
    Rect box{p[0][0].x, p[0][0].y, p[0][0].x, p[0][0].y};
    for (const auto& row : p) {
        for (const Point& q : row) box = box.United({q.x, q.y, q.x, q.y});
    }
    const double size = std::max(box.Width(), box.Height());
    // The surface lies within its control points, so nothing of it can be seen when their box
    // misses the bitmap.
    if (!std::isfinite(size) || box.Intersected(painter.pixels.box.ToRect()).IsEmpty()) return;
    const PatchSide first(p[0][0], p[0][1], p[0][2], p[0][3]), last(p[3][0], p[3][1], p[3][2], p[3][3]),
        left(p[0][0], p[1][0], p[2][0], p[3][0]), right(p[0][3], p[1][3], p[2][3], p[3][3]);
    // No coarser than any side, so that toSide() reaches each of a side's points.
    const int pieces = std::max({PiecesFor(size), first.pieces, last.pieces, left.pieces, right.pieces});
    std::vector<Vertex> above, row;
    for (int i = 0; i <= pieces && !painter.IsSpent(); ++i) {
        row.clear();
        for (int j = 0; j <= pieces; ++j) {
            double u = static_cast<double>(i) / pieces, v = static_cast<double>(j) / pieces;
            Vertex vertex;
            // Between the ends of a side's pieces there are no points, but some of them several times.
            const auto toSide = [&](const PatchSide& side, double& along) {
                // With 10 steps and a side of 4 pieces the points are 0 0 1 1 2 2 2 3 3 4 4.
                // Triangles between equal points have no area and are skipped. `along` moves too,
                // so that the colour fits the point.
                const int piece = static_cast<int>(std::lround(along * side.pieces));
                along = static_cast<double>(piece) / side.pieces;
                vertex.at = side.At(piece);
            };
            if (i == 0 || i == pieces) {
                toSide(i == 0 ? first : last, v);
            } else if (j == 0 || j == pieces) {
                toSide(j == 0 ? left : right, u);
            } else {
                const auto wu = BezierWeights(u), wv = BezierWeights(v);
                for (size_t r = 0; r < 4; ++r) {
                    for (size_t c = 0; c < 4; ++c) {
                        vertex.at.x += p[r][c].x * wu[r] * wv[c];
                        vertex.at.y += p[r][c].y * wu[r] * wv[c];
                    }
                }
            }
            for (size_t k = 0; k < 3; ++k) {
                vertex.color[k] = patch.colors[0][k] * (1 - u) * (1 - v) + patch.colors[1][k] * (1 - u) * v +
                                  patch.colors[2][k] * u * v + patch.colors[3][k] * u * (1 - v);
            }
            row.push_back(vertex);
        }
        for (size_t j = 0; !above.empty() && j + 1 < row.size(); ++j) {
            painter.FillGouraudTriangle(above[j], above[j + 1], row[j]);
            painter.FillGouraudTriangle(above[j + 1], row[j + 1], row[j]);
        }
        std::swap(above, row);
    }
}

void DrawPatchMesh(MeshReader& reader, MeshPainter& painter, bool isTensor) {
    Patch patch{};
    bool hasPatch = false;
    const size_t pointCount = isTensor ? 16 : 12;
    while (reader.HasMore() && !painter.IsSpent()) {
        const auto flag = static_cast<size_t>(reader.Flag());
        size_t known = 0;
        if (flag > 0) {  // one side of the patch before is the first side of this one
            if (!hasPatch) return;
            // A copy, because points are replaced while they are still needed: with flag 3 the new
            // points 0 to 3 are the old 9, 10, 11 and 0. The two colours are then the old 3 and 0.
            const Patch before = patch;
            for (size_t i = 0; i < 4; ++i) patch.points[i] = before.points[(flag * 3 + i) % 12];
            patch.colors[0] = before.colors[flag];
            patch.colors[1] = before.colors[(flag + 1) % 4];
            known = 4;
        }
        for (size_t i = known; i < pointCount; ++i) patch.points[i] = reader.ReadMeshPoint();
        for (size_t i = known / 2; i < 4; ++i) patch.colors[i] = reader.ReadMeshColor();
        reader.ToNextByte();
        if (reader.Failed()) return;
        hasPatch = true;
        DrawPatch(patch, isTensor, painter);
    }
}

}  // namespace

// Gives an empty bitmap when the bit counts, the components or Decode do not fit, or when the area
// is empty. Types other than 4 and 5 are read as patches, with 16 points for type 7 and 12
// otherwise.
Bitmap DrawMeshShading(const ObjectSource& source, const IPtr<IPdfStreamObj>& shading, const ShadingInfo& info,
                       const Matrix& toPixels, const IntRect& area) {
    MeshReader reader(source, shading, info.colors);
    if (!reader.IsValid() || area.IsEmpty()) return {};
    MeshPainter painter(area, toPixels, info.colorTable);
    switch (info.shadingType) {
        case 4:
            DrawFreeFormMesh(reader, painter);
            break;
        case 5:
            DrawLatticeMesh(reader, painter, source.IntKey(shading, "VerticesPerRow", 0));
            break;
        default:
            DrawPatchMesh(reader, painter, info.shadingType == 7);
            break;
    }
    // A member of a local is not moved by itself; without this all pixels would be copied.
    return std::move(painter.pixels);
}

}  // namespace tavro
