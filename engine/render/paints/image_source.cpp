/*
 * Turns decoded images into paint for the pixels of a page. LoadPicture decodes at a size near the
 * one shown, ImagePlacement settles where the image stands, and MakeImageSource picks a source for
 * upright or for turned images. Both sources average the picture down with a PictureScaler and
 * sample that, sharp or smooth. They prepare their buffers when rows are first asked for, and keep
 * them between calls although Row is const, so threads can't share one source. Going down the page
 * row by row uses the buffers best.
 */
#include "engine/render/paints/image_source.h"

#include "engine/render/paints/picture_scaling.h"
#include "engine/render/raster/wide_vectors.h"

namespace tavro {

namespace {

// From this enlargement on, sharp squares tell more about a picture than a blur.
constexpr double kSharpFrom = 4;

// A picture is first averaged down to no more detail than there are pixels on the page, as far as its rows are asked
// for. The page's pixels are sampled from that.
class ImageSource : public PaintSource {
  public:
    ImageSource(std::shared_ptr<const Picture> picture, const ImagePlacement& placement, const IntRect& area)
        : picture_(std::move(picture)), area_(area) {
        // As many pixels as are shown, but no more than the finer of colour and alpha has: 2000
        // shown on 600 become 600, while 100 shown on 600 stay 100. The 0.01 keeps a rounding
        // error such as 600.004 from adding a column.
        const auto limit = [](uint32_t color, uint32_t alpha, double shown) {
            return static_cast<int>(std::clamp<double>(std::ceil(shown - 0.01), 1, std::max({color, alpha, 1u})));
        };
        width_ = limit(picture_->color.width, picture_->alpha.width, placement.Width());
        height_ = limit(picture_->color.height, picture_->alpha.height, placement.Height());
        // Image space has its origin at the top left corner, y down.
        toImage_ = placement.ToPixels().Inverted() * Matrix{double(width_), 0, 0, -double(height_), 0, double(height_)};
        // How many pixels of the page one averaged pixel covers. At one to one on whole pixels a
        // blur would only soften the picture, so it is sampled sharp. Enlarged 3 times it is
        // smooth; at 5 times it is sharp, unless the picture asks for interpolation.
        const double across = placement.Width() / width_, down = placement.Height() / height_;
        const bool isExact = placement.IsAligned() && across < 1.001 && down < 1.001;
        isSmooth_ = !isExact && (picture_->interpolate || std::min(across, down) < kSharpFrom);
    }

    bool IsOpaque() const override {
        // A picture without any colour pixels can't cover what is below, so it doesn't count as
        // opaque.
        return !picture_->isStencil && picture_->alpha.IsEmpty() && !picture_->color.IsEmpty();
    }
    size_t Bytes() const override { return picture_->ByteSize() + PaintSource::Bytes(); }

  protected:
    // The part of the averaged picture that pixels of the page are sampled from; never empty.
    IntRect PartUnder(const IntRect& pixels) const {
        // One more pixel on each side, because smooth sampling also reads the neighbours.
        const Rect seen = toImage_.Apply(pixels.ToRect());
        const IntRect part =
            IntRect::Around({seen.x0 - 1, seen.y0 - 1, seen.x1 + 1, seen.y1 + 1}).Intersected({0, 0, width_, height_});
        // When the pixels lie beside the picture, one pixel stays, so that clamping to the part
        // has something to land on.
        return part.IsEmpty() ? IntRect{0, 0, 1, 1} : part;
    }
    // Where a pixel of the page is sampled, in 1/65536.
    std::pair<int64_t, int64_t> PlaceOf(int x, int y) const {
        // Samples at the pixel's centre. Smooth places count from the centres of averaged pixels,
        // hence the half. Enlarged twice, page pixel 0 lies at 0.25: sharp takes column 0, smooth
        // gets -0.25, which is column -1 with a share of 192 for column 0. Callers clamp column -1
        // to the edge.
        const Point p = toImage_.Apply(Point{x + 0.5, y + 0.5});
        const double half = isSmooth_ ? 0.5 : 0;
        return {ToFixed(p.x - half), ToFixed(p.y - half)};
    }
    static int64_t ToFixed(double v) {
        // The clamp keeps the product near 6.6e13 at most, well within 64 bits, even for a matrix
        // with extreme values.
        return static_cast<int64_t>(std::floor(std::clamp(v, -1e9, 1e9) * 65536 + 0.5));
    }
    // The upper eight bits of the fraction: 0.75 gives 192. It stays below 256, and 0 means that
    // the next pixel isn't needed.
    static uint32_t ShareOfNext(int64_t place) { return static_cast<uint32_t>(place >> 8 & 255); }

    const std::shared_ptr<const Picture> picture_;
    const IntRect area_;
    int width_, height_;  // averaged
    Matrix toImage_;
    bool isSmooth_;
};

// An upright image. Its rows are rows of the page: each is stretched once, and the page's rows are mixed from two of
// them.
class UprightImage : public ImageSource {
  public:
    using ImageSource::ImageSource;

    void Row(int x, int y, int count, Pixel* pixels) const override {
        if (!scaler_) Prepare();
        // The pixels asked for must lie within the area given at the start, because the stretched
        // rows hold just its columns. One v serves the whole row, as the image is upright.
        const auto [u, v] = PlaceOf(x, y);
        const uint32_t share = isSmooth_ ? ShareOfNext(v) : 0;
        // Columns match one to one, so the scaler writes straight into the result.
        if (!isSmooth_ && columns_.empty())
            return scaler_->Row(static_cast<int>(u >> 16), RowAt(v >> 16), count, pixels);
        const Pixel* const upper = Stretched(RowAt(v >> 16)) + (x - area_.x0);
        if (share == 0) return void(std::copy_n(upper, count, pixels));
        // The two rows are neighbours, one even and one odd, so fetching the lower doesn't
        // overwrite the upper. At the picture's edge both are clamped to the same row and share
        // one buffer.
        Vectorised([=, lower = Stretched(RowAt((v >> 16) + 1)) + (x - area_.x0)] {
            for (int i = 0; i < count; ++i) pixels[i] = Mix(upper[i], lower[i], share);
        });
    }

  private:
    struct StretchedRow {
        int row = -1;
        std::vector<Pixel> pixels;
    };

    int RowAt(int64_t row) const { return static_cast<int>(std::clamp<int64_t>(row, 0, height_ - 1)); }

    void Prepare() const {
        part_ = PartUnder(area_);
        scaler_.emplace(*picture_, width_, height_, part_.x0, part_.x1);
        // True when each pixel takes the next column and none needs clamping at the part's edges.
        const int64_t first = PlaceOf(area_.x0, area_.y0).first >> 16;
        const bool keepsColumns =
            std::abs(toImage_.a - 1) < 1e-9 && first >= part_.x0 && first + area_.Width() <= part_.x1;
        // Without columns_ nothing is kept between rows. That suits rows that are used about once;
        // if the height is enlarged, a row serves several times and is worth keeping.
        if (keepsColumns && !isSmooth_ && std::abs(toImage_.d) > 0.999) return;
        averaged_.resize(static_cast<size_t>(part_.Width()) + kBlockWidth);
        // Places beyond the part repeat its first or last column. The last place has no fraction,
        // so no neighbour after it gets a share.
        const int64_t low = int64_t{part_.x0} << 16, high = int64_t{part_.x1 - 1} << 16;
        for (int x = area_.x0; x < area_.x1; ++x) {
            const int64_t place = std::clamp(PlaceOf(x, area_.y0).first, low, high) - low;
            // Smooth keeps the fraction, sharp drops it: a place of 2.75 columns becomes 704 or
            // 512.
            columns_.push_back(static_cast<uint32_t>(isSmooth_ ? place >> 8 : place >> 16 << 8));
        }
    }

    const Pixel* Stretched(int row) const {
        // Even and odd rows have a slot each. Going from rows 5 and 6 to 6 and 7 keeps 6 and
        // replaces 5. The -1 of an unused slot matches no row, since RowAt never gives less than
        // 0.
        StretchedRow& kept = stretched_[row & 1];
        if (kept.row == row) return kept.pixels.data();
        kept.row = row;
        kept.pixels.resize(columns_.size());
        scaler_->Row(part_.x0, row, part_.Width(), averaged_.data());
        StretchRow(averaged_.data(), columns_.data(), kept.pixels.data(), area_.Width());
        return kept.pixels.data();
    }

    mutable IntRect part_;
    mutable std::optional<PictureScaler> scaler_;
    mutable std::vector<uint32_t>
        columns_;  // where each of the area's lies in the part, in 1/256; none when they match
    mutable std::vector<Pixel> averaged_;
    mutable StretchedRow stretched_[2];
};

// An image at any angle.
class TurnedImage : public ImageSource {
  public:
    using ImageSource::ImageSource;

    void Row(int x, int y, int count, Pixel* pixels) const override {
        // The band starts at the row asked for, so the rows after it find their part ready. Going
        // back up builds a new band.
        if (y < served_.y0 || y >= served_.y1) Prepare(y);
        auto [u, v] = PlaceOf(x, y);
        // The step in the picture for one pixel to the right. Its rounding adds up along the row,
        // but slowly: at most half of 1/65536 each time, under 0.08 of a pixel after 10000.
        const int64_t du = ToFixed(toImage_.a), dv = ToFixed(toImage_.b);
        const IntRect box = averaged_.box;
        const auto holds = [&](int64_t column, int64_t row) {
            return column >= box.x0 && column < box.x1 && row >= box.y0 && row < box.y1;
        };
        // A scan that lies on its side: the row is one of its columns.
        if (!isSmooth_ && du == 0 && holds(u >> 16, v >> 16) && holds(u >> 16, (v + dv * (count - 1)) >> 16)) {
            // Both ends of the run lie in the box, and so does all between them, since the row
            // moves one way. That spares the clamping of each pixel.
            const Pixel* const column = averaged_.At(static_cast<int>(u >> 16), box.y0);
            for (int i = 0; i < count; ++i, v += dv) pixels[i] = column[((v >> 16) - box.y0) * box.Width()];
            return;
        }
        // Places outside the box take the nearest pixel at its edge.
        const auto at = [&box, first = averaged_.pixels.data()](int64_t column, int64_t row) {
            return first[(std::clamp<int64_t>(row, box.y0, box.y1 - 1) - box.y0) * box.Width() +
                         (std::clamp<int64_t>(column, box.x0, box.x1 - 1) - box.x0)];
        };
        for (int i = 0; i < count; ++i, u += du, v += dv) {
            const int64_t column = u >> 16, row = v >> 16;
            if (!isSmooth_) {
                pixels[i] = at(column, row);
                continue;
            }
            // First across within the two rows, then down between them.
            const Pixel upper = Mix(at(column, row), at(column + 1, row), ShareOfNext(u));
            pixels[i] = Mix(upper, Mix(at(column, row + 1), at(column + 1, row + 1), ShareOfNext(u)), ShareOfNext(v));
        }
    }
    size_t Bytes() const override {
        // An estimate from the first band, which works before anything has been prepared.
        return ImageSource::Bytes() + PartUnder(RowsFrom(area_.y0)).PixelCount() * sizeof(Pixel);
    }

  private:
    // A band of the page, unless that cuts across so much of the picture that the bands would all need the same.
    IntRect RowsFrom(int y) const {
        constexpr int kBandRows = 96;
        const IntRect band = area_.Intersected({area_.x0, y, area_.x1, y + kBandRows});
        // For an area 1000 wide the limit is 192384 pixels. An image on its side at one to one
        // needs about 98000 for a band, so it goes band by band. At 45 degrees the box around a
        // band has about 600000, so the whole area is prepared at once.
        return PartUnder(band).PixelCount() <= 2 * static_cast<size_t>(area_.Width() + 2) * kBandRows ? band : area_;
    }

    void Prepare(int y) const {
        served_ = RowsFrom(y);
        const IntRect part = PartUnder(served_);
        averaged_.Reset(part, 0);
        PictureScaler scaler(*picture_, width_, height_, part.x0, part.x1);
        constexpr int kRowsAhead = 6;
        for (int row = part.y0; row < part.y1; ++row) {
            // This also asks for rows past the end of the part, up to five beyond part.y1, so
            // Prefetch has to put up with those.
            scaler.Prefetch(row + kRowsAhead);
            scaler.Row(part.x0, row, part.Width(), averaged_.At(part.x0, row));
        }
    }

    mutable IntRect served_;
    mutable Bitmap averaged_;
};

// Takes the alpha of an image source as a stencil and ignores its colours. The paint is one colour
// or, when there is a pattern, the pattern's pixels.
class StencilSource : public PaintSource {
  public:
    StencilSource(std::unique_ptr<PaintSource> mask, Pixel color, std::shared_ptr<const PaintSource> pattern)
        : mask_(std::move(mask)), color_(color), pattern_(std::move(pattern)) {}

    void Row(int x, int y, int count, Pixel* pixels) const override {
        mask_->Row(x, y, count, pixels);
        if (!pattern_) {
            return Vectorised([=, color = color_] {
                for (int i = 0; i < count; ++i) pixels[i] = Scale(color, Alpha(pixels[i]));
            });
        }
        // `pixels` holds the stencil at this point, so the pattern needs a buffer of its own.
        std::vector<Pixel> paint(static_cast<size_t>(count));
        pattern_->Row(x, y, count, paint.data());
        for (int i = 0; i < count; ++i) pixels[i] = Scale(paint[static_cast<size_t>(i)], Alpha(pixels[i]));
    }
    // Reads the same alpha that Row paints with, so a knockout group removes just as much of the
    // old pixels as the stencil covers.
    bool Shape(int x, int y, int count, uint8_t* shares) const override {
        std::vector<Pixel> mask(static_cast<size_t>(count));
        mask_->Row(x, y, count, mask.data());
        std::transform(mask.begin(), mask.end(), shares, [](Pixel p) { return static_cast<uint8_t>(Alpha(p)); });
        return true;
    }
    size_t Bytes() const override { return mask_->Bytes() + (pattern_ ? pattern_->Bytes() : 0); }

  private:
    std::unique_ptr<PaintSource> mask_;
    Pixel color_;
    std::shared_ptr<const PaintSource> pattern_;
};

}  // namespace

// Snaps an image along the axes to whole pixels; any other keeps its matrix. One that runs from
// 10.4 to 109.7 gets the area from 10 to 110 and a width of 100 in place of 99.3, so the picture
// is stretched a little rather than cut.
ImagePlacement::ImagePlacement(const Matrix& m) : toPixels_(m) {
    constexpr double kStraight = 0.05;  // pixels out of line at the far end
    const bool upright = std::abs(m.b) < kStraight && std::abs(m.c) < kStraight;
    const bool turned = std::abs(m.a) < kStraight && std::abs(m.d) < kStraight;
    isAligned_ = upright || turned;
    const Rect box = m.Apply(Rect{0, 0, 1, 1});
    area_ = IntRect::Around(box);
    if (!isAligned_) return;
    // A thin line drawn as an image would otherwise get no pixels, and its matrix could not be
    // inverted.
    if (area_.x1 <= area_.x0) area_.x1 = area_.x0 + 1;
    if (area_.y1 <= area_.y0) area_.y1 = area_.y0 + 1;
    const double width = area_.Width(), height = area_.Height();
    const auto fit = [](double extent, double to) { return extent < 0 ? -to : to; };
    // The small slant is set to exactly 0, and the signs stay, so that mirrored images remain
    // mirrored. An image so small that it passes both tests counts as upright.
    toPixels_ = upright ? Matrix{fit(m.a, width), 0, 0, fit(m.d, height), 0, 0}
                        : Matrix{0, fit(m.b, height), fit(m.c, width), 0, 0, 0};
    // One of the two summands is 0, so the sum has the sign of the other. When that runs
    // backwards, the origin is at the far edge: with a = -100 over the area from 10 to 110, e is
    // 110.
    toPixels_.e = toPixels_.a + toPixels_.c < 0 ? area_.x1 : area_.x0;
    toPixels_.f = toPixels_.b + toPixels_.d < 0 ? area_.y1 : area_.y0;
}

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
    // Inline images are decoded in full on each call and don't go through the cache.
    if (isInline) return DecodeImageXObject(source, image, scope.Resources());
    // Sizes go by powers of two, so that zooming does not decode a picture anew each time.
    const auto own = [&](const char* key) { return std::clamp(source.RealKey(image, key, 1), 1.0, 1e9); };
    // The smaller ratio decides, so that neither side is decoded with less than is shown. A
    // missing size counts as 1, and the limits keep zero out of the divisions.
    const double ratio =
        std::min(own("Width") / std::max(placement.Width(), 1.0), own("Height") / std::max(placement.Height(), 1.0));
    // The largest power of two within the ratio, up to 2 to the 12th. 5000 pixels shown on 600
    // have a ratio of 8.3, which gives level 3 and a wanted width of 625.
    uint32_t level = 0;
    while (level < 12 && ratio >= 2.0 * (1 << level)) ++level;
    PictureOptions options;
    if (level > 0) {
        options.wantedWidth = static_cast<uint32_t>(std::ceil(own("Width") / (1 << level)));
        options.wantedHeight = static_cast<uint32_t>(std::ceil(own("Height") / (1 << level)));
    }
    // The level is part of the key: places that need the same level share one picture, and a
    // closer zoom doesn't get one that is too coarse.
    return scope.Cache().Get<Picture>(
        RenderCache::Kind::Picture, image, level,
        [&] { return DecodeImageXObject(source, image, scope.Resources(), options); },
        [](const Picture& picture) { return picture.ByteSize(); });
}

std::unique_ptr<PaintSource> MakeImageSource(std::shared_ptr<const Picture> picture, const ImagePlacement& placement,
                                             const IntRect& area) {
    // Comparing with 0 is exact here, because the placement writes a plain 0 for upright images.
    // One turned by a quarter has its height there, at least 1 either way.
    const bool isUpright = placement.IsAligned() && placement.ToPixels().b == 0;
    if (isUpright) return std::make_unique<UprightImage>(std::move(picture), placement, area);
    return std::make_unique<TurnedImage>(std::move(picture), placement, area);
}

std::unique_ptr<PaintSource> MakeStencilSource(std::shared_ptr<const Picture> picture, const ImagePlacement& placement,
                                               const IntRect& area, Pixel color,
                                               std::shared_ptr<const PaintSource> pattern) {
    return std::make_unique<StencilSource>(MakeImageSource(std::move(picture), placement, area), color,
                                           std::move(pattern));
}

}  // namespace tavro
