/*
 * Shrinks a picture to a smaller grid by averaging, while its rows come in one at a time from the
 * top. AddRow() adds them up by column until the source rows of one result row are complete; then
 * the sums of neighbouring columns are joined and divided into finished samples. Finish() comes
 * last, fills up what is absent and gives the picture away.
 */
#include "engine/image/raster_reducer.h"

#include <algorithm>
#include <type_traits>

#include "platform/base/memory.h"

namespace tavro {
namespace {

// Where part `index` of `parts` starts when `length` pixels are dealt out as evenly as they go.
uint32_t Edge(uint32_t index, uint32_t length, uint32_t parts) {
    // The product needs 64 bits. 10 pixels in 4 parts have their edges at 0, 2, 5, 7 and 10, so
    // spans differ by one at most.
    return static_cast<uint32_t>(uint64_t{index} * length / parts);
}

// The means of columns. With the span known to the compiler, many are done at once. 0: it is not.
template <size_t kChannels, uint32_t kSpan, class Sum>
void MeansOf(const Sum* __restrict sums, size_t columns, uint32_t span, uint32_t rows, uint8_t* __restrict means) {
    using Total = std::conditional_t<sizeof(Sum) == 2 && kSpan != 0, int32_t, int64_t>;
    if (kSpan != 0) span = kSpan;
    const float scale = 1 / (static_cast<float>(span) * static_cast<float>(rows));
    for (size_t x = 0; x < columns; ++x) {
        for (size_t channel = 0; channel < kChannels; ++channel) {
            // Four sums of 16 bits fit in 32 bits; a span that is not known beforehand gets 64.
            Total total = 0;
            for (size_t i = 0; i < span; ++i) total += sums[(x * span + i) * kChannels + channel];
            means[x * kChannels + channel] =
                static_cast<uint8_t>(static_cast<int32_t>(static_cast<float>(total) * scale + 0.5f));
        }
    }
}

template <size_t kChannels, class Sum>
void Means(const Sum* sums, size_t columns, uint32_t span, uint32_t rows, uint8_t* means) {
    const auto of = span == 2   ? MeansOf<kChannels, 2, Sum>
                    : span == 4 ? MeansOf<kChannels, 4, Sum>
                                : MeansOf<kChannels, 0, Sum>;
    of(sums, columns, span, rows, means);
}

}  // namespace

RasterReducer::RasterReducer(uint32_t width, uint32_t height, int channels, uint32_t newWidth, uint32_t newHeight)
    : height_(height),
      rowSize_(size_t{width} * static_cast<size_t>(channels)),
      result_{newWidth, newHeight, channels, {}},
      finished_(size_t{newWidth} * static_cast<size_t>(channels)) {
    base::ReserveBlock(result_.samples, finished_.size() * newHeight);
    // Without runs AddRow() copies the rows as they are.
    if (newWidth == width && newHeight == height) return;
    // A result row takes at most one source row more than the quotient. Below 256 that is up to
    // 256 rows, and 256 * 255 = 65280 still fits in 16 bits. `newHeight` must not be 0.
    height / newHeight < 256 ? shortSums_.resize(rowSize_) : longSums_.resize(rowSize_);
    for (uint32_t x = 0; x < newWidth; ++x) {
        const uint32_t span = Edge(x + 1, width, newWidth) - Edge(x, width, newWidth);
        // Neighbours of equal span share a run: 100 columns to 25 make a single run of span 4.
        if (runs_.empty() || runs_.back().span != span) runs_.push_back({0, span});
        ++runs_.back().columns;
    }
}

void RasterReducer::AddRow(const uint8_t* row) {
    if (runs_.empty()) {
        result_.samples.insert(result_.samples.end(), row, row + rowSize_);
    } else {
        longSums_.empty() ? Add(row, shortSums_) : Add(row, longSums_);
    }
}

template <class Sum>
void RasterReducer::Add(const uint8_t* row, std::vector<Sum>& sums) {
    // The first row overwrites the old sums, so they need no clearing.
    if (rowsInSum_++ == 0) {
        std::copy_n(row, rowSize_, sums.begin());
    } else {
        std::transform(sums.begin(), sums.end(), row, sums.begin(),
                       [](Sum sum, uint8_t more) { return static_cast<Sum>(sum + more); });
    }
    // With 10 rows to 4, result rows are complete after 2, 5, 7 and 10 source rows.
    if (++sourceRow_ < Edge(resultRow_ + 1, height_, result_.height)) return;

    const size_t channels = static_cast<size_t>(result_.channels);
    const Sum* from = sums.data();
    uint8_t* to = finished_.data();
    for (const Run& run : runs_) {
        (channels == 1 ? Means<1, Sum> : Means<3, Sum>)(from, run.columns, run.span, rowsInSum_, to);
        from += run.columns * channels * run.span;
        to += run.columns * channels;
    }
    result_.samples.insert(result_.samples.end(), finished_.begin(), finished_.end());
    rowsInSum_ = 0;
    ++resultRow_;
}

Raster RasterReducer::Finish(const uint8_t* color) {
    const size_t channels = static_cast<size_t>(result_.channels);
    // `color` holds one byte a channel. A result row whose source rows came only in part is filled
    // with it too, and its sums are dropped.
    for (size_t i = 0; i < finished_.size(); ++i) finished_[i] = color[i % channels];
    while (result_.samples.size() < finished_.size() * result_.height) {
        result_.samples.insert(result_.samples.end(), finished_.begin(), finished_.end());
    }
    // The samples are moved out, so the reducer is used up after this.
    return std::move(result_);
}

}  // namespace tavro
