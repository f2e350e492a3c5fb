#include "engine/render/content/content_renderer.h"
#include "engine/render/paints/shading_source.h"

namespace tavro {

namespace {

using PreparedPattern = PreparedPaints<PaintSource>::Prepared;

constexpr IntRect kEverywhere{-1'000'000'000, -1'000'000'000, 1'000'000'000, 1'000'000'000};
constexpr double kMaxCellPixels = 2'000'000;

// Repetitions that stand alone: pixels of the page itself.
class PixelSource : public PaintSource {
  public:
    explicit PixelSource(Bitmap pixels) : pixels_(std::move(pixels)) {}
    void Row(int x, int y, int count, Pixel* pixels) const override {
        std::fill_n(pixels, count, 0);
        const IntRect seen = IntRect{x, y, x + count, y + 1}.Intersected(pixels_.box);
        if (!seen.IsEmpty()) std::copy_n(pixels_.At(seen.x0, y), seen.Width(), pixels + (seen.x0 - x));
    }
    size_t Bytes() const override { return pixels_.pixels.size() * sizeof(Pixel); }

  private:
    Bitmap pixels_;
};

// One cell, from its corner over one step each way, repeated without end. Its pixels fall between those of the page:
// the four nearest are mixed, so that no thin line drops out.
class CellSource : public PaintSource {
  public:
    // `toCell` leads from the page's pixels to those of the cell.
    CellSource(Bitmap cell, const Matrix& toCell) : cell_(std::move(cell)), toCell_(toCell) {}

    void Row(int x, int y, int count, Pixel* pixels) const override {
        const Point start = toCell_.Apply(Point{x + 0.5, y + 0.5});
        Axis u(start.x - 0.5, toCell_.a, cell_.box.Width()), v(start.y - 0.5, toCell_.b, cell_.box.Height());
        for (int i = 0; i < count; ++i, u.Advance(), v.Advance()) {
            const Pixel *top = cell_.At(0, v.First()), *bottom = cell_.At(0, v.Second());
            pixels[i] = Mix(Mix(top[u.First()], top[u.Second()], u.Share()),
                            Mix(bottom[u.First()], bottom[u.Second()], u.Share()), v.Share());
        }
    }
    size_t Bytes() const override { return cell_.pixels.size() * sizeof(Pixel); }

  private:
    // A position along one side of the cell that starts again at its end.
    class Axis {
      public:
        Axis(double start, double step, int size)
            : size_(size), end_(int64_t{size} << kBits), at_(Wrapped(start)), step_(Wrapped(step)) {}
        int First() const { return static_cast<int>(at_ >> kBits); }
        int Second() const { return First() + 1 < size_ ? First() + 1 : 0; }
        uint32_t Share() const { return static_cast<uint32_t>(at_ >> (kBits - 8)) & 255; }  // of the second
        void Advance() {
            at_ += step_;
            if (at_ >= end_) at_ -= end_;
        }

      private:
        static constexpr int kBits = 32;
        int64_t Wrapped(double value) const {
            const double inside = value - std::floor(value / size_) * size_;
            return inside >= 0 && inside < size_ ? std::llround(std::ldexp(inside, kBits)) % end_ : 0;
        }

        const int size_;
        const int64_t end_;
        int64_t at_;
        const int64_t step_;
    };

    Bitmap cell_;
    Matrix toCell_;
};

// A tiling pattern on its way to pixels.
class Tiling {
  public:
    Tiling(RenderSession& session, const Paint& paint, const Matrix& toPixels)
        : session_(session),
          stream_(AsStream(paint.pattern->dict)),
          scope_(InnerScope(paint.pattern->scope, stream_)),
          toPixels_(toPixels),
          box_(ReadBBox(scope_->Source(), stream_).value_or(Rect())),
          stepX_(Step("XStep", box_.Width())),
          stepY_(Step("YStep", box_.Height())) {
        state_.ignoresColors = scope_->Source().IntKey(stream_, "PaintType", 1) == 2;
        if (state_.ignoresColors) state_.fill.color = state_.stroke.color = paint.color;
    }

    PreparedPattern Prepare(const IntRect& area) {
        const double width = std::hypot(toPixels_.a, toPixels_.b) * stepX_;
        const double height = std::hypot(toPixels_.c, toPixels_.d) * stepY_;
        if (box_.IsEmpty() || !toPixels_.IsInvertible() || !std::isnormal(width * height))
            return {nullptr, kEverywhere};
        const IntRect tiles = TilesWithin(toPixels_.Inverted().Apply(area.ToRect()));
        if (tiles.IsEmpty()) return {nullptr, area};

        // Repetitions that are drawn one by one are as sharp as the page; turned ones would show seams.
        // The choice goes by their size, so that the parts of a page fit together.
        constexpr double kLargeSide = 128;
        constexpr size_t kMostTiles = 10'000;
        const bool isLarge = std::min(width, height) >= kLargeSide && (IsUpright(toPixels_) || tiles.PixelCount() == 1);
        const bool inPlace = (isLarge || width * height > kMaxCellPixels) && tiles.PixelCount() <= kMostTiles;
        return inPlace ? DrawInPlace(tiles, area) : DrawCell(width, height);
    }

  private:
    static bool IsUpright(const Matrix& m) { return (m.b == 0 && m.c == 0) || (m.a == 0 && m.d == 0); }

    double Step(const char* key, double size) const {
        const double value = std::abs(scope_->Source().RealKey(stream_, key, 0));
        return value > 0 ? value : size;
    }

    // The numbers of the repetitions whose box reaches into `seen` (in the pattern's space).
    IntRect TilesWithin(const Rect& seen) const {
        constexpr double kTrace = 1e-6;
        const auto index = [](double v) { return v > -1e8 ? static_cast<int>(std::min(v, 1e8)) : -100'000'000; };
        return {index(std::floor((seen.x0 - box_.x1) / stepX_ + kTrace) + 1),
                index(std::floor((seen.y0 - box_.y1) / stepY_ + kTrace) + 1),
                index(std::ceil((seen.x1 - box_.x0) / stepX_ - kTrace)),
                index(std::ceil((seen.y1 - box_.y0) / stepY_ - kTrace))};
    }

    PreparedPattern DrawInPlace(const IntRect& tiles, const IntRect& area) {
        return {std::make_shared<PixelSource>(DrawTiles(tiles, toPixels_, area)), area, Bytes(area)};
    }

    // `width` and `height` are one step in pixels of the page.
    PreparedPattern DrawCell(double width, double height) {
        // Twice as fine as the page where there is room; a cell of about one pixel is just its mean colour.
        const double finer = std::min(2.0, std::sqrt(kMaxCellPixels / (width * height)));
        const auto side = [&](double v) {
            return v < 1.5 ? 1 : static_cast<int>(std::clamp(std::round(v * finer), 1.0, kMaxCellPixels));
        };
        const IntRect cell{0, 0, side(width), side(height)};
        const Matrix toCell =
            Matrix::Translate(-box_.x0, -box_.y0) * Matrix::Scale(cell.Width() / stepX_, cell.Height() / stepY_);
        // Boxes larger than the step reach into the cells next to theirs.
        const IntRect overlapping = TilesWithin({box_.x0, box_.y0, box_.x0 + stepX_, box_.y0 + stepY_});
        state_.exactEdges = true;
        Bitmap pixels = DrawTiles(overlapping.Intersected({-16, -16, 1, 1}), toCell, cell);
        return {std::make_shared<CellSource>(std::move(pixels), toPixels_.Inverted() * toCell), kEverywhere,
                Bytes(cell)};
    }

    Bitmap DrawTiles(const IntRect& tiles, const Matrix& toSurface, const IntRect& area) {
        session_.work.Spend(area, WorkBudget::kComposited);
        const OpenCanvas open(session_);
        Canvas canvas(area, 0, session_.scratch, session_.cancel);
        for (int row = tiles.y0; row < tiles.y1; ++row) {
            for (int column = tiles.x0; column < tiles.x1; ++column) {
                DrawTile(Matrix::Translate(column * stepX_, row * stepY_) * toSurface, canvas);
            }
        }
        Bitmap pixels;
        canvas.Finish(pixels);
        return pixels;
    }

    void DrawTile(const Matrix& toSurface, Canvas& canvas) {
        const StreamGuard guard(session_, scope_->Source(), stream_);
        if (!guard) return;
        RenderGraphicsState state = state_;
        state.ctm = toSurface;
        state.clip.box = canvas.Box();
        Rect placed = toSurface.Apply(box_);
        if (IsUpright(toSurface) && std::min(placed.Width(), placed.Height()) >= 2) {
            // Neighbours share no pixel: translucent ones would be darker there.
            placed = {std::round(placed.x0), std::round(placed.y0), std::round(placed.x1), std::round(placed.y1)};
            state.clip.box = state.clip.box.Intersected(IntRect::Around(placed));
        } else {
            Path outline;
            outline.AddRect(box_, toSurface);
            PolygonList shape;
            Flatten(outline, {}, kAnywhere, shape);
            state.clip.Intersect(shape, FillRule::NonZero, session_.scratch.rasterizer);
        }
        if (!state.clip.box.IsEmpty()) ContentRenderer(session_, canvas, scope_, state).Run(guard.Content());
    }

    static size_t Bytes(const IntRect& area) { return static_cast<size_t>(area.Area()) * sizeof(Pixel); }

    RenderSession& session_;
    const IPtr<IPdfStreamObj> stream_;
    const std::shared_ptr<const ResourceScope> scope_;
    const Matrix toPixels_;
    const Rect box_;
    const double stepX_, stepY_;
    RenderGraphicsState state_;  // that each repetition starts with
};

}  // namespace

std::shared_ptr<const PaintSource> ContentRenderer::MakePatternSampler(const Paint& paint, const IntRect& needed) {
    const PatternPaint& pattern = *paint.pattern;
    const auto prepare = [&](const IntRect& area) -> PreparedPattern {
        const ObjectSource& source = pattern.scope->Source();
        const Matrix toPixels = ReadMatrix(source, pattern.dict) * pattern.base;
        if (source.IntKey(pattern.dict, "PatternType", 0) != 2) {
            return AsStream(pattern.dict) ? Tiling(session_, paint, toPixels).Prepare(area) : PreparedPattern();
        }
        const IPtr<IPdfObj> shading = source.ResolveKey(pattern.dict, "Shading");
        const bool isMesh = AsStream(shading) != nullptr;  // drawn into pixels; the others are worked out when asked
        return {MakeShadingSource(*pattern.scope, shading, toPixels, area, true), isMesh ? area : kEverywhere,
                isMesh ? static_cast<size_t>(area.Area()) * sizeof(Pixel) : 0};
    };
    return session_.patterns.Get({pattern.dict.get(), pattern.base, paint.color}, needed, canvas_.Box(), prepare);
}

void ContentRenderer::RasterizeShading(const IPtr<IPdfObj>& shading) {
    const IntRect area = state_.clip.box;
    if (area.IsEmpty()) return;
    auto source = MakeShadingSource(*scope_, shading, state_.ctm, area, false);
    if (!source) return;
    UseInk(std::move(source), state_.fill.alpha, area);
    canvas_.FillArea(area);
}

}  // namespace tavro
