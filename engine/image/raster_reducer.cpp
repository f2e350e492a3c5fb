#include "engine/image/raster_reducer.h"

#include <algorithm>
#include <cstring>

namespace tavro {
namespace {

// Where part `index` of `parts` starts when `length` pixels are dealt out as evenly as they go.
uint32_t Edge(uint32_t index, uint32_t length, uint32_t parts) {
    return static_cast<uint32_t>(uint64_t{index} * length / parts);
}

}  // namespace

RasterReducer::RasterReducer(uint32_t width, uint32_t height, int channels, uint32_t newWidth, uint32_t newHeight)
    : width_(width), height_(height) {
    result_.width = newWidth;
    result_.height = newHeight;
    result_.channels = channels;
    const size_t rowSize = size_t{newWidth} * static_cast<size_t>(channels);
    result_.samples.resize(rowSize * newHeight);
    if (newWidth == width && newHeight == height) return;
    row_.resize(size_t{width} * static_cast<size_t>(channels));
    sums_.resize(rowSize);
    for (uint32_t x = 0; x <= newWidth; ++x) edges_.push_back(Edge(x, width, newWidth));
}

uint8_t* RasterReducer::NextRow() {
    if (!row_.empty()) return row_.data();
    return result_.samples.data() + size_t{resultRow_} * result_.width * static_cast<size_t>(result_.channels);
}

void RasterReducer::AddRow() {
    ++sourceRow_;
    if (row_.empty()) {
        ++resultRow_;
        return;
    }
    AddToSums();
    ++rowsInSum_;
    if (sourceRow_ == Edge(resultRow_ + 1, height_, result_.height)) FinishRow();
}

void RasterReducer::FillRest(const uint8_t* color) {
    const size_t channels = static_cast<size_t>(result_.channels);
    const size_t rowSize = result_.width * channels;
    for (size_t at = resultRow_ * rowSize; at < result_.samples.size(); at += channels) {
        std::memcpy(result_.samples.data() + at, color, channels);
    }
}

void RasterReducer::AddToSums() {
    const size_t channels = static_cast<size_t>(result_.channels);
    const uint8_t* source = row_.data();
    uint64_t* sum = sums_.data();
    for (uint32_t x = 0; x < result_.width; ++x, sum += channels) {
        const uint32_t count = edges_[x + 1] - edges_[x];
        if (channels == 1) {
            uint32_t total = 0;
            for (uint32_t i = 0; i < count; ++i) total += *source++;
            sum[0] += total;
        } else {
            uint32_t r = 0, g = 0, b = 0;
            for (uint32_t i = 0; i < count; ++i, source += 3) {
                r += source[0];
                g += source[1];
                b += source[2];
            }
            sum[0] += r;
            sum[1] += g;
            sum[2] += b;
        }
    }
}

void RasterReducer::FinishRow() {
    const size_t channels = static_cast<size_t>(result_.channels);
    uint8_t* target = result_.samples.data() + size_t{resultRow_} * result_.width * channels;
    for (uint32_t x = 0; x < result_.width; ++x) {
        const uint64_t pixels = uint64_t{edges_[x + 1] - edges_[x]} * rowsInSum_;
        for (size_t i = 0; i < channels; ++i)
            *target++ = static_cast<uint8_t>((sums_[x * channels + i] + pixels / 2) / pixels);
    }
    std::fill(sums_.begin(), sums_.end(), 0);
    rowsInSum_ = 0;
    ++resultRow_;
}

}  // namespace tavro
