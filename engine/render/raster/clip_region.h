#pragma once

#include <memory>
#include <span>
#include <vector>

#include "engine/render/raster/path.h"

namespace tavro {

// The coverage of a shape as runs of pixels, which take memory for its edges and none for its area.
class CoverageRuns {
  public:
    struct Run {
        int x0, x1;
        uint32_t coverage;
    };

    explicit CoverageRuns(int top) : top_(top) {}
    // Rows from the top, each from left to right.
    void Add(int y, const Run& run);

    // Calls sink(x0, x1, coverage) for what is covered of a part of a row.
    template <class Sink>
    void Within(int y, int x0, int x1, Sink&& sink) const {
        const std::span<const Run> row = Row(y);
        auto run = std::ranges::partition_point(row, [x0](const Run& r) { return r.x1 <= x0; });
        for (; run != row.end() && run->x0 < x1; ++run)
            sink(std::max(run->x0, x0), std::min(run->x1, x1), run->coverage);
    }
    size_t Bytes() const { return runs_.size() * sizeof(Run) + rowEnds_.size() * sizeof(size_t); }

  private:
    std::span<const Run> Row(int y) const;

    int top_;
    std::vector<Run> runs_;
    std::vector<size_t> rowEnds_;
};

// Where painting reaches: a box of whole pixels, and coverage within it when the clip is no rectangle.
struct ClipRegion {
    IntRect box;
    std::shared_ptr<const CoverageRuns> mask;

    // `shape` is in pixels.
    void Intersect(const Path& shape, FillRule rule, Rasterizer& rasterizer);
    void Intersect(const PolygonList& shape, FillRule rule, Rasterizer& rasterizer);
    friend bool operator==(const ClipRegion&, const ClipRegion&) = default;
};

}  // namespace tavro
