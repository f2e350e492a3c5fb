/*
 * Resizes pictures by averaging, one part of a row at a time. Footprint works out in whole numbers
 * which source samples a scaled one covers, and with what weights. RasterScaler prepares the
 * weights of its columns in the constructor; each request then averages source rows downwards into
 * a 16-bit buffer, and that buffer across. PictureScaler combines a scaler for the colour with one
 * for the alpha. The buffers are reused, so a result has to be used up before the same scaler is
 * asked again.
 */
#include "engine/render/paints/picture_scaling.h"

#include <cstring>

#include "engine/render/raster/pixel_ops.h"
#include "engine/render/raster/wide_vectors.h"

namespace tavro {

namespace {

// What one of `to` samples covers of `from` others.
class Footprint {
  public:
    // Each source sample is `to` units wide and each scaled one `from`, which keeps everything in
    // integers. Going from 5 to 2, sample 0 covers units 0 to 4 and so sources 0 to 2, and sample
    // 1 covers units 5 to 9 and so sources 2 to 4.
    Footprint(uint32_t from, int to, int index)
        : from_(from), to_(static_cast<uint64_t>(to)), start_(static_cast<uint64_t>(index) * from) {}

    uint32_t First() const { return static_cast<uint32_t>(start_ / to_); }
    uint32_t End() const { return static_cast<uint32_t>((start_ + from_ - 1) / to_ + 1); }
    // visit(sample, weight), with weights that add up to exactly 256.
    template <class Visit>
    void ForEach(Visit&& visit) const {
        uint64_t before = 0;
        for (uint32_t sample = First(); before < 256; ++sample) {
            // Rounds the running total and not the single weights, so that errors cannot add up.
            // Going from 5 to 2, sample 0 reaches 102, 205 and 256, which gives the weights 102,
            // 103 and 51.
            const uint64_t covered = (sample + 1) * to_ - start_;
            const uint64_t reached = covered >= from_ ? 256 : (covered * 256 + from_ / 2) / from_;
            if (reached > before) visit(sample, static_cast<uint16_t>(reached - before));
            before = reached;
        }
    }

  private:
    const uint64_t from_, to_, start_;
};

}  // namespace

// Needs x1 above x0, as the last column is looked up at x1 - 1. The raster is kept by reference
// and must outlive the scaler.
RasterScaler::RasterScaler(const Raster& raster, int width, int height, int x0, int x1)
    : raster_(raster),
      height_(height),
      x0_(x0),
      keepsSize_(static_cast<int>(raster.width) == width && static_cast<int>(raster.height) == height) {
    firstByte_ = Footprint(raster.width, width, x0).First() * static_cast<size_t>(raster.channels);
    endByte_ = Footprint(raster.width, width, x1 - 1).End() * static_cast<size_t>(raster.channels);
    if (keepsSize_) return;
    const auto count = static_cast<size_t>(x1 - x0);
    firstColumns_.reserve(count);
    for (int x = x0; x < x1; ++x) {
        const Footprint columns(raster.width, width, x);
        firstColumns_.push_back(columns.First());
        taps_ = std::max<size_t>(taps_, columns.End() - columns.First());
    }
    // Columns that cover fewer samples than the widest keep zeros behind their weights, so that
    // each can run over the same number of taps.
    weights_.resize(count * taps_);
    for (size_t i = 0; i < count; ++i) {
        Footprint(raster.width, width, x0 + static_cast<int>(i)).ForEach([&](uint32_t column, uint16_t weight) {
            weights_[i * taps_ + (column - firstColumns_[i])] = weight;
        });
    }
    // With room for what is read without a weight.
    row_.resize((firstColumns_.back() - firstColumns_.front() + taps_) * static_cast<size_t>(raster.channels) + 1);
    if (raster.channels == 3) {
        colorSums_.resize(count);
    } else {
        graySums_.resize(count);
        gray_.resize(count);
    }
}

// The raster's samples under a part of a scaled row, averaged downwards. They stand in 16 bits to be weighted again.
const uint16_t* RasterScaler::AverageRows(int x, int y, int count) {
    const auto channels = static_cast<size_t>(raster_.channels), from = static_cast<size_t>(x - x0_);
    const size_t first = firstColumns_[from];
    // The taps of the last columns may reach past the raster. Their weights there are 0, so
    // nothing has to be loaded for them.
    const size_t end = std::min<size_t>(firstColumns_[from + static_cast<size_t>(count) - 1] + taps_, raster_.width);
    const size_t size = (end - first) * channels;
    uint16_t* const sums = row_.data() + (first - firstColumns_.front()) * channels;
    uint32_t total = 0;
    Footprint(raster_.height, height_, y).ForEach([&](uint32_t row, uint16_t weight) {
        const uint8_t* const samples = raster_.Row(row) + first * channels;
        // The first row starts the sums afresh, with 128 for rounding, and the last divides by
        // 256. At most 128 + 255 * 256 = 65408 comes together, which fits 16 bits. A single row of
        // weight 256 is both first and last and comes out unchanged.
        const bool isFirst = total == 0, isLast = (total += weight) == 256;
        Vectorised([=] {
            for (size_t i = 0; i < size; ++i) {
                const auto sum = static_cast<uint16_t>((isFirst ? 128 : sums[i]) + samples[i] * weight);
                sums[i] = isLast ? sum >> 8 : sum;
            }
        });
    });
    return row_.data();
}

// load(column) gives the samples of a column, counted from the first that is needed at all.
template <class Sum, class Load>
void RasterScaler::AverageColumns(int x, int count, Sum* sums, Load load) const {
    const uint32_t* const firsts = firstColumns_.data() + (x - x0_);
    const uint32_t origin = firstColumns_.front();
    const auto average = [=, weights = weights_.data() + static_cast<size_t>(x - x0_) * taps_](auto taps) {
        for (size_t i = 0; i < static_cast<size_t>(count); ++i) {
            Sum sum = 0;
            for (size_t k = 0; k < taps; ++k)
                sum += static_cast<Sum>(load(firsts[i] - origin + k) * weights[i * taps + k]);
            sums[i] = sum;
        }
    };
    // Pictures are decoded at no more than a few times their size on the page, and a known count unrolls the loop.
    if (taps_ == 2) return average(std::integral_constant<size_t, 2>());
    if (taps_ == 3) return average(std::integral_constant<size_t, 3>());
    average(taps_);
}

const uint8_t* RasterScaler::Gray(int x, int y, int count) {
    if (keepsSize_) return raster_.Row(static_cast<uint32_t>(y)) + x;
    AverageColumns(x, count, graySums_.data(), [row = AverageRows(x, y, count)](size_t column) { return row[column]; });
    Vectorised([count, sums = graySums_.data(), gray = gray_.data()] {
        for (int i = 0; i < count; ++i) gray[i] = static_cast<uint8_t>((sums[i] + 128) >> 8);
    });
    return gray_.data();
}

void RasterScaler::Color(int x, int y, int count, Pixel* pixels) {
    const auto size = static_cast<size_t>(count);
    if (keepsSize_) {
        return Vectorised([=, row = raster_.Row(static_cast<uint32_t>(y)) + 3 * static_cast<size_t>(x)] {
            auto* const bytes = reinterpret_cast<uint8_t*>(pixels);
            for (size_t i = 0; i < size; ++i) {
                for (size_t c = 0; c < 3; ++c) bytes[4 * i + c] = row[3 * i + c];
                bytes[4 * i + 3] = 255;
            }
        });
    }
    // The three channels, and a fourth that does not count, go through one multiplication.
    AverageColumns(x, count, colorSums_.data(), [row = AverageRows(x, y, count)](size_t column) {
        // Each channel has 16 of the 64 bits and sums up to at most 255 * 256 = 65280, so none
        // carries into the next. At the last column this reads one value past the third channel,
        // for which row_ has an element to spare.
        uint64_t four;
        std::memcpy(&four, row + 3 * column, sizeof four);
        return four;
    });
    Vectorised([=, sums = colorSums_.data()] {
        for (size_t i = 0; i < size; ++i) {
            // Rounds three channels at once; then the high byte of each 16 bits moves to its place
            // in the pixel.
            const uint64_t four = sums[i] + 0x0080'0080'0080;
            pixels[i] =
                static_cast<Pixel>((four >> 8 & 0xFF) | (four >> 16 & 0xFF00) | (four >> 24 & 0xFF0000) | 0xFF000000);
        }
    });
}

// Covers only the bytes that the wanted columns need. A y past the last row is allowed, so a
// caller can look ahead without a test.
void RasterScaler::Prefetch(int y) const {
    constexpr size_t kCacheLine = 64;
    if (y >= height_) return;
    const Footprint rows(raster_.height, height_, y);
    for (uint32_t row = rows.First(), end = rows.End(); row < end; ++row) {
        for (size_t at = firstByte_; at < endByte_; at += kCacheLine) __builtin_prefetch(raster_.Row(row) + at);
    }
}

PictureScaler::PictureScaler(const Picture& picture, int width, int height, int x0, int x1) : picture_(picture) {
    if (!picture.color.IsEmpty()) color_.emplace(picture.color, width, height, x0, x1);
    if (!picture.alpha.IsEmpty()) alpha_.emplace(picture.alpha, width, height, x0, x1);
}

void PictureScaler::Prefetch(int y) const {
    if (color_) color_->Prefetch(y);
    if (alpha_) alpha_->Prefetch(y);
}

void PictureScaler::Row(int x, int y, int count, Pixel* pixels) {
    if (!color_) {
        std::fill_n(pixels, count, 0);
    } else if (picture_.color.channels == 3) {
        color_->Color(x, y, count, pixels);
    } else {
        // The multiplication copies the gray into all four bytes. 0x40 becomes 0x40404040, which
        // for a stencil is white already multiplied by its coverage; otherwise the alpha byte is
        // filled up, to 0xFF404040.
        Vectorised([=, gray = color_->Gray(x, y, count), alpha = picture_.isStencil ? 0 : OpaquePixel(0, 0, 0)] {
            for (int i = 0; i < count; ++i) pixels[i] = gray[i] * 0x01010101u | alpha;
        });
    }
    // Comes last, because it works on finished pixels, whichever way they were made.
    if (!alpha_) return;
    Vectorised([=, shares = alpha_->Gray(x, y, count)] {
        for (int i = 0; i < count; ++i) pixels[i] = Scale(pixels[i], shares[i]);
    });
}

}  // namespace tavro
