#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "engine/image/coding/mq_decoder.h"
#include "engine/image/jbig2/jbig2_bitmap.h"

namespace tavro::jbig2 {

// A pixel that a file chooses as part of a template, seen from the pixel that is being decoded.
struct AdaptivePixel {
    int16_t dx = 0, dy = 0;
    friend bool operator==(const AdaptivePixel&, const AdaptivePixel&) = default;
};

constexpr int kExtendedShape = 4;  // shape 0 with twelve adaptive pixels
using AdaptivePixels = std::array<AdaptivePixel, 12>;

struct GenericRegion {
    int shape = 0;  // 0 to 4
    bool typicalPrediction = false;
    AdaptivePixels adaptive{};
    const Bitmap* skip = nullptr;  // pixels that are not coded
};

struct RefinementRegion {
    int shape = 0;  // 0 or 1
    bool typicalPrediction = false;
    std::array<AdaptivePixel, 2> adaptive{{{-1, -1}, {-1, -1}}};  // shape 0 only
};

// How many adaptive pixels a shape has, and where they usually stand.
size_t AdaptivePixelCount(int genericShape);
AdaptivePixels UsualAdaptivePixels(int genericShape);

using Contexts = std::vector<MqContext>;
Contexts NewGenericContexts();
Contexts NewRefinementContexts();

// Both ways of decoding fill a new, white bitmap.
void DecodeGeneric(const GenericRegion& region, MqDecoder& decoder, Contexts& contexts, Budget& budget, Bitmap& target);
// The reference stands `dx`, `dy` right of and below the target.
void DecodeRefinement(const RefinementRegion& region, const Bitmap& reference, int64_t dx, int64_t dy,
                      MqDecoder& decoder, Contexts& contexts, Budget& budget, Bitmap& target);

}  // namespace tavro::jbig2
