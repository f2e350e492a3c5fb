/*
 * Resamples colour and alpha by averaging the source samples under each target pixel. Spans for
 * columns and rows are worked out once; each source row is then summed across, and the row sums
 * are weighted down the page. Colour is written first and alpha multiplied in afterwards, so the
 * two rasters may differ in size. Intermediate values keep extra bits and are rounded to bytes at
 * the end.
 */
#include "engine/render/picture_scaling.h"

#include "engine/render/pixel_ops.h"

namespace tavro {

namespace {

// The source samples under one scaled sample. The outer ones may count only in part, in 1/256.
struct Span {
    // Both ends are included; `total` is the sum of all weights and the divisor of the average.
    uint32_t first, last;
    uint32_t firstShare, lastShare;
    uint32_t total;
};

// Scaling 5 samples to 2 gives a ratio of 2.5. The first span runs from 0 to 640 in 1/256: samples
// 0 and 1 in full and sample 2 with 128, in total 640. The second starts with the other 128 of
// sample 2.
std::vector<Span> MakeSpans(uint32_t from, int to, int begin, int end) {
    std::vector<Span> spans;
    spans.reserve(static_cast<size_t>(end - begin));
    const double ratio = static_cast<double>(from) / to;
    for (int i = begin; i < end; ++i) {
        const auto low = static_cast<uint64_t>(i * ratio * 256 + 0.5);
        // When enlarging, a span may be narrower than 1/256; it still gets one unit, so that it
        // always covers a sample.
        const auto high = std::max(low + 1, static_cast<uint64_t>((i + 1) * ratio * 256 + 0.5));
        Span span{};
        span.first = std::min(static_cast<uint32_t>(low >> 8), from - 1);
        // `high` is not included, so a span that ends exactly on a border does not take in the
        // next sample.
        span.last = std::min(static_cast<uint32_t>((high - 1) >> 8), from - 1);
        // One sample makes up the whole average, however little of it is covered; `lastShare`
        // stays 0 so that it is not counted twice.
        if (span.first == span.last) {
            span.firstShare = 256;
            span.total = 256;
        } else {
            span.firstShare = 256 - static_cast<uint32_t>(low & 255);
            span.lastShare = static_cast<uint32_t>((high - 1) & 255) + 1;
            span.total = span.firstShare + span.lastShare + (span.last - span.first - 1) * 256;
        }
        spans.push_back(span);
    }
    return spans;
}

template <int kChannels>
void SumRow(const uint8_t* row, const std::vector<Span>& spans, uint32_t* sums) {
    for (const Span& span : spans) {
        const uint8_t* sample = row + size_t{span.first} * kChannels;
        uint32_t sum[kChannels];
        for (int c = 0; c < kChannels; ++c) sum[c] = 0;
        for (uint32_t i = span.first + 1; i < span.last; ++i) {
            for (int c = 0; c < kChannels; ++c)
                sum[c] += sample[(i - span.first) * kChannels + static_cast<uint32_t>(c)];
        }
        const uint8_t* last = row + size_t{span.last} * kChannels;
        for (int c = 0; c < kChannels; ++c) {
            // Samples 100 and 200 with shares 256 and 128 give 51200; times 256 over 384 that is
            // 34133, or 133.33 in 1/256.
            const uint64_t weighted = uint64_t{sum[c]} * 256 + sample[c] * span.firstShare + last[c] * span.lastShare;
            *sums++ = static_cast<uint32_t>(weighted * 256 / span.total);  // 8 more bits, so that rounding happens once
        }
    }
}

// Writes each finished row as put(row, samples).
template <int kChannels, class Put>
void ScaleRaster(const Raster& raster, int width, int height, const IntRect& part, Put&& put) {
    const size_t samples = static_cast<size_t>(part.Width()) * kChannels;
    std::vector<uint8_t> result(samples);
    // At its own size the picture needs no averaging, and its rows are passed on without a copy.
    if (static_cast<int>(raster.width) == width && static_cast<int>(raster.height) == height) {
        for (int y = part.y0; y < part.y1; ++y) {
            put(y, raster.Row(static_cast<uint32_t>(y)) + static_cast<size_t>(part.x0) * kChannels);
        }
        return;
    }
    const std::vector<Span> columns = MakeSpans(raster.width, width, part.x0, part.x1);
    const std::vector<Span> rows = MakeSpans(raster.height, height, part.y0, part.y1);
    std::vector<uint32_t> sums(samples);
    std::vector<uint64_t> total(samples);
    // The row whose sums are at hand, at first none. Neighbouring target rows often share a source
    // row, above all when enlarging, and it is then summed once.
    uint32_t summedRow = UINT32_MAX;
    for (int y = part.y0; y < part.y1; ++y) {
        const Span& span = rows[static_cast<size_t>(y - part.y0)];
        std::fill(total.begin(), total.end(), 0);
        for (uint32_t row = span.first; row <= span.last; ++row) {
            if (row != summedRow) SumRow<kChannels>(raster.Row(row), columns, sums.data());
            summedRow = row;
            const uint32_t share = row == span.first ? span.firstShare : row == span.last ? span.lastShare : 256;
            // 64 bits, because more than 257 full rows of white would overflow 32.
            for (size_t i = 0; i < samples; ++i) total[i] += uint64_t{sums[i]} * share;
        }
        const double k = 1.0 / (256.0 * span.total);
        for (size_t i = 0; i < samples; ++i) result[i] = static_cast<uint8_t>(static_cast<double>(total[i]) * k + 0.5);
        put(y, result.data());
    }
}

}  // namespace

Bitmap ScalePicture(const Picture& picture, int width, int height, const IntRect& part) {
    Bitmap bitmap(part, 0);
    const auto count = static_cast<size_t>(part.Width());
    if (picture.color.IsEmpty()) return bitmap;
    if (picture.color.channels == 3) {
        ScaleRaster<3>(picture.color, width, height, part, [&](int y, const uint8_t* row) {
            Pixel* pixels = bitmap.At(part.x0, y);
            for (size_t i = 0; i < count; ++i) pixels[i] = OpaquePixel(row[3 * i], row[3 * i + 1], row[3 * i + 2]);
        });
    } else {
        const bool isStencil = picture.isStencil;
        ScaleRaster<1>(picture.color, width, height, part, [&](int y, const uint8_t* row) {
            Pixel* pixels = bitmap.At(part.x0, y);
            // The product copies the sample into all four bytes: 128 becomes 0x80808080, white at
            // half coverage with its colour already multiplied. Other pictures get full alpha
            // instead, here 0xFF808080.
            for (size_t i = 0; i < count; ++i) pixels[i] = row[i] * 0x01010101u | (isStencil ? 0 : 0xFF000000);
        });
    }
    if (!picture.alpha.IsEmpty()) {
        ScaleRaster<1>(picture.alpha, width, height, part, [&](int y, const uint8_t* row) {
            Pixel* pixels = bitmap.At(part.x0, y);
            // Applied to the finished pixel, as colours must stay multiplied by their alpha.
            for (size_t i = 0; i < count; ++i) pixels[i] = Scale(pixels[i], row[i]);
        });
    }
    return bitmap;
}

}  // namespace tavro
