#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "engine/image/jpx_parameters.h"

namespace tavro {

// The samples of one component of a tile, not yet rounded or clipped, around 0.
struct JpxPlane {
    JpxArea area;                   // on the component's own, possibly reduced grid
    std::vector<int32_t> integers;  // of the reversible way
    std::vector<float> reals;       // of the other
};

// Decodes the packets of a tile. `discard` resolutions are left out; false when a component has no more than that.
bool DecodeJpxTile(std::string_view packets, const JpxSize& size, const JpxParameters& parameters, uint32_t tile,
                   int discard, std::vector<JpxPlane>& planes);

}  // namespace tavro
