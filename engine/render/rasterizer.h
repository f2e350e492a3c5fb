#pragma once

#include <bit>
#include <cstdint>
#include <cstdlib>
#include <utility>
#include <vector>

#include "engine/render/bitmap.h"

namespace tavro {

enum class FillRule : uint8_t { NonZero, EvenOdd };

// Turns closed outlines into coverage, exact to 1/256 pixel each way. Every edge adds its signed area to the pixels it
// crosses; the running sum along a row is the coverage. Only touched pixels are visited again, whatever the size of the
// shape, and the memory is clean for the next shape afterwards.
class Rasterizer {
  public:
    // Shapes larger than this are done in several bands, so that the memory stays small at any size of page.
    static constexpr int64_t kMaxCells = 1 << 21;

    // The pixels whose coverage is wanted; what lies outside costs nothing.
    void Begin(const IntRect& box);
    // An edge of a contour. Every contour has to be closed.
    void Line(Point from, Point to) {
        LineFixed(ToFixed(from.x, box_.x0), ToFixed(from.y, box_.y0), ToFixed(to.x, box_.x0), ToFixed(to.y, box_.y0));
    }

    // Hands out what is covered as runs from left to right, rows from the top: sink(y, x0, x1, coverage 1 to 255).
    template <class Sink>
    void Finish(FillRule rule, Sink&& sink);

  private:
    using Fixed = int32_t;                     // 1/256 pixel, from the corner of the box
    static constexpr int32_t kFull = 1 << 17;  // the sum in a fully covered pixel

    static Fixed ToFixed(double v, int origin) {
        constexpr double kFar = 4'000'000;  // pixels; 2^31 / 256 with room for sums
        return static_cast<Fixed>(std::floor(std::clamp(v - origin, -kFar, kFar) * 256 + 0.5));
    }
    void LineFixed(Fixed x0, Fixed y0, Fixed x1, Fixed y1);
    void LineInside(Fixed x0, Fixed y0, Fixed x1, Fixed y1, int32_t sign);
    void RowPiece(int row, Fixed xa, Fixed xb, int32_t dy);
    void Add(int row, int column, int32_t dy, int32_t xSum) {
        int32_t* cell = cells_.data() + static_cast<size_t>(row) * stride_ + static_cast<size_t>(column);
        cell[0] += dy * (512 - xSum);
        cell[1] += dy * xSum;
        uint64_t* touched = touched_.data() + static_cast<size_t>(row) * words_;
        touched[column >> 6] |= uint64_t{1} << (column & 63);
        touched[(column + 1) >> 6] |= uint64_t{1} << ((column + 1) & 63);
    }
    static uint32_t Coverage(int32_t sum, FillRule rule) {
        int32_t area = std::abs(sum);
        if (rule == FillRule::EvenOdd) {
            area &= 2 * kFull - 1;
            if (area > kFull) area = 2 * kFull - area;
        }
        return static_cast<uint32_t>(std::min(area, kFull) * 255 + kFull / 2) >> 17;
    }

    IntRect box_;
    size_t stride_ = 0, words_ = 0;
    std::vector<int32_t> cells_;     // all 0 between two shapes
    std::vector<uint64_t> touched_;  // a bit for each cell that an edge has changed
};

template <class Sink>
void Rasterizer::Finish(FillRule rule, Sink&& sink) {
    const int width = box_.Width();
    for (int row = 0; row < box_.Height(); ++row) {
        int32_t* cells = cells_.data() + static_cast<size_t>(row) * stride_;
        uint64_t* touched = touched_.data() + static_cast<size_t>(row) * words_;
        int32_t sum = 0;
        int start = 0;
        uint32_t coverage = 0;
        for (size_t word = 0; word < words_; ++word) {
            for (uint64_t bits = std::exchange(touched[word], 0); bits; bits &= bits - 1) {
                const int column = static_cast<int>(word) * 64 + std::countr_zero(bits);
                const int32_t change = std::exchange(cells[column], 0);
                if (change == 0) continue;
                if (coverage && start < width) {
                    sink(row + box_.y0, start + box_.x0, std::min(column, width) + box_.x0, coverage);
                }
                sum += change;
                start = column;
                coverage = Coverage(sum, rule);
            }
        }
        // An outline that leaves the box on the right has no edge there.
        if (coverage && start < width) sink(row + box_.y0, start + box_.x0, box_.x1, coverage);
    }
}

}  // namespace tavro
