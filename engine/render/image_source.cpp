/*
 * Paints a decoded picture, row by row, through a placement that maps the unit square to page
 * pixels. The placement squares itself to whole pixels when it is nearly straight, and LoadPicture
 * uses its size to choose how finely to decode. An ImageSource scales the part it needs once, on
 * construction, and Row then only samples that bitmap. A StencilSource wraps an ImageSource, keeps
 * just its alpha and puts a colour or another source underneath.
 */
#include "engine/render/image_source.h"

#include "engine/render/picture_scaling.h"

namespace tavro {

namespace {

// From this enlargement on, sharp squares tell more about a picture than a blur.
constexpr double kSharpFrom = 4;

class ImageSource : public PaintSource {
  public:
    ImageSource(const Picture& picture, const ImagePlacement& placement, const IntRect& area) {
        // Colour and alpha may differ in size; the finer of the two sets the detail, so neither
        // loses any.
        const uint32_t width = std::max(picture.color.width, picture.alpha.width);
        const uint32_t height = std::max(picture.color.height, picture.alpha.height);
        // Never more detail than there are pixels on the page.
        const auto limit = [](uint32_t own, double shown) {
            // The 0.01 absorbs rounding noise: a shown width of 100.005 gives 100, not 101. A
            // picture with only 50 columns stays at 50, and Row enlarges it.
            return static_cast<int>(std::clamp(std::ceil(shown - 0.01), 1.0, static_cast<double>(own)));
        };
        const int scaledWidth = limit(width, placement.Width()), scaledHeight = limit(height, placement.Height());

        // Image space has its origin at the top left corner, y down.
        toImage_ = placement.ToPixels().Inverted() *
                   Matrix{static_cast<double>(scaledWidth),   0, 0,
                          -static_cast<double>(scaledHeight), 0, static_cast<double>(scaledHeight)};
        // The less enlarged axis decides. A 50 by 30 picture shown at 400 by 90 is enlarged 8 and
        // 3 times, so this is 3 and the picture is still smoothed.
        const double enlarged = std::min(placement.Width() / scaledWidth, placement.Height() / scaledHeight);
        // When aligned and at one prepared pixel for each page pixel, blending neighbours could
        // only soften the picture.
        const bool isExact = placement.IsAligned() && placement.Width() / scaledWidth < 1.001 &&
                             placement.Height() / scaledHeight < 1.001;
        isSmooth_ = !isExact && (picture.interpolate || enlarged < kSharpFrom);

        Rect seen = toImage_.Apply(Rect{static_cast<double>(area.x0), static_cast<double>(area.y0),
                                        static_cast<double>(area.x1), static_cast<double>(area.y1)});
        // The extra pixel on each side is for smooth sampling, which reads neighbours up to half a
        // pixel beyond the area.
        IntRect part = IntRect::Around({seen.x0 - 1, seen.y0 - 1, seen.x1 + 1, seen.y1 + 1});
        part = part.Intersected({0, 0, scaledWidth, scaledHeight});
        // Row clamps to the bitmap's box, and that needs at least one pixel even if the area
        // misses the picture.
        if (part.IsEmpty()) part = {0, 0, 1, 1};
        pixels_ = ScalePicture(picture, scaledWidth, scaledHeight, part);
    }

    void Row(int x, int y, int count, Pixel* pixels) const override {
        constexpr double kOne = 65536;
        // Sampling is done at pixel centres. Positions then run in 16.16 fixed point, so each step
        // along the row is just two additions.
        const Point start = toImage_.Apply(Point{x + 0.5, y + 0.5});
        // Smooth sampling counts from pixel centres. Position 3.75 becomes 3.25: column 3, with a
        // share of 64 out of 256 for column 4.
        const double half = isSmooth_ ? 0.5 : 0;
        auto u = static_cast<int64_t>(std::floor((start.x - half) * kOne));
        auto v = static_cast<int64_t>(std::floor((start.y - half) * kOne));
        // One page pixel to the right moves (a, b) in image space; b matters when the picture is
        // turned. Rounding costs at most 1/131072 of an image pixel per step.
        const auto du = static_cast<int64_t>(std::lround(toImage_.a * kOne));
        const auto dv = static_cast<int64_t>(std::lround(toImage_.b * kOne));
        const IntRect& box = pixels_.box;
        // Positions outside repeat the border pixel, so the blend at an edge neither reads past
        // the bitmap nor fades out.
        const auto at = [&](int64_t column, int64_t row) {
            return *pixels_.At(static_cast<int>(std::clamp<int64_t>(column, box.x0, box.x1 - 1)),
                               static_cast<int>(std::clamp<int64_t>(row, box.y0, box.y1 - 1)));
        };
        for (int i = 0; i < count; ++i, u += du, v += dv) {
            // The shift rounds towards minus infinity, as the fractions below expect: -0.25 is
            // column -1 with a share of 192, not column 0.
            const int64_t column = u >> 16, row = v >> 16;
            if (!isSmooth_) {
                pixels[i] = at(column, row);
                continue;
            }
            const auto right = static_cast<uint32_t>(u >> 8 & 255), low = static_cast<uint32_t>(v >> 8 & 255);
            const Pixel top = Mix(at(column, row), at(column + 1, row), right);
            pixels[i] = Mix(top, Mix(at(column, row + 1), at(column + 1, row + 1), right), low);
        }
    }

  private:
    // Blends four channels in two pairs. Each product sum is at most 255 * 256, which fits 16
    // bits, so nothing carries into the neighbouring channel. A share of 0 returns a unchanged.
    static Pixel Mix(Pixel a, Pixel b, uint32_t share) {
        const uint32_t even = (a & 0x00FF00FF) * (256 - share) + (b & 0x00FF00FF) * share;
        const uint32_t odd = (a >> 8 & 0x00FF00FF) * (256 - share) + (b >> 8 & 0x00FF00FF) * share;
        return (even >> 8 & 0x00FF00FF) | (odd & 0xFF00FF00);
    }

    Matrix toImage_;
    Bitmap pixels_;
    bool isSmooth_ = false;
};

// Lays a colour or a pattern through the alpha of a picture, whose own colours are ignored. The
// pattern is borrowed and must outlive this object.
class StencilSource : public PaintSource {
  public:
    StencilSource(const Picture& picture, const ImagePlacement& placement, const IntRect& area, Pixel color,
                  const PaintSource* pattern)
        : mask_(picture, placement, area), color_(color), pattern_(pattern) {}

    void Row(int x, int y, int count, Pixel* pixels) const override {
        // The output buffer first holds the mask, and each pixel is then replaced by paint scaled
        // with the alpha found there. A pattern therefore needs a buffer of its own.
        mask_.Row(x, y, count, pixels);
        if (!pattern_) {
            for (int i = 0; i < count; ++i) pixels[i] = Scale(color_, Alpha(pixels[i]));
            return;
        }
        std::vector<Pixel> paint(static_cast<size_t>(count));
        pattern_->Row(x, y, count, paint.data());
        for (int i = 0; i < count; ++i) pixels[i] = Scale(paint[static_cast<size_t>(i)], Alpha(pixels[i]));
    }
    // Reports the coverage of the mask alone; the transparency of the colour or pattern does not
    // enter into it.
    bool Shape(int x, int y, int count, uint8_t* shares) const override {
        std::vector<Pixel> mask(static_cast<size_t>(count));
        mask_.Row(x, y, count, mask.data());
        std::transform(mask.begin(), mask.end(), shares, [](Pixel p) { return static_cast<uint8_t>(Alpha(p)); });
        return true;
    }

  private:
    ImageSource mask_;
    Pixel color_;
    const PaintSource* pattern_;
};

}  // namespace

// A nearly straight matrix is replaced by one that fills its pixel box exactly; a slanted one is
// kept as it is.
ImagePlacement::ImagePlacement(const Matrix& m) : toPixels_(m) {
    constexpr double kStraight = 0.05;  // pixels out of line at the far end
    const bool upright = std::abs(m.b) < kStraight && std::abs(m.c) < kStraight;
    const bool turned = std::abs(m.a) < kStraight && std::abs(m.d) < kStraight;
    isAligned_ = upright || turned;
    const Rect box = m.Apply(Rect{0, 0, 1, 1});
    area_ = IntRect::Around(box);
    if (!isAligned_) return;
    // A picture thinner than a pixel would otherwise vanish.
    if (area_.x1 <= area_.x0) area_.x1 = area_.x0 + 1;
    if (area_.y1 <= area_.y0) area_.y1 = area_.y0 + 1;
    const double width = area_.Width(), height = area_.Height();
    // Keeps the sign, so mirrored pictures stay mirrored: an extent of -100.4 in a box 101 wide
    // becomes -101.
    const auto fit = [](double extent, double to) { return extent < 0 ? -to : to; };
    toPixels_ = upright ? Matrix{fit(m.a, width), 0, 0, fit(m.d, height), 0, 0}
                        : Matrix{0, fit(m.b, height), fit(m.c, width), 0, 0, 0};
    // One of the two summands is zero here. A negative extent runs back from the far edge, so the
    // origin has to be that edge.
    toPixels_.e = toPixels_.a + toPixels_.c < 0 ? area_.x1 : area_.x0;
    toPixels_.f = toPixels_.b + toPixels_.d < 0 ? area_.y1 : area_.y0;
}

// Follows the squared matrix, so the outline of an aligned picture lies on pixel borders. The
// corners go round in a ring; another order would make the sides cross.
PolygonList ImagePlacement::Outline() const {
    PolygonList shape;
    for (const Point corner : {Point{0, 0}, Point{1, 0}, Point{1, 1}, Point{0, 1}}) {
        shape.points.push_back(toPixels_.Apply(corner));
    }
    shape.EndContour(true);
    return shape;
}

std::shared_ptr<const Picture> LoadPicture(const ResourceScope& scope, const IPtr<IPdfStreamObj>& image,
                                           const ImagePlacement& placement, bool isInline) {
    const ObjectSource& source = scope.Source();
    // Inline pictures are decoded anew at full size and bypass the cache.
    if (isInline) return DecodeImageXObject(source, image, scope.Resources());
    // Sizes go by powers of two, so that zooming does not decode a picture anew each time.
    const auto own = [&](const char* key) { return static_cast<double>(source.IntKey(image, key, 1)); };
    // The less reduced axis decides, so that neither is decoded smaller than shown. For 4000 by
    // 3000 shown at 500 by 500 the ratio is 6, the level 2 and the wanted size 1000 by 750.
    const double ratio =
        std::min(own("Width") / std::max(placement.Width(), 1.0), own("Height") / std::max(placement.Height(), 1.0));
    uint32_t level = 0;
    while (level < 12 && ratio >= 2.0 * (1 << level)) ++level;
    PictureOptions options;
    if (level > 0) {
        options.wantedWidth = static_cast<uint32_t>(std::ceil(own("Width") / (1 << level)));
        options.wantedHeight = static_cast<uint32_t>(std::ceil(own("Height") / (1 << level)));
    }
    // The level is part of the key: zooms that lead to the same level share one decoded picture.
    return scope.Cache().Get<Picture>(
        RenderCache::Kind::Picture, image, level,
        [&] { return DecodeImageXObject(source, image, scope.Resources(), options); },
        [](const Picture& picture) { return picture.ByteSize(); });
}

std::unique_ptr<PaintSource> MakeImageSource(const Picture& picture, const ImagePlacement& placement,
                                             const IntRect& area) {
    return std::make_unique<ImageSource>(picture, placement, area);
}

std::unique_ptr<PaintSource> MakeStencilSource(const Picture& picture, const ImagePlacement& placement,
                                               const IntRect& area, Pixel color, const PaintSource* pattern) {
    return std::make_unique<StencilSource>(picture, placement, area, color, pattern);
}

}  // namespace tavro
