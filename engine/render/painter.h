#pragma once

#include <memory>
#include <vector>

#include "engine/render/blend_modes.h"
#include "engine/render/path.h"
#include "engine/render/pixel_ops.h"

namespace tavro {

// Shares from 0 to 255 for the pixels of a box; one value for everything outside.
struct Mask {
    IntRect box;
    uint8_t outside = 0;
    std::vector<uint8_t> shares;

    Mask() = default;
    explicit Mask(const IntRect& area)
        : box(area), shares(static_cast<size_t>(area.Width()) * static_cast<size_t>(area.Height())) {}
    uint8_t* At(int x, int y) {
        return shares.data() + static_cast<size_t>(y - box.y0) * static_cast<size_t>(box.Width()) + (x - box.x0);
    }
    const uint8_t* At(int x, int y) const { return const_cast<Mask*>(this)->At(x, y); }
    // Multiplies a row of shares with the mask's.
    void Apply(int x, int y, int count, uint8_t* shares) const;
};

// Where painting reaches: a box of whole pixels, and coverage within it when the clip is no rectangle.
struct ClipRegion {
    IntRect box;
    std::shared_ptr<const Mask> mask;

    // `shape` is in pixels.
    void Intersect(const Path& shape, FillRule rule, Rasterizer& rasterizer);
    void Intersect(const PolygonList& shape, FillRule rule, Rasterizer& rasterizer);
};

// The pixels of a page or of a transparency group.
struct Surface {
    Bitmap bitmap;
    const Surface* backdrop = nullptr;  // of a group that is not isolated: what it blends with
    bool isKnockout = false;            // every object replaces the earlier ones
    std::vector<uint8_t> shape;         // what has been touched, kept for groups inside a knockout group

    void KeepShape() { shape.assign(bitmap.pixels.size(), 0); }
};

// What a shape is filled with.
class PaintSource {
  public:
    virtual ~PaintSource() = default;
    virtual void Row(int x, int y, int count, Pixel* pixels) const = 0;
    // How much of each pixel belongs to the object, where that is not everywhere; false when it is.
    virtual bool Shape(int, int, int, uint8_t*) const { return false; }
};

struct Compositing {
    const Mask* softMask = nullptr;
    TBlendMode blendMode = TBlendMode::Normal;
    uint8_t alpha = 255;
};

// Brings covered pixels onto a surface, through clip, soft mask and blend mode.
class Painter {
  public:
    Painter(Surface& surface, const ClipRegion& clip, const Compositing& compositing, Pixel opaqueColor);
    Painter(Surface& surface, const ClipRegion& clip, const Compositing& compositing, const PaintSource& source);

    // Both within the clip's box.
    void Run(int y, int x0, int x1, uint32_t coverage) {
        if (!isPlain_) return GeneralRun(y, x0, x1, coverage);
        const Pixel color = coverage == 255 ? color_ : Scale(color_, coverage);
        Pixel* pixels = surface_.bitmap.At(x0, y);
        const int count = x1 - x0;
        if (Alpha(color) == 255) {
            std::fill_n(pixels, count, color);
        } else {
            const uint32_t left = 255 - Alpha(color);
            for (int i = 0; i < count; ++i) pixels[i] = color + Scale(pixels[i], left);
        }
    }
    void Row(int y, int x0, int x1, const uint8_t* coverage);

  private:
    void GeneralRun(int y, int x0, int x1, uint32_t coverage);
    void Composite(int y, int x, int count, uint8_t* coverage);
    void CompositeKnockout(int y, int x, int count, Pixel* source, uint8_t* coverage);

    Surface& surface_;
    const ClipRegion& clip_;
    const Compositing compositing_;
    const PaintSource* source_ = nullptr;
    Pixel color_ = 0;
    bool isPlain_ = false;  // one colour over what is there, without masks
};

// Fills shapes within the clip.
void Fill(Rasterizer& rasterizer, const PolygonList& shape, FillRule rule, const ClipRegion& clip, Painter& painter);
// Fills the whole clip.
void FillArea(const IntRect& area, const ClipRegion& clip, Painter& painter);

}  // namespace tavro
