/*
 * Brings runs of covered pixels onto a surface, through clip, soft mask, alpha and blend mode.
 * Fill and FillArea cut shapes to the clip's box and hand the runs to a Painter. A plain colour
 * goes straight into the bitmap; other paint goes in chunks through Composite, which passes on to
 * CompositeKnockout when the surface is a knockout group. Pixels hold colours already multiplied
 * by their alpha, so scaling a whole pixel by a share from 0 to 255 makes it that much thinner.
 */
#include "engine/render/painter.h"

#include <cstring>

#ifdef __SSE2__
#include <emmintrin.h>
#endif

namespace tavro {

namespace {

// The buffers on the stack have this size, so ReadBackdrop, Composite and CompositeKnockout must
// not be given a larger count.
constexpr int kChunk = 256;  // pixels that are worked on at once

// What lies below a new object: the surface's own pixels over those that a non-isolated group started from.
void ReadBackdrop(const Surface* surface, int x, int y, int count, Pixel* result) {
    if (!surface) {
        std::fill_n(result, count, 0);
        return;
    }
    std::memcpy(result, surface->bitmap.At(x, y), static_cast<size_t>(count) * sizeof(Pixel));
    if (!surface->backdrop) return;
    // Each nested group on the way down needs a buffer of its own, as the recursion writes the
    // lower pixels while `result` still holds the upper ones. A surface without a backdrop ends
    // it.
    Pixel below[kChunk];
    ReadBackdrop(surface->backdrop, x, y, count, below);
    for (int i = 0; i < count; ++i) result[i] = Over(result[i], below[i]);
}

// Text is most of what pages show: an opaque colour through small pieces of coverage. Takes four pixels at a time and
// returns how many it has done.
int BlendFours(Pixel color, const uint8_t* coverage, Pixel* pixels, int count) {
    int i = 0;
#ifdef __SSE2__
    const __m128i zero = _mm_setzero_si128(), half = _mm_set1_epi16(128), full = _mm_set1_epi16(255);
    const __m128i ink = _mm_unpacklo_epi8(_mm_set1_epi32(static_cast<int>(color)), zero);
    for (; i + 4 <= count; i += 4) {
        int four;
        std::memcpy(&four, coverage + i, 4);
        if (four == 0) continue;
        auto* place = reinterpret_cast<__m128i*>(pixels + i);
        // All bits set means four shares of 255: the opaque colour replaces what was there, with
        // nothing to mix.
        if (four == -1) {
            _mm_storeu_si128(place, _mm_set1_epi32(static_cast<int>(color)));
            continue;
        }
        // Each share four times, once for each channel.
        __m128i shares = _mm_cvtsi32_si128(four);
        shares = _mm_unpacklo_epi8(shares, shares);
        shares = _mm_unpacklo_epi16(shares, shares);
        const __m128i below = _mm_loadu_si128(place);
        // Divides by 255 with rounding and without leaving 16 bits: the sum is at most 255 * 255.
        // Ink 200 at share 128 over 100 gives 25600 + 12700 = 38300, with the half 38428; adding
        // its own 256th, 150, and shifting by 8 gives 150.
        const auto mix = [&](__m128i share, __m128i under) {
            __m128i sum =
                _mm_add_epi16(_mm_mullo_epi16(ink, share), _mm_mullo_epi16(under, _mm_sub_epi16(full, share)));
            sum = _mm_add_epi16(sum, half);
            return _mm_srli_epi16(_mm_add_epi16(sum, _mm_srli_epi16(sum, 8)), 8);
        };
        _mm_storeu_si128(place, _mm_packus_epi16(mix(_mm_unpacklo_epi8(shares, zero), _mm_unpacklo_epi8(below, zero)),
                                                 mix(_mm_unpackhi_epi8(shares, zero), _mm_unpackhi_epi8(below, zero))));
    }
#else
    (void)color, (void)coverage, (void)pixels, (void)count;
#endif
    // Up to three pixels remain for the caller's loop; without SSE2 all of them do.
    return i;
}

}  // namespace

void Mask::Apply(int x, int y, int count, uint8_t* row) const {
    const auto multiplyOutside = [&](int from, int to) {
        for (int i = from; i < to; ++i) row[i] = static_cast<uint8_t>(MulShare(row[i], outside));
    };
    if (y < box.y0 || y >= box.y1) return multiplyOutside(0, count);
    // The part of the row inside the box. A row of 10 from x = 5 against a box from 10 to 20 gives
    // 5 and 10. A row wholly beside the box gives two equal numbers, and then At must not be
    // asked, as it doesn't check its place.
    const int first = std::clamp(box.x0 - x, 0, count), last = std::clamp(box.x1 - x, first, count);
    multiplyOutside(0, first);
    multiplyOutside(last, count);
    if (first == last) return;
    const uint8_t* own = At(x + first, y);
    for (int i = first; i < last; ++i) row[i] = static_cast<uint8_t>(MulShare(row[i], own[i - first]));
}

void ClipRegion::Intersect(const Path& shape, FillRule rule, Rasterizer& rasterizer) {
    Rect rect;
    // A rectangle narrows the box and leaves the mask as it is. The mask may then be larger than
    // the box, which does no harm: it finds its shares by its own box.
    if (shape.IsRect(rect)) {
        box = box.Intersected(IntRect::Around(rect));
        return;
    }
    PolygonList polygons;
    Flatten(shape, {}, polygons);
    Intersect(polygons, rule, rasterizer);
}

void ClipRegion::Intersect(const PolygonList& shape, FillRule rule, Rasterizer& rasterizer) {
    box = box.Intersected(IntRect::Around(shape.Bounds()));
    if (box.IsEmpty()) {
        mask = nullptr;
        return;
    }
    // A new mask, never a change to the old one: copies of this region may share that. It starts
    // with zeros, so pixels that no run reaches stay outside the clip.
    auto covered = std::make_shared<Mask>(box);
    FillPolygons(rasterizer, shape, rule, box, [&](int y, int x0, int x1, uint32_t coverage) {
        std::memset(covered->At(x0, y), static_cast<int>(coverage), static_cast<size_t>(x1 - x0));
    });
    if (mask) {
        for (int y = box.y0; y < box.y1; ++y) mask->Apply(box.x0, y, box.Width(), covered->At(box.x0, y));
    }
    mask = std::move(covered);
}

Painter::Painter(Surface& surface, const ClipRegion& clip, const Compositing& compositing, Pixel opaqueColor)
    : surface_(surface), clip_(clip), compositing_(compositing), color_(opaqueColor) {
    // Decided once, here. A mask given to the clip or a shape kept for the surface after this
    // would be missed by the quick way.
    isPlain_ = !clip.mask && !compositing.softMask && compositing.blendMode == TBlendMode::Normal &&
               !surface.isKnockout && surface.shape.empty();
    // The quick way never looks at alpha again. Otherwise the colour must stay opaque, because
    // Composite applies alpha itself and it would count twice.
    if (isPlain_) color_ = Scale(opaqueColor, compositing.alpha);
}

// The source is kept by address and must outlive the painter, like the surface and the clip.
// isPlain_ stays false, so every run goes through Composite.
Painter::Painter(Surface& surface, const ClipRegion& clip, const Compositing& compositing, const PaintSource& source)
    : surface_(surface), clip_(clip), compositing_(compositing), source_(&source) {}

void Painter::GeneralRun(int y, int x0, int x1, uint32_t coverage) {
    uint8_t shares[kChunk];
    for (int x = x0; x < x1; x += kChunk) {
        const int count = std::min(kChunk, x1 - x);
        // Filled anew for each chunk, since Composite changes the shares it is given. A run of 600
        // pixels goes as 256, 256 and 88.
        std::memset(shares, static_cast<int>(coverage), static_cast<size_t>(count));
        Composite(y, x, count, shares);
    }
}

void Painter::Row(int y, int x0, int x1, const uint8_t* coverage) {
    if (isPlain_) {
        Pixel* pixels = surface_.bitmap.At(x0, y);
        const Pixel color = color_;
        int done = Alpha(color) == 255 ? BlendFours(color, coverage, pixels, x1 - x0) : 0;
        for (; done < x1 - x0; ++done) pixels[done] = Over(Scale(color, coverage[done]), pixels[done]);
        return;
    }
    uint8_t shares[kChunk];
    for (int x = x0; x < x1; x += kChunk) {
        const int count = std::min(kChunk, x1 - x);
        std::memcpy(shares, coverage + (x - x0), static_cast<size_t>(count));
        Composite(y, x, count, shares);
    }
}

void Painter::Composite(int y, int x, int count, uint8_t* coverage) {
    // The clip comes first, so that the ends it covers fully are cut off below and the source
    // isn't asked for pixels that nobody sees.
    if (clip_.mask) clip_.mask->Apply(x, y, count, coverage);
    while (count && !coverage[0]) ++coverage, ++x, --count;
    while (count && !coverage[count - 1]) --count;
    if (!count) return;

    Pixel source[kChunk];
    if (source_) {
        source_->Row(x, y, count, source);
    } else {
        std::fill_n(source, count, color_);
    }
    // Goes off before soft mask and alpha are multiplied in: a knockout group needs the coverage
    // apart from the opacity.
    if (surface_.isKnockout) return CompositeKnockout(y, x, count, source, coverage);
    if (!surface_.shape.empty()) {
        // The shape has the bitmap's layout, so a pixel's offset serves for both. Shares join as a
        // union: 128 on top of 128 gives about 192. Soft mask and alpha are left out, because a
        // transparent object still touches its pixels.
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
        // Must come before the pixels are written, as the surface itself is part of the backdrop.
        // The blended colours replace those in `source`.
        ReadBackdrop(&surface_, x, y, count, backdrop);
        BlendWithBackdrop(compositing_.blendMode, backdrop, source, count);
    }
    Pixel* pixels = surface_.bitmap.At(x, y);
    const uint32_t alpha = compositing_.alpha;
    if (alpha != 255) {
        for (int i = 0; i < count; ++i) coverage[i] = static_cast<uint8_t>(MulShare(coverage[i], alpha));
    }
    for (int i = 0; i < count; ++i) pixels[i] = Over(Scale(source[i], coverage[i]), pixels[i]);
}

// Where the object is, it stands alone on what the group started from.
void Painter::CompositeKnockout(int y, int x, int count, Pixel* source, uint8_t* coverage) {
    if (compositing_.blendMode != TBlendMode::Normal) {
        Pixel backdrop[kChunk];
        // Starts at the group's backdrop, not at the surface: earlier objects of the group must
        // not show in the blend.
        ReadBackdrop(surface_.backdrop, x, y, count, backdrop);
        BlendWithBackdrop(compositing_.blendMode, backdrop, source, count);
    }
    uint8_t opacity[kChunk], own[kChunk];
    std::memset(opacity, compositing_.alpha, static_cast<size_t>(count));
    if (compositing_.softMask) compositing_.softMask->Apply(x, y, count, opacity);
    const bool partial = source_ && source_->Shape(x, y, count, own);
    Pixel* pixels = surface_.bitmap.At(x, y);
    uint8_t* shape =
        surface_.shape.empty() ? nullptr : surface_.shape.data() + (pixels - surface_.bitmap.pixels.data());
    for (int i = 0; i < count; ++i) {
        // What was there goes by the touched share, whatever the opacity. At full coverage and
        // alpha 128 the old pixel vanishes entirely and the new one stands half transparent.
        const uint32_t touched = partial ? MulShare(coverage[i], own[i]) : coverage[i];
        // A group's pixels already have its shape in them.
        pixels[i] = Scale(Scale(source[i], coverage[i]), opacity[i]) + Scale(pixels[i], 255 - touched);
        if (shape) shape[i] = static_cast<uint8_t>(touched + MulShare(shape[i], 255 - touched));
    }
}

void Fill(Rasterizer& rasterizer, const PolygonList& shape, FillRule rule, const ClipRegion& clip, Painter& painter) {
    // The box is cut here, the clip's mask in the painter, so both should come from the same clip.
    FillPolygons(rasterizer, shape, rule, clip.box,
                 [&](int y, int x0, int x1, uint32_t coverage) { painter.Run(y, x0, x1, coverage); });
}

void FillArea(const IntRect& area, const ClipRegion& clip, Painter& painter) {
    const IntRect box = area.Intersected(clip.box);
    if (box.IsEmpty()) return;
    for (int y = box.y0; y < box.y1; ++y) painter.Run(y, box.x0, box.x1, 255);
}

}  // namespace tavro
