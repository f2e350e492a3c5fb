/*
 * Brings coverage from runs, areas and glyphs onto a surface, after the clip has split it into
 * pieces. Plain colours and plain runs from a source are blended straight over the pixels.
 * Everything else goes through Composite in pieces of at most 1024 pixels, where the source's
 * pixels meet soft mask, blend mode and alpha. For plain painting color_ already holds the alpha,
 * so that it is applied once either way.
 */
#include "engine/render/raster/painter.h"

#include <cstring>

namespace tavro {

namespace {

constexpr int kChunk = 1024;  // pixels that are worked on at once

// What lies below a new object: the surface's own pixels over those that a non-isolated group started from.
void ReadBackdrop(const Surface* surface, int x, int y, int count, Pixel* result) {
    if (!surface) {
        std::fill_n(result, count, 0);
        return;
    }
    std::memcpy(result, surface->bitmap.At(x, y), static_cast<size_t>(count) * sizeof(Pixel));
    if (!surface->backdrop) return;
    Pixel below[kChunk];
    // This goes down through the groups until one has no backdrop. Each level keeps kChunk pixels
    // on the stack, so `count` may not exceed that.
    ReadBackdrop(surface->backdrop, x, y, count, below);
    BlendRow(below, count, result, 255);
    std::copy_n(below, count, result);
}

}  // namespace

void Mask::Apply(int x, int y, int count, uint8_t* row) const {
    if (y < box.y0 || y >= box.y1) return MultiplyShares(row, count, outside);
    // Splits the row into what lies left of the box, inside and right of it. With columns 10 to 20
    // and ten pixels from x = 5, `first` is 5 and `last` is 10: five pixels outside, five from the
    // mask.
    const int first = std::clamp(box.x0 - x, 0, count), last = std::clamp(box.x1 - x, first, count);
    MultiplyShares(row, first, outside);
    if (first < last) MultiplyShares(row + first, last - first, At(x + first, y));
    MultiplyShares(row + last, count - last, outside);
}

// Stride() reads the box, so the box has to be set before the coverage.
GlyphBitmap::GlyphBitmap(const IntRect& area)
    : box(area.IsEmpty() ? IntRect() : area), coverage(Stride() * static_cast<size_t>(box.Height())) {}

// Keeps references into the ink, which has to outlive the painter.
Painter::Painter(Surface& surface, const Ink& ink, const PaintSource* source)
    : surface_(surface),
      clip_(ink.clip.mask.get()),
      compositing_(ink.compositing),
      source_(source),
      isPlain_(!compositing_.softMask && compositing_.blendMode == TBlendMode::Normal && !surface.isKnockout &&
               surface.shape.empty()),
      isPlainColor_(isPlain_ && !source && !clip_),
      color_(isPlain_ ? Scale(ink.color, compositing_.alpha) : ink.color) {}

void Painter::Area(const IntRect& area, EndShares columns, EndShares rows) {
    // An end that is not full becomes a run of one pixel. In an area of one column x1 cannot fall
    // below x0, so that pixel is painted only once.
    const int x0 = area.x0 + (columns.first < 255), x1 = std::max(x0, area.x1 - (columns.last < 255));
    for (int y = area.y0; y < area.y1; ++y) {
        const uint32_t share = rows.At(y, area.y0, area.y1);
        if (area.x0 < x0) Run(y, area.x0, x0, MulShare(share, columns.first));
        if (x0 < x1) Run(y, x0, x1, share);
        if (x1 < area.x1) Run(y, x1, area.x1, MulShare(share, columns.last));
    }
}

void Painter::Glyph(const GlyphBitmap& glyph, int x, int y, const IntRect& area) {
    Bitmap& bitmap = surface_.bitmap;
    // The fast way blends rows in full blocks from the glyph's first column, so its whole width
    // must be there; rows at the top or bottom may be cut.
    const auto blockWidth = static_cast<int>(glyph.Stride());
    // The zeros that fill up its rows leave their pixels as they are, but those have to exist.
    if (isPlainColor_ && area.Width() == glyph.box.Width() && area.x0 + blockWidth <= bitmap.box.x1) {
        return BlendBlock(bitmap.At(area.x0, area.y0), static_cast<size_t>(bitmap.box.Width()), blockWidth,
                          area.Height(), color_, glyph.At(glyph.box.x0, area.y0 - y));
    }
    for (int row = area.y0; row < area.y1; ++row) {
        const auto paint = [&](int x0, int x1, uint32_t share) {
            Paint(row, x0, x1, glyph.At(x0 - x, row - y), share);
        };
        clip_ ? clip_->Within(row, area.x0, area.x1, paint) : paint(area.x0, area.x1, 255);
    }
}

void Painter::ClippedRun(int y, int x0, int x1, uint32_t coverage) {
    if (!clip_) return Paint(y, x0, x1, coverage);
    clip_->Within(y, x0, x1, [&](int from, int to, uint32_t share) { Paint(y, from, to, MulShare(coverage, share)); });
}

void Painter::Paint(int y, int x0, int x1, uint32_t coverage) {
    Pixel* const pixels = surface_.bitmap.At(x0, y);
    if (isPlain_ && !source_) return BlendColor(pixels, x1 - x0, Scale(color_, coverage));
    const uint32_t share = MulShare(coverage, compositing_.alpha);
    // Nothing of the old pixels would show, so the source writes straight onto them.
    if (isPlain_ && share == 255 && source_->IsOpaque()) return source_->Row(x0, y, x1 - x0, pixels);
    for (int x = x0; x < x1; x += kChunk) {
        const int count = std::min(kChunk, x1 - x);
        if (isPlain_) {
            Pixel source[kChunk];
            source_->Row(x, y, count, source);
            BlendRow(pixels + (x - x0), count, source, share);
        } else {
            uint8_t shares[kChunk];
            // The coverage goes in without alpha, which Composite applies itself.
            std::memset(shares, static_cast<int>(coverage), static_cast<size_t>(count));
            Composite(y, x, count, shares);
        }
    }
}

void Painter::Paint(int y, int x0, int x1, const uint8_t* coverage, uint32_t share) {
    if (isPlain_ && !source_) return BlendColor(surface_.bitmap.At(x0, y), x1 - x0, Scale(color_, share), coverage);
    uint8_t shares[kChunk];
    for (int x = x0; x < x1; x += kChunk) {
        const int count = std::min(kChunk, x1 - x);
        // A copy, since Composite changes the coverage it gets and the glyph's own must stay.
        std::memcpy(shares, coverage + (x - x0), static_cast<size_t>(count));
        MultiplyShares(shares, count, share);
        Composite(y, x, count, shares);
    }
}

void Painter::Composite(int y, int x, int count, uint8_t* coverage) {
    Pixel source[kChunk];
    if (source_) {
        source_->Row(x, y, count, source);
    } else {
        FillRow(source, static_cast<size_t>(count), color_);
    }
    if (surface_.isKnockout) return CompositeKnockout(y, x, count, source, coverage);
    // Shares join as a union: 128 on top of 128 gives about 192. This comes before soft mask and
    // alpha, so a faint object still counts as touching its pixels fully.
    if (!surface_.shape.empty()) {
        uint8_t* shape = surface_.shape.data() + (surface_.bitmap.At(x, y) - surface_.bitmap.pixels.data());
        uint8_t own[kChunk];
        const bool partial = source_ && source_->Shape(x, y, count, own);
        for (int i = 0; i < count; ++i) {
            const uint32_t added = partial ? MulShare(coverage[i], own[i]) : coverage[i];
            shape[i] = static_cast<uint8_t>(added + MulShare(shape[i], 255 - added));
        }
    }
    if (compositing_.softMask) compositing_.softMask->Apply(x, y, count, coverage);
    if (compositing_.blendMode != TBlendMode::Normal) {
        Pixel backdrop[kChunk];
        ReadBackdrop(&surface_, x, y, count, backdrop);
        BlendWithBackdrop(compositing_.blendMode, backdrop, source, count);
    }
    MultiplyShares(coverage, count, compositing_.alpha);
    BlendRow(surface_.bitmap.At(x, y), count, source, coverage);
}

// Composites in a knockout group: where the object is, it stands alone on what the group started from.
void Painter::CompositeKnockout(int y, int x, int count, Pixel* source, uint8_t* coverage) {
    if (compositing_.blendMode != TBlendMode::Normal) {
        Pixel backdrop[kChunk];
        // The surface's own pixels are left out, so that earlier objects of the group have no part
        // in the blend.
        ReadBackdrop(surface_.backdrop, x, y, count, backdrop);
        BlendWithBackdrop(compositing_.blendMode, backdrop, source, count);
    }
    // Opacity is kept apart from coverage because it weakens the object but, without alphaIsShape,
    // not what the object removes.
    uint8_t opacity[kChunk], own[kChunk];
    std::memset(opacity, compositing_.alpha, static_cast<size_t>(count));
    if (compositing_.softMask) compositing_.softMask->Apply(x, y, count, opacity);
    const bool partial = source_ && source_->Shape(x, y, count, own);
    Pixel* pixels = surface_.bitmap.At(x, y);
    uint8_t* shape =
        surface_.shape.empty() ? nullptr : surface_.shape.data() + (pixels - surface_.bitmap.pixels.data());
    for (int i = 0; i < count; ++i) {
        uint32_t touched = partial ? MulShare(coverage[i], own[i]) : coverage[i];
        // With coverage 255 and opacity 128 the object goes in at half strength and the old pixel
        // vanishes; with alphaIsShape, 127 of 255 parts of the old one stay.
        if (compositing_.alphaIsShape) touched = MulShare(touched, opacity[i]);
        // A group's pixels already have its shape in them.
        pixels[i] = Scale(Scale(source[i], coverage[i]), opacity[i]) + Scale(pixels[i], 255 - touched);
        if (shape) shape[i] = static_cast<uint8_t>(touched + MulShare(shape[i], 255 - touched));
    }
}

}  // namespace tavro
