/*
 * Turns tiling and shading patterns into sources that hand out pixels row by row, and paints
 * single shadings through the clip. A paint keeps its source together with the area it was made
 * for, so a later use inside that area costs nothing. A tiling runs its content through further
 * renderers into a bitmap of its own. Few repetitions are drawn at their place on the page; many
 * share one cell, which is looked up through the inverse matrix.
 */
#include "engine/render/content_renderer_paint.h"
#include "engine/render/shading_source.h"
#include "engine/render/stream_guard.h"

namespace tavro {

namespace {

// Up to this many repetitions are drawn one by one, each as sharp as the page.
constexpr double kMaxDrawnTiles = 30;
// A larger cell is drawn smaller, with both sides divided by the same number: 4000 by 4000 is four
// times the limit, so it becomes 2000 by 2000.
constexpr double kMaxCellPixels = 4'000'000;

// The steps are positive by the time tiles are counted or drawn, since they are divisors. The box
// may be larger or smaller than a step, giving overlaps or gaps.
struct Tiling {
    Matrix toPixels;
    Rect box;
    double stepX = 0, stepY = 0;
};

// Repetitions that stand alone: pixels of the page itself.
class PixelSource : public PaintSource {
  public:
    explicit PixelSource(Bitmap pixels) : pixels_(std::move(pixels)) {}
    void Row(int x, int y, int count, Pixel* pixels) const override {
        // Pixels outside the bitmap stay transparent, so a row may reach past the prepared area.
        std::fill_n(pixels, count, 0);
        const IntRect seen = IntRect{x, y, x + count, y + 1}.Intersected(pixels_.box);
        if (!seen.IsEmpty()) std::copy_n(pixels_.At(seen.x0, y), seen.Width(), pixels + (seen.x0 - x));
    }

  private:
    Bitmap pixels_;
};

// One cell, from its corner over one step each way, repeated without end.
class CellSource : public PaintSource {
  public:
    // `toCell` leads from the page's pixels to those of the cell.
    CellSource(Bitmap cell, const Matrix& toCell) : cell_(std::move(cell)), toCell_(toCell) {}

    void Row(int x, int y, int count, Pixel* pixels) const override {
        const double width = cell_.box.Width(), height = cell_.box.Height();
        const auto wrap = [](double v, double size) {
            // The floor makes negative positions wrap too: -3 in a cell of 10 gives -3 + 10 = 7.
            // Rounding can still yield the size itself, hence the limit to the last pixel.
            const double inside = v - std::floor(v / size) * size;
            return std::min(static_cast<int>(inside), static_cast<int>(size) - 1);
        };
        for (int i = 0; i < count; ++i) {
            // Sampled at the middle of the page's pixel.
            const Point p = toCell_.Apply(Point{x + i + 0.5, y + 0.5});
            pixels[i] = *cell_.At(wrap(p.x, width), wrap(p.y, height));
        }
    }

  private:
    Bitmap cell_;
    Matrix toCell_;
};

// The numbers of the repetitions whose box reaches into `seen` (in the pattern's space).
IntRect TilesWithin(const Tiling& tiling, const Rect& seen) {
    // The clamp comes before the cast, as a double beyond the range of int has no defined result.
    const auto index = [](double v) { return static_cast<int>(std::clamp(v, -1e8, 1e8)); };
    return {index(std::floor((seen.x0 - tiling.box.x1) / tiling.stepX) + 1),
            index(std::floor((seen.y0 - tiling.box.y1) / tiling.stepY) + 1),
            index(std::ceil((seen.x1 - tiling.box.x0) / tiling.stepX)),
            index(std::ceil((seen.y1 - tiling.box.y0) / tiling.stepY))};
}

}  // namespace

// The result belongs to `paint` and is valid until a later call replaces it. Null means nothing to
// paint; that is remembered as well, because the area stays set.
const PaintSource* ContentRenderer::MakePatternSampler(PatternPaint& paint) {
    if (!paint.area.IsEmpty()) {
        if (paint.area.Contains(state_.clip.box)) return paint.source.get();
        paint.area = surface_.bitmap.box;  // used in several places: once more, for all of them
    } else {
        // The first use prepares just what the clip lets through.
        paint.area = state_.clip.box;
    }
    paint.source = nullptr;
    const ObjectSource& source = paint.scope->Source();
    const IPtr<IPdfDict> dict = AsDict(paint.pattern);
    if (!dict || paint.area.IsEmpty()) return nullptr;
    const std::vector<double> m = source.Numbers(source.ResolveKey(dict, "Matrix"));
    // Pattern space goes through the pattern's own matrix first, then through the base. Fewer than
    // six numbers count as no matrix.
    const Matrix toPixels = (m.size() < 6 ? Matrix() : Matrix{m[0], m[1], m[2], m[3], m[4], m[5]}) * paint.base;
    if (source.IntKey(dict, "PatternType", 0) == 2) {
        paint.source = MakeShadingSource(*paint.scope, source.ResolveKey(dict, "Shading"), toPixels, paint.area, true);
    } else if (const IPtr<IPdfStreamObj> tiling = AsStream(dict)) {
        PrepareTiling(paint, tiling, toPixels);
    }
    return paint.source.get();
}

// Leaves the source null on each early return, which the caller passes on as nothing to paint.
void ContentRenderer::PrepareTiling(PatternPaint& paint, const IPtr<IPdfStreamObj>& pattern, const Matrix& toPixels) {
    const StreamGuard guard(session_, pattern.get());
    const ObjectSource& source = paint.scope->Source();
    const std::vector<double> box = source.Numbers(source.ResolveKey(pattern, "BBox"));
    if (!guard || box.size() < 4 || !toPixels.IsInvertible()) return;
    Tiling tiling{toPixels, Rect{box[0], box[1], box[2], box[3]}.Normalised()};
    // A missing or zero step falls back to the size of the box, so the tiles lie edge to edge; a
    // negative one counts by its size.
    const auto step = [&](const char* key, double size) {
        const double value = std::abs(source.RealKey(pattern, key, 0));
        return value > 0 ? value : size;
    };
    tiling.stepX = step("XStep", tiling.box.Width());
    tiling.stepY = step("YStep", tiling.box.Height());
    if (tiling.box.IsEmpty() || !(tiling.stepX > 0) || !(tiling.stepY > 0)) return;

    const IPtr<IPdfDict> resources = source.ResolveKeyDict(pattern, "Resources");
    const auto scope =
        resources ? std::make_shared<const ResourceScope>(source, resources, session_.cache) : paint.scope;
    const std::shared_ptr<const PsrContent> content = StreamContent(session_, source, pattern);
    const bool isUncolored = source.IntKey(pattern, "PaintType", 1) == 2;
    const auto drawTiles = [&](const IntRect& tiles, const Matrix& matrix, Surface& surface) {
        for (int row = tiles.y0; row < tiles.y1; ++row) {
            for (int column = tiles.x0; column < tiles.x1; ++column) {
                if (session_.IsStopped()) return;
                // A new state for each tile, so that nothing set in one carries over to the next.
                RenderGraphicsState state;
                // The shift stands first and is therefore in pattern units, before scaling or
                // rotation.
                state.ctm = Matrix::Translate(column * tiling.stepX, row * tiling.stepY) * matrix;
                state.clip.box = surface.bitmap.box;
                // The colour has to be in the state before the content runs, as the tile then
                // ignores colours of its own.
                if (isUncolored) state.fill.color = state.stroke.color = paint.color;
                Path outline;
                outline.AddRect(tiling.box, state.ctm);
                state.clip.Intersect(outline, FillRule::NonZero, session_.scratch.rasterizer);
                if (state.clip.box.IsEmpty()) continue;
                ContentRenderer tile(session_, surface, scope, state);
                if (isUncolored) tile.IgnoreColors();
                tile.Run(*content);
            }
        }
    };

    const IntRect& area = paint.area;
    // The page area is taken back into pattern space, where the tiles form a plain grid even if
    // the matrix rotates them.
    const Rect seen =
        toPixels.Inverted().Apply(Rect{double(area.x0), double(area.y0), double(area.x1), double(area.y1)});
    const IntRect tiles = TilesWithin(tiling, seen);
    Surface surface;
    if (tiles.IsEmpty()) return;
    // Multiplied as doubles, since the counts can be far too large for an int product.
    if (static_cast<double>(tiles.Width()) * tiles.Height() <= kMaxDrawnTiles) {
        surface.bitmap = Bitmap(area, 0);
        drawTiles(tiles, toPixels, surface);
        paint.source = std::make_unique<PixelSource>(std::move(surface.bitmap));
        return;
    }
    double width = std::hypot(toPixels.a, toPixels.b) * tiling.stepX;
    double height = std::hypot(toPixels.c, toPixels.d) * tiling.stepY;
    const double tooLarge = std::sqrt(std::max(1.0, width * height / kMaxCellPixels));
    width = std::clamp(std::round(width / tooLarge), 1.0, 20'000.0);
    height = std::clamp(std::round(height / tooLarge), 1.0, 20'000.0);
    surface.bitmap = Bitmap({0, 0, static_cast<int>(width), static_cast<int>(height)}, 0);
    // Uses the rounded size, so that one step fills the cell exactly and neighbouring copies meet
    // without a seam.
    const Matrix toCell =
        Matrix::Translate(-tiling.box.x0, -tiling.box.y0) * Matrix::Scale(width / tiling.stepX, height / tiling.stepY);
    // Boxes larger than the step reach into the cells next to theirs.
    IntRect overlapping =
        TilesWithin(tiling, {tiling.box.x0, tiling.box.y0, tiling.box.x0 + tiling.stepX, tiling.box.y0 + tiling.stepY});
    // Bounds the work for boxes much larger than their step to 17 tiles each way.
    overlapping = overlapping.Intersected({-8, -8, 9, 9});
    drawTiles(overlapping, toCell, surface);
    // From the page back to pattern space, then into the cell.
    paint.source = std::make_unique<CellSource>(std::move(surface.bitmap), toPixels.Inverted() * toCell);
}

// Works with the current matrix and without background. The clip's box limits what is computed,
// and the clip itself shapes what is painted.
void ContentRenderer::RasterizeShading(const IPtr<IPdfObj>& shading) {
    const IntRect area = state_.clip.box;
    if (area.IsEmpty()) return;
    const auto source = MakeShadingSource(*scope_, shading, state_.ctm, area, false);
    if (!source) return;
    Painter painter(surface_, state_.clip, CompositingFor(state_.fill.alpha), *source);
    FillArea(area, state_.clip, painter);
}

}  // namespace tavro
