#pragma once

#include <atomic>
#include <cstdint>
#include <vector>

#include "engine/api/handles.h"
#include "platform/base/geometry.h"

namespace rireriredor::reading_aids {

struct RegionRequest {
    tavro::Handle document = nullptr;
    int32_t page = 0;
    float zoom = 1;
    int32_t rotation = 0;
    RECT region;  // in pixels of the page as it is shown at that zoom and rotation
    uint32_t flags = 0;
};

struct PageRegion {
    RECT place;                    // what of the region lies on the page; empty when nothing could be drawn
    std::vector<uint32_t> pixels;  // blue, green, red, alpha; rows from the top
};

// Drawn afresh by the engine, past the page store. For any thread.
PageRegion RenderPageRegion(const RegionRequest& request, const std::atomic<bool>* cancel = nullptr);

}  // namespace rireriredor::reading_aids
