#pragma once

#include <memory>
#include <vector>

#include "engine/render/raster/blend_modes.h"
#include "engine/render/raster/clip_region.h"
#include "engine/render/raster/pixel_ops.h"
#include "engine/render/raster/pixel_rows.h"
#include "platform/base/memory.h"

namespace tavro {

// Shares from 0 to 255 for the pixels of a box; one value for everything outside.
struct Mask {
    IntRect box;
    uint8_t outside = 0;
    base::BlockVector<uint8_t> shares;

    Mask() = default;
    explicit Mask(const IntRect& area) : box(area), shares(area.PixelCount()) {}
    uint8_t* At(int x, int y) {
        return shares.data() + static_cast<size_t>(y - box.y0) * static_cast<size_t>(box.Width()) + (x - box.x0);
    }
    const uint8_t* At(int x, int y) const { return const_cast<Mask*>(this)->At(x, y); }
    // Multiplies a row of shares with the mask's.
    void Apply(int x, int y, int count, uint8_t* shares) const;
};

// The coverage of one glyph around its origin.
struct GlyphBitmap {
    IntRect box;
    std::vector<uint8_t> coverage;  // rows of Stride(), filled up with zeros
    bool isDrawnEachTime = false;   // it has colours of its own, or is too large
    bool isUnfinished = false;      // the render had to end: no later one may get it

    GlyphBitmap() = default;
    explicit GlyphBitmap(const IntRect& area);
    size_t Stride() const { return static_cast<size_t>(box.Width() + kBlockWidth - 1) / kBlockWidth * kBlockWidth; }
    uint8_t* At(int x, int y) { return coverage.data() + static_cast<size_t>(y - box.y0) * Stride() + (x - box.x0); }
    const uint8_t* At(int x, int y) const { return const_cast<GlyphBitmap*>(this)->At(x, y); }
};

// Pixels of a page or of a transparency group.
struct Surface {
    Bitmap bitmap;
    const Surface* backdrop = nullptr;  // of a group that is not isolated: what it blends with
    bool isKnockout = false;            // every object replaces the earlier ones
    std::vector<uint8_t> shape;         // what has been touched, kept for groups inside a knockout group
};

// What a shape is filled with. Rows are mostly asked for from the top down.
class PaintSource {
  public:
    virtual ~PaintSource() = default;
    virtual void Row(int x, int y, int count, Pixel* pixels) const = 0;
    // How much of each pixel belongs to the object, where that is not everywhere; false when it is.
    virtual bool Shape(int, int, int, uint8_t*) const { return false; }
    virtual bool IsOpaque() const { return false; }  // in every pixel
    virtual size_t Bytes() const { return 4096; }    // that it keeps alive, roughly
};

struct Compositing {
    std::shared_ptr<const Mask> softMask{};
    TBlendMode blendMode = TBlendMode::Normal;
    uint8_t alpha = 255;
    bool alphaIsShape = false;  // in a knockout group the object then replaces only that share of the earlier ones
    friend bool operator==(const Compositing&, const Compositing&) = default;
};

// With what a shape is painted, and through what.
struct Ink {
    ClipRegion clip;
    Compositing compositing{};
    Pixel color = 0;  // opaque; for want of a source
    std::shared_ptr<const PaintSource> source{};
    friend bool operator==(const Ink&, const Ink&) = default;
};

// How much of the first and of the last pixel in one direction is covered.
struct EndShares {
    uint8_t first = 255, last = 255;

    uint32_t At(int at, int from, int to) const { return at == from ? first : at == to - 1 ? last : 255; }
    // The shares for a part of the pixels from `from` to `to`.
    EndShares Of(int from, int to, int partFrom, int partTo) const {
        return {static_cast<uint8_t>(At(partFrom, from, to)), static_cast<uint8_t>(At(partTo - 1, from, to))};
    }
};

// Brings covered pixels onto a surface, through clip, soft mask and blend mode. What it is given lies within the
// surface and the clip's box.
class Painter {
  public:
    Painter(Surface& surface, const Ink& ink) : Painter(surface, ink, ink.source.get()) {}
    Painter(Surface& surface, const Ink& ink, const PaintSource* source);

    void Run(int y, int x0, int x1, uint32_t coverage) {
        constexpr int kShortRun = 4;
        if (!isPlainColor_ || x1 - x0 > kShortRun) return ClippedRun(y, x0, x1, coverage);
        const Pixel color = Scale(color_, coverage);
        Pixel* pixel = surface_.bitmap.At(x0, y);
        for (int x = x0; x < x1; ++x, ++pixel) *pixel = Over(color, *pixel);
    }
    void Area(const IntRect& area, EndShares columns = {}, EndShares rows = {});
    // The part within `area` of a glyph whose origin is at (x, y).
    void Glyph(const GlyphBitmap& glyph, int x, int y, const IntRect& area);

  private:
    void ClippedRun(int y, int x0, int x1, uint32_t coverage);
    void Paint(int y, int x0, int x1, uint32_t coverage);
    void Paint(int y, int x0, int x1, const uint8_t* coverage, uint32_t share);
    void Composite(int y, int x, int count, uint8_t* coverage);
    void CompositeKnockout(int y, int x, int count, Pixel* source, uint8_t* coverage);

    Surface& surface_;
    const CoverageRuns* const clip_;
    const Compositing& compositing_;
    const PaintSource* const source_;
    const bool isPlain_;       // it lies over what is there, and nothing else happens
    const bool isPlainColor_;  // and it is one colour, not clipped by a shape
    const Pixel color_;        // with its alpha when it is plain
};

}  // namespace tavro
