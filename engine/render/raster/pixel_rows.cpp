/*
 * Applies the single-pixel arithmetic to whole rows and small blocks. Glyph blocks, stretching and
 * packing have versions that handle eight pixels per step, chosen at run time by HasWideVectors;
 * the other loops are handed to Vectorised as lambdas. StretchWide and PackWide return how many
 * pixels they have done, and their callers finish the rest one by one. Both ways must give the
 * same bytes, so a change to the arithmetic in one belongs in the other too.
 */
#include "engine/render/raster/pixel_rows.h"

#include "engine/render/raster/pixel_ops.h"
#include "engine/render/raster/wide_vectors.h"

#ifdef TAVRO_WIDE_VECTORS
#include <immintrin.h>
#endif

namespace tavro {

namespace {

#ifdef TAVRO_WIDE_VECTORS

// Scale() for eight pixels. Each share stands in both halves of its 32 bits.
TAVRO_WIDE_VECTORS __m256i ScaleEight(__m256i pixels, __m256i shares) {
    // The high half of t * 257 equals (t + (t >> 8)) >> 8, so the rounding matches Scale exactly.
    // A lane holds at most 255 * 255 + 128 = 65153 and cannot overflow as an unsigned number.
    const __m256i half = _mm256_set1_epi16(128), divisor = _mm256_set1_epi16(257);
    const __m256i even = _mm256_mullo_epi16(_mm256_and_si256(pixels, _mm256_set1_epi16(255)), shares);
    const __m256i odd = _mm256_mullo_epi16(_mm256_srli_epi16(pixels, 8), shares);
    return _mm256_or_si256(_mm256_mulhi_epu16(_mm256_add_epi16(even, half), divisor),
                           _mm256_slli_epi16(_mm256_mulhi_epu16(_mm256_add_epi16(odd, half), divisor), 8));
}

TAVRO_WIDE_VECTORS void BlendBlockWide(Pixel* pixels, size_t stride, int width, int height, Pixel color,
                                       const uint8_t* shares) {
    const __m256i ink = _mm256_set1_epi32(static_cast<int>(color));
    for (int y = 0; y < height; ++y, pixels += stride) {
        for (int x = 0; x < width; x += kBlockWidth, shares += kBlockWidth) {
            // Eight shares are read at a time and rows of shares follow each other without gaps,
            // which is why `width` must be a multiple of kBlockWidth.
            const __m256i eight = _mm256_cvtepu8_epi32(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(shares)));
            const __m256i above = ScaleEight(ink, _mm256_or_si256(eight, _mm256_slli_epi32(eight, 16)));
            // For a byte, xor with 255 is the same as 255 minus it: the share left for what lies
            // below.
            const __m256i left = _mm256_xor_si256(_mm256_srli_epi32(above, 24), _mm256_set1_epi32(255));
            auto* place = reinterpret_cast<__m256i*>(pixels + x);
            const __m256i below =
                ScaleEight(_mm256_loadu_si256(place), _mm256_or_si256(left, _mm256_slli_epi32(left, 16)));
            _mm256_storeu_si256(place, _mm256_add_epi32(above, below));
        }
    }
}

// Eight places lie among eight pixels, which are loaded at once. Returns how many it has done.
TAVRO_WIDE_VECTORS int StretchWide(const Pixel* source, const uint32_t* places, Pixel* pixels, int count) {
    const __m256i low = _mm256_set1_epi16(255);
    int done = 0;
    for (; done + 8 <= count; done += 8) {
        // Places may rise or fall, so the leftmost pixel is at one end of the eight. With steps of
        // at most 256 the last lies no more than 7 pixels from it, and each index fits the 0 to 7
        // that the permutation can address. `b` uses the same indices one pixel further on, so
        // nine pixels are read from `first`.
        const uint32_t first = std::min(places[done], places[done + 7]) >> 8;
        const __m256i eight = _mm256_loadu_si256(reinterpret_cast<const __m256i*>(places + done));
        const __m256i index = _mm256_sub_epi32(_mm256_srli_epi32(eight, 8), _mm256_set1_epi32(static_cast<int>(first)));
        const __m256i a =
            _mm256_permutevar8x32_epi32(_mm256_loadu_si256(reinterpret_cast<const __m256i*>(source + first)), index);
        const __m256i b = _mm256_permutevar8x32_epi32(
            _mm256_loadu_si256(reinterpret_cast<const __m256i*>(source + first + 1)), index);
        const __m256i share = _mm256_and_si256(eight, _mm256_set1_epi32(255));
        const __m256i ofB = _mm256_or_si256(share, _mm256_slli_epi32(share, 16));
        // Weights of 256 - share and share keep each 16-bit sum at 65280 or less, as in Mix.
        const __m256i ofA = _mm256_sub_epi16(_mm256_set1_epi16(256), ofB);
        const __m256i even = _mm256_add_epi16(_mm256_mullo_epi16(_mm256_and_si256(a, low), ofA),
                                              _mm256_mullo_epi16(_mm256_and_si256(b, low), ofB));
        const __m256i odd = _mm256_add_epi16(_mm256_mullo_epi16(_mm256_srli_epi16(a, 8), ofA),
                                             _mm256_mullo_epi16(_mm256_srli_epi16(b, 8), ofB));
        // The even channels move down into the low bytes, while the odd ones already stand in the
        // high bytes and only lose their fraction.
        _mm256_storeu_si256(reinterpret_cast<__m256i*>(pixels + done),
                            _mm256_or_si256(_mm256_srli_epi16(even, 8), _mm256_andnot_si256(low, odd)));
    }
    return done;
}

// Returns how many pixels it has done. Each step writes eight bytes too many, which the next pixels cover.
template <char kFirst, char kLast>
TAVRO_WIDE_VECTORS int PackWide(const Pixel* pixels, uint8_t* bytes, int count) {
    // The shuffle works within each half of 16 bytes and leaves 12 packed bytes at the front of
    // both.
    const __m256i order = _mm256_broadcastsi128_si256(_mm_setr_epi8(
        kFirst, 1, kLast, kFirst + 4, 5, kLast + 4, kFirst + 8, 9, kLast + 8, kFirst + 12, 13, kLast + 12, 0, 0, 0, 0));
    // Joins the two groups of three 32-bit words into 24 bytes without a gap.
    const __m256i joined = _mm256_setr_epi32(0, 1, 2, 4, 5, 6, 7, 7);
    int done = 0;
    // A step stores 32 bytes, the room of 10 2/3 packed pixels, so 11 must remain. Of 20 pixels,
    // two steps do 16 and the caller packs the last 4.
    for (; done + 11 <= count; done += 8, bytes += 24) {
        const __m256i eight = _mm256_loadu_si256(reinterpret_cast<const __m256i*>(pixels + done));
        _mm256_storeu_si256(reinterpret_cast<__m256i*>(bytes),
                            _mm256_permutevar8x32_epi32(_mm256_shuffle_epi8(eight, order), joined));
    }
    return done;
}

#endif

template <char kFirst, char kLast>
void Pack(const Pixel* pixels, uint8_t* bytes, int count) {
    int i = 0;
#ifdef TAVRO_WIDE_VECTORS
    if (HasWideVectors()) i = PackWide<kFirst, kLast>(pixels, bytes, count);
#endif
    // PackWide moved only its own copy of `bytes`, so the pixels it has done are skipped here.
    for (bytes += 3 * static_cast<size_t>(i); i < count; ++i) {
        const Pixel pixel = pixels[i];
        for (const int channel : {int{kFirst}, 1, int{kLast}}) *bytes++ = static_cast<uint8_t>(Channel(pixel, channel));
    }
}

}  // namespace

void FillRow(Pixel* pixels, size_t count, Pixel color) {
    Vectorised([=] { std::fill_n(pixels, count, color); });
}

void BlendColor(Pixel* pixels, int count, Pixel color) {
    // With full alpha nothing below shows through, and Over would give `color` itself.
    if (Alpha(color) == 255) return FillRow(pixels, static_cast<size_t>(count), color);
    Vectorised([=] {
        for (int i = 0; i < count; ++i) pixels[i] = Over(color, pixels[i]);
    });
}

void BlendColor(Pixel* pixels, int count, Pixel color, const uint8_t* shares) {
    Vectorised([=] {
        for (int i = 0; i < count; ++i) pixels[i] = Over(Scale(color, shares[i]), pixels[i]);
    });
}

void BlendRow(Pixel* pixels, int count, const Pixel* source, uint32_t share) {
    Vectorised([=] {
        // Scaling by 255 returns a pixel unchanged, so that step is left out, and the choice is
        // made once for the row.
        if (share == 255) {
            for (int i = 0; i < count; ++i) pixels[i] = Over(source[i], pixels[i]);
        } else {
            for (int i = 0; i < count; ++i) pixels[i] = Over(Scale(source[i], share), pixels[i]);
        }
    });
}

void BlendRow(Pixel* pixels, int count, const Pixel* source, const uint8_t* shares) {
    Vectorised([=] {
        for (int i = 0; i < count; ++i) pixels[i] = Over(Scale(source[i], shares[i]), pixels[i]);
    });
}

void BlendBlock(Pixel* pixels, size_t stride, int width, int height, Pixel color, const uint8_t* shares) {
#ifdef TAVRO_WIDE_VECTORS
    if (HasWideVectors()) return BlendBlockWide(pixels, stride, width, height, color, shares);
#endif
    for (int y = 0; y < height; ++y, pixels += stride, shares += width) BlendColor(pixels, width, color, shares);
}

void StretchRow(const Pixel* source, const uint32_t* places, Pixel* pixels, int count) {
    int i = 0;
#ifdef TAVRO_WIDE_VECTORS
    if (HasWideVectors()) i = StretchWide(source, places, pixels, count);
#endif
    // Finishes what is left, or the whole row without wide vectors. The pixel after the place is
    // read even when its share is 0. A place of 640 mixes pixels 2 and 3 evenly, as 640 = 2 * 256
    // + 128.
    for (; i < count; ++i) pixels[i] = Mix(source[places[i] >> 8], source[(places[i] >> 8) + 1], places[i] & 255);
}

void MultiplyShares(uint8_t* shares, int count, uint32_t by) {
    // 255 stands for the whole, so the shares would come out as they are.
    if (by == 255) return;
    Vectorised([=] {
        for (int i = 0; i < count; ++i) shares[i] = static_cast<uint8_t>(MulShare(shares[i], by & 255));
    });
}

void MultiplyShares(uint8_t* shares, int count, const uint8_t* by) {
    Vectorised([=] {
        for (int i = 0; i < count; ++i) shares[i] = static_cast<uint8_t>(MulShare(shares[i], by[i]));
    });
}

void PackRgb(const Pixel* pixels, uint8_t* bytes, int count) {
    Pack<0, 2>(pixels, bytes, count);
}

void PackBgr(const Pixel* pixels, uint8_t* bytes, int count) {
    Pack<2, 0>(pixels, bytes, count);
}

}  // namespace tavro
