/*
 * Keeps glyphs in two layers, outlines by font and bitmaps by font and size, so that a repeated
 * letter need not be read or rasterized again. Callers select a face and ask it for glyphs; both
 * layers add to one byte count, and once that is over its limit the next selection empties both.
 */
#include "engine/render/content/glyph_cache.h"

namespace tavro {

namespace {

constexpr size_t kMaxBytes = 12 << 20;
constexpr int kMaxSide = 400;  // a glyph may be any number of times larger than its font size

}  // namespace

GlyphBitmap GlyphCache::Draw(const Path& outline, const Matrix& toPixels, Rasterizer& rasterizer) {
    shape_.Clear();
    Flatten(outline, toPixels, kAnywhere, shape_);
    const IntRect box = IntRect::Around(shape_.Bounds());
    if (box.IsEmpty()) return {};
    GlyphBitmap glyph;
    // A side of 401 pixels gives a glyph with this flag and no coverage, so the caller has to draw
    // the outline itself.
    glyph.isDrawnEachTime = std::max(box.Width(), box.Height()) > kMaxSide;
    if (glyph.isDrawnEachTime) return glyph;
    glyph = GlyphBitmap(box);
    edges_.Clear();
    AppendOutline(shape_, box, edges_);
    rasterizer.Begin(box, edges_, edges_.chains, box);
    rasterizer.FinishInto(glyph.coverage.data(), glyph.Stride());
    return glyph;
}

const GlyphBitmap& GlyphCache::Face::Keep(uint64_t key, GlyphBitmap glyph) {
    // Goes to a single slot and not under its key, so the next request draws the glyph anew; the
    // reference lasts until another unfinished one arrives.
    if (glyph.isUnfinished) return unfinished_ = std::move(glyph);
    cache_.bytes_ += glyph.coverage.size() + 100;
    return glyphs_.try_emplace(key, std::move(glyph)).first->second;
}

size_t GlyphCache::FaceKeyHash::operator()(const FaceKey& key) const {
    size_t hash = std::hash<const void*>()(key.font);
    for (float v : {key.a, key.b, key.c, key.d}) hash = hash * 1'000'003 + std::hash<float>()(v);
    return hash;
}

std::shared_ptr<GlyphCache::Face> GlyphCache::Select(const std::shared_ptr<const PageFont>& font,
                                                     const Matrix& toPixels) {
    if (bytes_ > kMaxBytes) {
        faces_.clear();
        outlines_.clear();
        bytes_ = 0;
    }
    // Sizes are told apart in steps of 1/256: 12.001 becomes 3072/256 = 12 and shares the face
    // made for 12.
    const auto part = [](double v) { return static_cast<float>(std::round(v * 256) / 256); };
    const FaceKey key{font.get(), part(toPixels.a), part(toPixels.b), part(toPixels.c), part(toPixels.d)};
    std::shared_ptr<Face>& face = faces_[key];
    if (!face) face = std::make_shared<Face>(font, toPixels, *this);
    return face;
}

const Path& GlyphCache::Outline(const std::shared_ptr<const PageFont>& font, const TextCode& code) {
    FontOutlines& outlines = outlines_[font.get()];
    if (!outlines.font) outlines.font = font;
    const auto [place, isNew] = outlines.glyphs.try_emplace(code.code);
    // An outline that could not be read stays as an empty path, so the font is not asked again.
    if (isNew) {
        read_.verbs.clear();
        read_.points.clear();
        if (font->Outline(code, read_)) place->second.Append(read_, {});
        bytes_ += place->second.points.size() * sizeof(Point) + 100;
    }
    return place->second;
}

}  // namespace tavro
