#pragma once

#include <bit>
#include <cstdint>
#include <cstdlib>
#include <span>
#include <utility>
#include <vector>

#include "engine/render/raster/bitmap.h"

namespace tavro {

enum class FillRule : uint8_t { NonZero, EvenOdd };

// Closed contours in 1/256 pixel.
struct Outline {
    struct Vertex {
        int32_t x, y;
    };
    // A few edges in a row and the heights that they span, so that a strip passes over them at once.
    struct Chain {
        uint32_t first, last;
        int32_t top, bottom;
    };
    std::vector<Vertex> vertices;
    std::vector<Chain> chains;

    size_t Bytes() const { return vertices.size() * sizeof(Vertex) + chains.size() * sizeof(Chain); }
    void Clear() {
        vertices.clear();
        chains.clear();
    }
};

// Turns closed outlines into coverage, exact to 1/256 pixel each way. Every edge adds its signed area to the pixels it
// crosses; the running sum along a row is the coverage. Only touched pixels are visited again, whatever the size of the
// shape, and the memory is clean for the next shape afterwards.
class Rasterizer {
  public:
    // Takes what of these chains of an outline falls into `box`. The outline counts from the top left corner of
    // `frame`.
    void Begin(const IntRect& box, const Outline& outline, std::span<const Outline::Chain> chains,
               const IntRect& frame);

    // Hands out what is covered as runs from left to right, rows from the top: sink(y, x0, x1, coverage 1 to 255).
    template <class Sink>
    void Finish(FillRule rule, Sink&& sink);
    // The coverage of all pixels of the box by the nonzero rule: quicker for shapes that are mostly edge.
    void FinishInto(uint8_t* rows, size_t stride);

  private:
    using Fixed = int32_t;                     // 1/256 pixel, from the corner of the box
    static constexpr int32_t kFull = 1 << 17;  // the sum in a fully covered pixel

    void Line(Fixed x0, Fixed y0, Fixed x1, Fixed y1);
    void LineAcrossBorder(Fixed x0, Fixed y0, Fixed x1, Fixed y1, int32_t sign);
    void LineInside(Fixed x0, Fixed y0, Fixed x1, Fixed y1, int32_t sign);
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
    std::vector<uint64_t> touched_;  // a bit for each cell that an edge crosses; the next cell has changed with it
};

template <class Sink>
void Rasterizer::Finish(FillRule rule, Sink&& sink) {
    const IntRect box = box_;
    const size_t words = words_;
    int32_t* cells = cells_.data();
    uint64_t* touched = touched_.data();
    for (int y = box.y0; y < box.y1; ++y, cells += stride_, touched += words) {
        int32_t sum = 0;
        int start = 0;
        uint32_t coverage = 0;
        uint64_t carry = 0;
        for (size_t word = 0; word < words; ++word) {
            const uint64_t crossed = std::exchange(touched[word], 0);
            for (uint64_t bits = crossed | crossed << 1 | carry; bits; bits &= bits - 1) {
                const int column = static_cast<int>(word) * 64 + std::countr_zero(bits);
                const int32_t change = std::exchange(cells[column], 0);
                if (change == 0) continue;
                const int x = std::min(box.x0 + column, box.x1);
                if (coverage && start < x) sink(y, start, x, coverage);
                sum += change;
                start = x;
                coverage = Coverage(sum, rule);
            }
            carry = crossed >> 63;
        }
        // An outline that leaves the box on the right has no edge there.
        if (coverage && start < box.x1) sink(y, start, box.x1, coverage);
    }
}

}  // namespace tavro
