/*
 * Narrows a clip shape by shape: a rectangle only cuts the box, while other shapes become runs of
 * coverage, multiplied by those of the mask before. A new mask is built each time, so copies of a
 * region keep theirs.
 */
#include "engine/render/raster/clip_region.h"

#include "engine/render/raster/pixel_ops.h"

namespace tavro {

void CoverageRuns::Add(int y, const Run& run) {
    // Rows left out become empty: with top 10, two runs in row 10 and one in row 12 give the ends
    // 2, 2, 3.
    rowEnds_.resize(static_cast<size_t>(y - top_) + 1, runs_.size());
    runs_.push_back(run);
    ++rowEnds_.back();
}

std::span<const CoverageRuns::Run> CoverageRuns::Row(int y) const {
    // A row above the top wraps to a huge index and comes out empty.
    const auto row = static_cast<size_t>(y - top_);
    if (row >= rowEnds_.size()) return {};
    return {runs_.data() + (row ? rowEnds_[row - 1] : 0), runs_.data() + rowEnds_[row]};
}

void ClipRegion::Intersect(const Path& shape, FillRule rule, Rasterizer& rasterizer) {
    Rect rect;
    if (shape.IsRect(rect)) {
        box = box.Intersected(IntRect::Around(rect));
        return;
    }
    PolygonList polygons;
    Flatten(shape, {}, box.ToRect(), polygons);
    Intersect(polygons, rule, rasterizer);
}

void ClipRegion::Intersect(const PolygonList& shape, FillRule rule, Rasterizer& rasterizer) {
    box = box.Intersected(IntRect::Around(shape.Bounds()));
    if (box.IsEmpty()) {
        mask = nullptr;
        return;
    }
    auto covered = std::make_shared<CoverageRuns>(box.y0);
    FillPolygons(rasterizer, shape, rule, box, [&](int y, int x0, int x1, uint32_t coverage) {
        if (!mask) return covered->Add(y, {x0, x1, coverage});
        mask->Within(y, x0, x1, [&](int from, int to, uint32_t before) {
            covered->Add(y, {from, to, MulShare(coverage, before)});
        });
    });
    mask = std::move(covered);
}

}  // namespace tavro
