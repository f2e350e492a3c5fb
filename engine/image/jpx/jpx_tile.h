#pragma once

#include <cstdint>
#include <functional>
#include <span>

#include "engine/image/jpx/jpx_packets.h"

namespace tavro {

// Takes row `y` of a component: its samples from column `x` on, from 0 to the highest that its depth allows. Both count
// on the component's own, possibly reduced grid.
using JpxRowSink = std::function<void(size_t component, uint32_t x, uint32_t y, std::span<const uint16_t> samples)>;

// Decodes the code-blocks of a tile whose packets have been read, and undoes the transforms. The `discard` highest
// resolutions are left out; every component has more than that.
void ReconstructJpxTile(const JpxTile& tile, const JpxSize& size, const JpxParameters& parameters, int discard,
                        const JpxRowSink& sink);

}  // namespace tavro
