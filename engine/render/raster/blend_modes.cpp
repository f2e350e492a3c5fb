/*
 * Mixes the colours of source pixels with those of the backdrop according to a blend mode, ahead
 * of the actual compositing. Pixels are divided by their alpha, blended as floats from 0 to 1,
 * weighted by the backdrop's alpha and multiplied by the source's alpha again. Modes that treat
 * each channel alone go through one function; the four that work on hue, saturation and luminosity
 * need the whole colour.
 */
#include "engine/render/raster/blend_modes.h"

#include <array>

#include "engine/document/values/named_codes.h"
#include "engine/render/raster/pixel_ops.h"

namespace tavro {

namespace {

using Color = std::array<float, 3>;

// Multiplies for a dark source and screens for a light one; at 0.5 both halves give `below`, so
// there is no jump.
float HardLight(float below, float source) {
    return source <= 0.5f ? 2 * source * below : 1 - 2 * (1 - source) * (1 - below);
}

float SoftLight(float below, float source) {
    if (source <= 0.5f) return below - (1 - 2 * source) * below * (1 - below);
    // The two curves meet at 0.25, where both give 0.5.
    const float lifted = below <= 0.25f ? ((16 * below - 12) * below + 4) * below : std::sqrt(below);
    return below + (2 * source - 1) * (lifted - below);
}

float BlendSeparable(TBlendMode mode, float below, float source) {
    switch (mode) {
        case TBlendMode::ColorBurn:
            // The order of the tests matters: a full backdrop stays 1 even for a source of 0, and
            // the division never sees a zero. For 0.8 below and 0.5 as source the result is 1 -
            // 0.2 / 0.5 = 0.6.
            return below >= 1 ? 1 : source <= 0 ? 0 : 1 - std::min(1.0f, (1 - below) / source);
        case TBlendMode::ColorDodge:
            return below <= 0 ? 0 : source >= 1 ? 1 : std::min(1.0f, below / (1 - source));
        case TBlendMode::Darken:
            return std::min(below, source);
        case TBlendMode::Difference:
            return std::abs(below - source);
        case TBlendMode::Exclusion:
            return below + source - 2 * below * source;
        case TBlendMode::HardLight:
            return HardLight(below, source);
        case TBlendMode::Lighten:
            return std::max(below, source);
        case TBlendMode::Multiply:
            return below * source;
        case TBlendMode::Overlay:
            // Hard light with the roles exchanged: here the backdrop decides between multiplying
            // and screening.
            return HardLight(source, below);
        case TBlendMode::Screen:
            return below + source - below * source;
        case TBlendMode::SoftLight:
            return SoftLight(below, source);
        default:
            return source;
    }
}

float Luminosity(const Color& c) {
    return 0.3f * c[0] + 0.59f * c[1] + 0.11f * c[2];
}

float Saturation(const Color& c) {
    return std::max({c[0], c[1], c[2]}) - std::min({c[0], c[1], c[2]});
}

// Shifts all channels alike, then draws those out of range towards the grey of that luminosity,
// which leaves the luminosity as it is. Red (1, 0, 0) set to 0.6 becomes (1.3, 0.3, 0.3) and then
// about (1, 0.43, 0.43).
Color SetLuminosity(Color c, float luminosity) {
    const float shift = luminosity - Luminosity(c);
    for (float& v : c) v += shift;
    const float low = std::min({c[0], c[1], c[2]}), high = std::max({c[0], c[1], c[2]});
    if (low < 0) {
        for (float& v : c) v = luminosity + (v - luminosity) * luminosity / (luminosity - low);
    }
    if (high > 1) {
        for (float& v : c) v = luminosity + (v - luminosity) * (1 - luminosity) / (high - luminosity);
    }
    return c;
}

// Stretches the channels so that the lowest becomes 0 and the highest `saturation`: (0.2, 0.4,
// 0.6) with 0.8 gives (0, 0.4, 0.8). A grey has no range to stretch and becomes black.
Color SetSaturation(Color c, float saturation) {
    const float low = std::min({c[0], c[1], c[2]}), range = Saturation(c);
    for (float& v : c) v = range > 0 ? (v - low) * saturation / range : 0;
    return c;
}

Color BlendNonSeparable(TBlendMode mode, const Color& below, const Color& source) {
    switch (mode) {
        case TBlendMode::Color:
            return SetLuminosity(source, Luminosity(below));
        case TBlendMode::Hue:
            // Luminosity has to come last, because changing the saturation moves it.
            return SetLuminosity(SetSaturation(source, Saturation(below)), Luminosity(below));
        case TBlendMode::Luminosity:
            return SetLuminosity(below, Luminosity(source));
        case TBlendMode::Saturation:
            return SetLuminosity(SetSaturation(below, Saturation(source)), Luminosity(below));
        default:
            return {BlendSeparable(mode, below[0], source[0]), BlendSeparable(mode, below[1], source[1]),
                    BlendSeparable(mode, below[2], source[2])};
    }
}

// The alpha must not be 0; the caller skips such pixels.
Color Straight(Pixel p) {
    const float k = 1.0f / static_cast<float>(Alpha(p));
    return {static_cast<float>(Channel(p, 0)) * k, static_cast<float>(Channel(p, 1)) * k,
            static_cast<float>(Channel(p, 2)) * k};
}

}  // namespace

TBlendMode BlendModeFromName(std::string_view name) {
    const int32_t place = CodeOfName(kBlendModes, name);
    // The table must list the modes in the order of the enum, starting at the value 1. A place
    // past its end means Normal.
    return place < std::ssize(kBlendModes) ? static_cast<TBlendMode>(place + 1) : TBlendMode::Normal;
}

// Changes `source` in place and keeps its alpha; laying it over the backdrop is left to the
// caller.
void BlendWithBackdrop(TBlendMode mode, const Pixel* backdrop, Pixel* source, int count) {
    if (mode == TBlendMode::Normal) return;
    Pixel lastBelow = 0, lastSource = 0, lastResult = 0;  // areas of one colour are common
    for (int i = 0; i < count; ++i) {
        // Without a backdrop the source keeps its own colour. This also means that the zeros the
        // remembered pixels start with never match.
        if (Alpha(source[i]) == 0 || Alpha(backdrop[i]) == 0) continue;
        if (backdrop[i] == lastBelow && source[i] == lastSource) {
            source[i] = lastResult;
            continue;
        }
        lastBelow = backdrop[i], lastSource = source[i];
        const float alpha = static_cast<float>(Alpha(source[i])), share = static_cast<float>(Alpha(backdrop[i])) / 255;
        const Color own = Straight(source[i]), blended = BlendNonSeparable(mode, Straight(backdrop[i]), own);
        Pixel result = source[i] & 0xFF000000;
        for (int c = 0; c < 3; ++c) {
            const auto k = static_cast<size_t>(c);
            // With 0.8 as own colour, 0.4 blended and a backdrop of half alpha the value is 0.6.
            // The clamp keeps a channel from exceeding alpha and spilling into the next byte.
            const float value = std::clamp(own[k] + (blended[k] - own[k]) * share, 0.0f, 1.0f) * alpha;
            result |= static_cast<Pixel>(value + 0.5f) << (8 * c);
        }
        source[i] = lastResult = result;
    }
}

}  // namespace tavro
