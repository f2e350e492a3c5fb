#pragma once

#include <string_view>

#include "engine/render/raster/bitmap.h"

namespace tavro {

// The numbers are those that the flat API uses.
enum class TBlendMode : uint8_t {
    Normal = 1,
    Color,
    ColorBurn,
    ColorDodge,
    Darken,
    Difference,
    Exclusion,
    HardLight,
    Hue,
    Lighten,
    Luminosity,
    Multiply,
    Overlay,
    Saturation,
    Screen,
    SoftLight
};

TBlendMode BlendModeFromName(std::string_view name);  // Normal for a name that is none

// Replaces the colours of source pixels by what they become over the backdrop, weighted by the backdrop's alpha. Their
// own alpha stays. All pixels are premultiplied.
void BlendWithBackdrop(TBlendMode mode, const Pixel* backdrop, Pixel* source, int count);

}  // namespace tavro
