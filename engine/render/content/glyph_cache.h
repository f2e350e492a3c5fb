#pragma once

#include <memory>
#include <unordered_map>

#include "engine/fonts/page_font.h"
#include "engine/render/raster/painter.h"

namespace tavro {

// Glyphs at the sizes at which pages show them. Belongs to one render at a time.
class GlyphCache {
  public:
    // Positions within a pixel that are told apart, each way.
    static constexpr int kSteps = 4;

    // The glyphs of one font at one size and direction.
    class Face {
      public:
        Face(std::shared_ptr<const PageFont> font, const Matrix& toPixels, GlyphCache& cache)
            : font_(std::move(font)), toPixels_(toPixels), cache_(cache) {}
        // `stepX` and `stepY` give the origin's place within its pixel. What is not there is made by draw(matrix).
        template <class Draw>
        const GlyphBitmap& Get(uint32_t code, int stepX, int stepY, Draw&& draw) {
            const uint64_t key = uint64_t{code} * kSteps * kSteps + static_cast<uint64_t>(stepY * kSteps + stepX);
            const auto known = glyphs_.find(key);
            if (known != glyphs_.end()) return known->second;
            Matrix m = toPixels_;
            m.e = static_cast<double>(stepX) / kSteps;
            m.f = static_cast<double>(stepY) / kSteps;
            return Keep(key, draw(m));
        }

      private:
        const GlyphBitmap& Keep(uint64_t key, GlyphBitmap glyph);

        const std::shared_ptr<const PageFont> font_;  // keeps its address from being used again
        const Matrix toPixels_;
        GlyphCache& cache_;
        std::unordered_map<uint64_t, GlyphBitmap> glyphs_;
        GlyphBitmap unfinished_;  // the latest
    };

    // Selects a font at a size. Only the directions and sizes of the matrix count.
    std::shared_ptr<Face> Select(const std::shared_ptr<const PageFont>& font, const Matrix& toPixels);
    // A glyph's outline in parts of the font size; stays until the next call of Select.
    const Path& Outline(const std::shared_ptr<const PageFont>& font, const TextCode& code);
    GlyphBitmap Draw(const Path& outline, const Matrix& toPixels, Rasterizer& rasterizer);

  private:
    struct FaceKey {
        const PageFont* font;
        float a, b, c, d;
        friend bool operator==(const FaceKey&, const FaceKey&) = default;
    };
    struct FaceKeyHash {
        size_t operator()(const FaceKey& key) const;
    };
    struct FontOutlines {
        std::shared_ptr<const PageFont> font;
        std::unordered_map<uint32_t, Path> glyphs;
    };

    size_t bytes_ = 0;
    std::unordered_map<FaceKey, std::shared_ptr<Face>, FaceKeyHash> faces_;
    std::unordered_map<const PageFont*, FontOutlines> outlines_;
    // Working memory
    base::GlyphOutline read_;
    PolygonList shape_;
    tavro::Outline edges_;
};

}  // namespace tavro
