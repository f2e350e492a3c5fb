/*
 * Turns glyph outlines into coverage bitmaps and keeps both for reuse. Bitmaps belong to a face,
 * which stands for a font under a rounded matrix, while outlines are kept per font without a
 * matrix. Both add to one byte count, and Select empties everything once that is too high, so a
 * reference from Outline must not be used after a later Select.
 */
#include "engine/render/glyph_cache.h"

#include <cstring>

namespace tavro {

namespace {

constexpr size_t kMaxBytes = 12 << 20;

}  // namespace

GlyphBitmap DrawGlyphOutline(const Path& outline, const Matrix& toPixels, Rasterizer& rasterizer) {
    GlyphBitmap glyph;
    PolygonList shape;
    Flatten(outline, toPixels, shape);
    glyph.box = IntRect::Around(shape.Bounds());
    // A glyph without marks, such as a space, gets a plain zero box, so the sizes below are 0.
    if (glyph.box.IsEmpty()) glyph.box = {};
    const auto width = static_cast<size_t>(glyph.box.Width());
    glyph.coverage.resize(width * static_cast<size_t>(glyph.box.Height()));
    FillPolygons(rasterizer, shape, FillRule::NonZero, glyph.box, [&](int y, int x0, int x1, uint32_t coverage) {
        // Rows count from the box's corner: with y0 at -12 and a width of 4, y = -10 starts at
        // byte 8. Bytes that no span reaches stay 0.
        uint8_t* row = glyph.coverage.data() + static_cast<size_t>(y - glyph.box.y0) * width;
        std::memset(row + (x0 - glyph.box.x0), static_cast<int>(coverage), static_cast<size_t>(x1 - x0));
    });
    return glyph;
}

const GlyphBitmap& GlyphCache::Face::Keep(uint64_t key, GlyphBitmap glyph) {
    constexpr uint64_t kSimpleKeys = 256 * kSteps * kSteps;
    cache_.bytes_ += glyph.coverage.size() + 100;
    const GlyphBitmap& kept = glyphs_.insert_or_assign(key, std::move(glyph)).first->second;
    if (key < kSimpleKeys) {
        // A table for finding frequent keys by index. Its pointers lead into glyphs_, whose
        // elements must therefore stay in place when it grows.
        simple_.resize(kSimpleKeys);
        simple_[key] = &kept;
    }
    return kept;
}

size_t GlyphCache::FaceKeyHash::operator()(const FaceKey& key) const {
    size_t hash = std::hash<const void*>()(key.font);
    for (float v : {key.a, key.b, key.c, key.d}) hash = hash * 1'000'003 + std::hash<float>()(v);
    return hash;
}

std::shared_ptr<GlyphCache::Face> GlyphCache::Select(const std::shared_ptr<const PageFont>& font,
                                                     const Matrix& toPixels) {
    // Done before the lookup, so the face returned is not among those dropped. The limit may be
    // passed between two calls.
    if (bytes_ > kMaxBytes) {
        faces_.clear();
        outlines_.clear();
        bytes_ = 0;
    }
    // Steps of 1/256 let nearly equal matrices share a face: 12.001 becomes 12. The offset is not
    // part of the key.
    const auto part = [](double v) { return static_cast<float>(std::round(v * 256) / 256); };
    const FaceKey key{font.get(), part(toPixels.a), part(toPixels.b), part(toPixels.c), part(toPixels.d)};
    std::shared_ptr<Face>& face = faces_[key];
    if (!face) face = std::make_shared<Face>(font, toPixels, *this);
    return face;
}

const Path& GlyphCache::Outline(const std::shared_ptr<const PageFont>& font, const TextCode& code) {
    FontOutlines& outlines = outlines_[font.get()];
    // Holding the font keeps its address, which is the key, from being reused by another font.
    if (!outlines.font) outlines.font = font;
    const auto [place, isNew] = outlines.glyphs.try_emplace(code.code);
    if (isNew) {
        base::GlyphOutline outline;
        // A failed outline stays as an empty path and is not tried again.
        if (font->Outline(code, outline)) place->second.Append(outline, {});
        bytes_ += place->second.points.size() * sizeof(Point) + 100;
    }
    return place->second;
}

}  // namespace tavro
