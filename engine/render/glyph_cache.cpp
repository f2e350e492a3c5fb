#include "engine/render/glyph_cache.h"

#include <cstring>

namespace tavro {

namespace {

constexpr size_t kMaxBytes = 12 << 20;

}  // namespace

const GlyphBitmap& GlyphCache::Face::Get(const TextCode& code, int stepX, int stepY, Rasterizer& rasterizer) {
    const uint64_t key = uint64_t{code.code} * kSteps * kSteps + static_cast<uint64_t>(stepY * kSteps + stepX);
    if (key < simple_.size() && simple_[key]) return *simple_[key];
    const auto [place, isNew] = glyphs_.try_emplace(key);
    GlyphBitmap& glyph = place->second;
    if (code.code < 256) {
        simple_.resize(256 * kSteps * kSteps);
        simple_[key] = &glyph;
    }
    if (!isNew) return glyph;
    Matrix m = toPixels_;
    m.e = static_cast<double>(stepX) / kSteps;
    m.f = static_cast<double>(stepY) / kSteps;
    Polygons shape;
    Flatten(cache_.Outline(font_, code), m, shape);
    glyph.box = IntRect::Around(shape.Bounds());
    if (glyph.box.IsEmpty()) glyph.box = {};
    const auto width = static_cast<size_t>(glyph.box.Width());
    glyph.coverage.resize(width * static_cast<size_t>(glyph.box.Height()));
    FillPolygons(rasterizer, shape, FillRule::NonZero, glyph.box, [&](int y, int x0, int x1, uint32_t coverage) {
        uint8_t* row = glyph.coverage.data() + static_cast<size_t>(y - glyph.box.y0) * width;
        std::memset(row + (x0 - glyph.box.x0), static_cast<int>(coverage), static_cast<size_t>(x1 - x0));
    });
    cache_.bytes_ += glyph.coverage.size() + 100;
    return glyph;
}

size_t GlyphCache::FaceKeyHash::operator()(const FaceKey& key) const {
    size_t hash = std::hash<const void*>()(key.font);
    for (float v : {key.a, key.b, key.c, key.d}) hash = hash * 1'000'003 + std::hash<float>()(v);
    return hash;
}

GlyphCache::Face& GlyphCache::Select(const std::shared_ptr<const PageFont>& font, const Matrix& toPixels) {
    if (bytes_ > kMaxBytes) {
        faces_.clear();
        outlines_.clear();
        bytes_ = 0;
    }
    const auto part = [](double v) { return static_cast<float>(std::round(v * 256) / 256); };
    const FaceKey key{font.get(), part(toPixels.a), part(toPixels.b), part(toPixels.c), part(toPixels.d)};
    std::unique_ptr<Face>& face = faces_[key];
    if (!face) face = std::make_unique<Face>(font, toPixels, *this);
    return *face;
}

const Path& GlyphCache::Outline(const std::shared_ptr<const PageFont>& font, const TextCode& code) {
    FontOutlines& outlines = outlines_[font.get()];
    if (!outlines.font) outlines.font = font;
    const auto [place, isNew] = outlines.glyphs.try_emplace(code.code);
    if (isNew) {
        base::GlyphOutline outline;
        if (font->Outline(code, outline)) place->second.Append(outline, {});
        bytes_ += place->second.points.size() * sizeof(Point) + 100;
    }
    return place->second;
}

}  // namespace tavro
