/*
 * Builds paint sources for shadings, which then deliver their pixels row by row. MakeShadingSource
 * lets MakeUnboxed pick a source by the shading's type and wraps it in a clipping one if there is
 * a /BBox. Colours come from ShadingColors, which applies functions and colour space; where there
 * is one parameter, a ColorRamp samples them beforehand. Both sit in a cached ShadingInfo, whose
 * ownership the axial, radial and function sources share. Meshes are painted at once into a
 * bitmap, from which rows are copied later.
 */
#include "engine/render/paints/shading_source.h"

#include <limits>

#include "engine/render/raster/wide_vectors.h"

namespace tavro {

namespace {

// Where the parameter of a shading along one line has a colour.
struct Extent {
    // Counted along the shading from 0 to 1, whatever the function's domain is, since the ramp
    // already spans that.
    double first = 0, last = 1;

    // A t that is not a number compares false and so counts as outside, which the radial shading
    // relies on. The single & avoids a branch.
    bool Holds(double t) const { return (t >= first) & (t <= last); }
    bool IsEndless() const { return std::isinf(first) && std::isinf(last); }
};

Extent ReadExtend(const ObjectSource& source, const IPtr<IPdfDict>& shading) {
    constexpr double kEndless = std::numeric_limits<double>::infinity();
    const IPtr<IPdfArray> extend = source.ResolveKeyArray(shading, "Extend");
    // A missing array, or an entry that is not a boolean, leaves that end closed.
    const auto goesOn = [&](uint32_t end) { return extend && GetBoolOr(source.Resolve(extend->Get(end)), false); };
    return {goesOn(0) ? -kEndless : 0, goesOn(1) ? kEndless : 1};
}

// indexOf(i) gives a pixel's place in the ramp, or kOutside. It works without branches, and so on several at once.
constexpr int kOutside = -1;
// Works in two passes and keeps the places in the pixels themselves in between, so that it needs
// no memory of its own: first the arithmetic for all of them, then the look-up.
template <class IndexOf>
void FillFromRamp(const ColorRamp& ramp, Pixel background, int count, Pixel* pixels, IndexOf indexOf) {
    Vectorised([=, table = ramp.Table()] {
        for (int i = 0; i < count; ++i) pixels[i] = static_cast<Pixel>(indexOf(i));
        for (int i = 0; i < count; ++i)
            pixels[i] = pixels[i] == static_cast<Pixel>(kOutside) ? background : table[pixels[i]];
    });
}

// A shading along a line, from (x0, y0) to (x1, y1) in shading space.
class AxialSource : public PaintSource {
  public:
    // The dot product with the axis, divided by the axis' squared length, is 0 at its start and 1
    // at its end. With an identity matrix an axis from (0, 0) to (200, 0) gives perX_ = 200 /
    // 40000 = 0.005, so that t is 0.5 at x = 100.
    AxialSource(const std::vector<double>& coords, Extent extend, std::shared_ptr<const ColorRamp> ramp,
                Pixel background, const Matrix& toPixels)
        : ramp_(std::move(ramp)), extend_(extend), background_(background) {
        const Matrix inverse = toPixels.Inverted();
        const double dx = coords[2] - coords[0], dy = coords[3] - coords[1];
        const double length = dx * dx + dy * dy;
        if (length > 0) {  // the position along the axis is linear in x and y
            perX_ = (inverse.a * dx + inverse.b * dy) / length;
            perY_ = (inverse.c * dx + inverse.d * dy) / length;
            start_ = ((inverse.e - coords[0]) * dx + (inverse.f - coords[1]) * dy) / length;
        }
    }
    void Row(int x, int y, int count, Pixel* pixels) const override {
        const double first = start_ + perX_ * (x + 0.5) + perY_ * (y + 0.5);
        const auto indexOf = [first, step = perX_, extend = extend_](int i) {
            const double t = first + step * i;
            // kOutside has all bits set, so it overrides whatever place IndexOf() gives.
            return ColorRamp::IndexOf(t) | (extend.Holds(t) ? 0 : kOutside);
        };
        // t runs in one direction along a row, so equal places at both ends mean one colour
        // throughout. Rows that cross the axis at a right angle take this short way wherever they
        // lie within the extent.
        const bool isOneColor = indexOf(0) != kOutside && indexOf(0) == indexOf(count - 1);
        if (isOneColor) return FillRow(pixels, static_cast<size_t>(count), ramp_->At(first));
        FillFromRamp(*ramp_, background_, count, pixels, indexOf);
    }
    // A background fills what the extent leaves out. Without one both ends have to go on, and the
    // coefficients have to be finite, since a t that is not a number paints nothing.
    bool IsOpaque() const override {
        return background_ || (extend_.IsEndless() && std::isfinite(start_ + perX_ + perY_));
    }

  private:
    std::shared_ptr<const ColorRamp> ramp_;
    Extent extend_;
    Pixel background_;
    double start_ = 0, perX_ = 0, perY_ = 0;
};

// A shading between two circles.
class RadialSource : public PaintSource {
  public:
    RadialSource(const std::vector<double>& coords, Extent extend, std::shared_ptr<const ColorRamp> ramp,
                 Pixel background, const Matrix& toPixels)
        : ramp_(std::move(ramp)),
          extend_(extend),
          background_(background),
          toCentred_(toPixels.Inverted() * Matrix::Translate(-coords[0], -coords[1])),
          way_{coords[3] - coords[0], coords[4] - coords[1]},
          radius_(coords[2]),
          growth_(coords[5] - coords[2]) {
        // No circle has a negative radius.
        if (growth_ > 0) extend_.first = std::max(extend_.first, -radius_ / growth_);
        // The radius at t is radius_ + t * growth_, which reaches 0 at -radius_ / growth_. From
        // radius 30 to 10 the growth is -20, so an endless extent stops at 1.5. A growing circle
        // is cut at its beginning in the same way.
        if (growth_ < 0) extend_.last = std::min(extend_.last, -radius_ / growth_);
        // No t is both at least 1 and at most 0, so this extent holds nothing.
        if (growth_ == 0 && radius_ < 0) extend_ = {1, 0};
    }

    // The circle with parameter t goes through a point when a t^2 - 2 b t + c = 0.
    void Row(int x, int y, int count, Pixel* pixels) const override {
        // The equation is |p - t * way|^2 = (radius + t * growth)^2 sorted by powers of t. Hence b
        // is p * way + radius * growth and c is |p|^2 - radius^2. When the centres move less than
        // the radius grows or shrinks, a is negative.
        const double a = way_.x * way_.x + way_.y * way_.y - growth_ * growth_;
        const auto fill = [&](auto solve) {
            const auto indexOf = [=, m = toCentred_, way = way_, radius = radius_, growth = growth_,
                                  extend = extend_](int i) {
                const Point p = m.Apply(Point{x + i + 0.5, y + 0.5});
                const auto [earlier, later] =
                    solve(p.x * way.x + p.y * way.y + radius * growth, p.x * p.x + p.y * p.y - radius * radius);
                const double t = extend.Holds(later) ? later : earlier;  // later circles lie above earlier ones
                return ColorRamp::IndexOf(t) | (extend.Holds(t) ? 0 : kOutside);
            };
            FillFromRamp(*ramp_, background_, count, pixels, indexOf);
        };
        // Here the square term vanishes and 2 b t = c leaves a single circle, where the general
        // solution would divide by almost 0. Two equal circles round one centre come here as well;
        // their b is 0, and nothing is painted.
        if (std::abs(a) <= 1e-9 * growth_ * growth_) {
            return fill([](double b, double c) {
                const double t = b != 0 ? c / (2 * b) : NAN;
                return std::pair(t, t);
            });
        }
        // The absolute value keeps the smaller t first even when a is negative. For radii 0 and 10
        // round one centre a is -100; a point 5 away has b = 0 and c = 25, so the spread is 50 /
        // 100 and t is -0.5 or 0.5, of which the later one is tried first.
        fill([a, inverse = 1 / a](double b, double c) {
            const double spread = std::sqrt(b * b - a * c) * std::abs(inverse);  // no number where no circle passes
            return std::pair(b * inverse - spread, b * inverse + spread);
        });
    }

  private:
    std::shared_ptr<const ColorRamp> ramp_;
    Extent extend_;
    Pixel background_;
    Matrix toCentred_;  // from pixels to the shading's space, counted from the first centre
    Point way_;
    double radius_, growth_;
};

// A function of x and y.
class FunctionSource : public PaintSource {
  public:
    FunctionSource(std::shared_ptr<const ShadingColors> colors, const Rect& domain, const Matrix& toPixels,
                   Pixel background)
        : colors_(std::move(colors)), domain_(domain), toDomain_(toPixels.Inverted()), background_(background) {}

    // Evaluates the function anew for each pixel, since a ramp has room for one parameter only and
    // this takes two.
    void Row(int x, int y, int count, Pixel* pixels) const override {
        for (int i = 0; i < count; ++i) {
            const Point p = toDomain_.Apply(Point{x + i + 0.5, y + 0.5});
            const double values[2] = {p.x, p.y};
            pixels[i] = domain_.Contains(p) ? colors_->At(values) : background_;
        }
    }

  private:
    std::shared_ptr<const ShadingColors> colors_;
    Rect domain_;
    Matrix toDomain_;
    Pixel background_;
};

// Outside its bitmap a mesh shows just the background, so this source is good only for the area it
// was made for.
class MeshSource : public PaintSource {
  public:
    MeshSource(Bitmap pixels, Pixel background) : pixels_(std::move(pixels)), background_(background) {}

    void Row(int x, int y, int count, Pixel* pixels) const override {
        std::fill_n(pixels, count, background_);
        const IntRect seen = IntRect{x, y, x + count, y + 1}.Intersected(pixels_.box);
        if (seen.IsEmpty()) return;
        const Pixel* row = pixels_.At(seen.x0, y);
        for (int i = 0; i < seen.Width(); ++i) {
            // 0 marks a pixel that no triangle has reached. Painted ones are opaque and so differ
            // from it.
            if (row[i]) pixels[seen.x0 - x + i] = row[i];
        }
    }
    size_t Bytes() const override { return pixels_.pixels.size() * sizeof(Pixel); }

  private:
    Bitmap pixels_;
    Pixel background_;
};

// Shows a shading only within its /BBox.
class BoxedSource : public PaintSource {
  public:
    BoxedSource(std::unique_ptr<PaintSource> inner, const Rect& box, const Matrix& toPixels)
        : inner_(std::move(inner)), box_(box), toBox_(toPixels.Inverted()) {}

    // The inner source fills the whole row first, then pixels are cleared from both ends towards
    // the box. A row that misses the box is cleared by the first loop alone.
    void Row(int x, int y, int count, Pixel* pixels) const override {
        inner_->Row(x, y, count, pixels);
        const auto isInside = [&](int i) { return box_.Contains(toBox_.Apply(Point{x + i + 0.5, y + 0.5})); };
        // What a row has inside the box is one piece.
        int first = 0;
        while (first < count && !isInside(first)) pixels[first++] = 0;
        while (count > first && !isInside(count - 1)) pixels[--count] = 0;
    }
    size_t Bytes() const override { return inner_->Bytes(); }

  private:
    std::unique_ptr<PaintSource> inner_;
    Rect box_;
    Matrix toBox_;
};

std::shared_ptr<const ShadingInfo> ReadShading(const ResourceScope& scope, const IPtr<IPdfDict>& shading) {
    const ObjectSource& source = scope.Source();
    // Values out of range end up as 0 or 8, for which MakeUnboxed makes no source.
    const auto type = static_cast<int>(std::clamp<int64_t>(source.IntKey(shading, "ShadingType", 0), 0, 8));
    const auto info = std::make_shared<ShadingInfo>(ShadingInfo{type, {scope, shading}, {}});
    // A function of type 1 takes two inputs, which a ramp cannot hold.
    if (type < 2 || !info->colors.HasFunction()) return info;
    // In a mesh the parameter's range stands behind those of the coordinates.
    const std::vector<double> range = source.Numbers(source.ResolveKey(shading, type < 4 ? "Domain" : "Decode"));
    // For a mesh these have to be the same two numbers by which MeshReader turns a parameter into
    // its share, or the look-up would miss the colour. Without a range 0 to 1 is taken.
    const size_t low = type < 4 ? 0 : 4;
    const bool hasRange = range.size() >= low + 2;
    info->colorTable.emplace(info->colors, hasRange ? range[low] : 0, hasRange ? range[low + 1] : 1);
    return info;
}

// Gives null for what cannot be shown, such as an axial shading with fewer than four coordinates
// or without a function.
std::unique_ptr<PaintSource> MakeUnboxed(const ResourceScope& scope, const IPtr<IPdfDict>& shading,
                                         const Matrix& toPixels, const IntRect& area, bool asPattern) {
    const ObjectSource& source = scope.Source();
    // Matrix and area are no part of the key, so uses of a shading in different places can share
    // its colours and ramp.
    const auto info = scope.Cache().Get<ShadingInfo>(
        RenderCache::Kind::Shading, shading, 0, [&] { return ReadShading(scope, shading); },
        [](const ShadingInfo&) { return size_t{10'000}; });
    // Only a pattern brings its background along; 0 stands for none.
    const Pixel background = asPattern ? info->colors.Background() : 0;
    const int type = info->shadingType;
    if (type == 1 && info->colors.HasFunction()) {
        std::vector<double> domain = source.Numbers(source.ResolveKey(shading, "Domain"));
        if (domain.size() < 4) domain = {0, 1, 0, 1};
        // Points to the colours but shares ownership of the whole ShadingInfo, which so lives as
        // long as the source. The domain lists both x before both y: 0 2 5 7 becomes the corners
        // (0, 5) and (2, 7).
        return std::make_unique<FunctionSource>(std::shared_ptr<const ShadingColors>(info, &info->colors),
                                                Rect{domain[0], domain[2], domain[1], domain[3]},
                                                ReadMatrix(source, shading) * toPixels, background);
    }
    if (type == 2 || type == 3) {
        const std::vector<double> coords = source.Numbers(source.ResolveKey(shading, "Coords"));
        if (coords.size() < (type == 2 ? 4u : 6u) || !info->colorTable) return nullptr;
        const std::shared_ptr<const ColorRamp> ramp(info, &*info->colorTable);
        const Extent extend = ReadExtend(source, shading);
        if (type == 2) return std::make_unique<AxialSource>(coords, extend, ramp, background, toPixels);
        return std::make_unique<RadialSource>(coords, extend, ramp, background, toPixels);
    }
    // The vertices of a mesh are in its stream, so a mere dictionary has nothing to draw.
    const IPtr<IPdfStreamObj> mesh = AsStream(shading);
    if (type < 4 || type > 7 || !mesh) return nullptr;
    return std::make_unique<MeshSource>(DrawMeshShading(source, mesh, *info, toPixels, area), background);
}

}  // namespace

ShadingColors::ShadingColors(const ResourceScope& scope, const IPtr<IPdfDict>& shading) {
    const ObjectSource& source = scope.Source();
    space_ = scope.Space(source.ResolveKey(shading, "ColorSpace"));
    if (!space_) space_ = ColorSpace::Device(3);
    const IPtr<IPdfObj> function = source.ResolveKey(shading, "Function");
    if (const IPtr<IPdfArray> several = AsArray(function)) {
        for (uint32_t i = 0; i < several->Size() && i < ColorSpace::kMaxComponents; ++i) {
            functions_.push_back(ParsePdfFunction(source, several->Get(i)));
        }
    } else if (function) {
        // A function that cannot be parsed is left out, so that functions_ stays empty and At()
        // takes its values as colour components.
        if (auto parsed = ParsePdfFunction(source, function)) functions_.push_back(std::move(parsed));
    }
    const std::vector<double> background = source.Numbers(source.ResolveKey(shading, "Background"));
    if (!background.empty()) {
        // The background is given in the colour space already and so bypasses the functions.
        const Rgb color = space_->ColorToRgb(background);
        background_ = OpaquePixel(color.r, color.g, color.b);
    }
}

// Takes either the input of the functions or finished colour components. With functions, `values`
// is pointed at their results, so that the conversion at the end is the same for both.
Pixel ShadingColors::At(std::span<const double> values) const {
    double results[PdfFunction::kMaxOutputs] = {};
    if (functions_.size() == 1) {
        functions_[0]->Evaluate(values, results);
        values = results;
    } else if (!functions_.empty()) {  // one for each component
        // All get the same input, and each writes one component. Where one could not be parsed,
        // the 0 from above remains.
        for (size_t i = 0; i < functions_.size(); ++i) {
            if (functions_[i]) functions_[i]->Evaluate(values, {results + i, 1});
        }
        values = results;
    }
    // The results fill an array of the greatest size, so what the colour space does not use is cut
    // off here.
    const Rgb color =
        space_->ColorToRgb(values.first(std::min(values.size(), static_cast<size_t>(space_->ColorSpaceComponents()))));
    return OpaquePixel(color.r, color.g, color.b);
}

// Evaluates the functions once for each entry instead of once for each pixel. The first entry
// falls on `low` and the last on `high`; if `low` is the larger, the ramp runs backwards through
// the values.
ColorRamp::ColorRamp(const ShadingColors& colors, double low, double high) : table_(kSize) {
    for (size_t i = 0; i < kSize; ++i) {
        const double t = low + (high - low) * static_cast<double>(i) / (kSize - 1);
        table_[i] = colors.At({&t, 1});
    }
}

// Gives null for anything but a dictionary, and for a matrix without an inverse, which the sources
// need to get from pixels back to the shading's space.
std::unique_ptr<PaintSource> MakeShadingSource(const ResourceScope& scope, const IPtr<IPdfObj>& shading,
                                               const Matrix& toPixels, const IntRect& area, bool asPattern) {
    const IPtr<IPdfDict> dict = AsDict(shading);
    if (!dict || !toPixels.IsInvertible()) return nullptr;
    std::unique_ptr<PaintSource> source = MakeUnboxed(scope, dict, toPixels, area, asPattern);
    // The box is given in the shading's space. BoxedSource takes each pixel there to test it, so
    // the clip also holds for a rotated shading.
    const std::optional<Rect> box = ReadBBox(scope.Source(), dict);
    if (!source || !box) return source;
    return std::make_unique<BoxedSource>(std::move(source), *box, toPixels);
}

}  // namespace tavro
