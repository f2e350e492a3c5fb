/*
 * Scales, blends and mixes single pixels of four 8-bit channels with alpha in the top byte, mostly
 * two channels at a time in 16-bit lanes.
 */
#pragma once

#include <cstdint>

#include "engine/render/raster/bitmap.h"

namespace tavro {

// Arithmetic on 8-bit shares, exact as if divided by 255 and rounded. Two channels go through one multiplication.

constexpr uint32_t Alpha(Pixel p) {
    return p >> 24;
}
constexpr uint32_t Channel(Pixel p, int index) {
    return p >> (8 * index) & 255;
}

constexpr uint32_t MulShare(uint32_t a, uint32_t b) {
    // 128 * 128 gives t = 16512, and (16512 + 64) >> 8 is 64.
    const uint32_t t = a * b + 128;
    return (t + (t >> 8)) >> 8;
}

constexpr Pixel Scale(Pixel p, uint32_t share) {
    uint32_t even = (p & 0x00FF00FF) * share + 0x00800080;
    uint32_t odd = (p >> 8 & 0x00FF00FF) * share + 0x00800080;
    even = (even + (even >> 8 & 0x00FF00FF)) >> 8 & 0x00FF00FF;
    odd = (odd + (odd >> 8 & 0x00FF00FF)) & 0xFF00FF00;
    return even | odd;
}

constexpr Pixel Over(Pixel source, Pixel below) {
    // Colours must be multiplied by their alpha already: with no channel of `source` above its
    // alpha, no sum exceeds 255 and carries into the next channel.
    return source + Scale(below, 255 - Alpha(source));
}

// `share` is that of the second, in 1/256.
constexpr Pixel Mix(Pixel a, Pixel b, uint32_t share) {
    // The weights add up to 256, so a lane holds at most 65280.
    const uint32_t even = (a & 0x00FF00FF) * (256 - share) + (b & 0x00FF00FF) * share;
    const uint32_t odd = (a >> 8 & 0x00FF00FF) * (256 - share) + (b >> 8 & 0x00FF00FF) * share;
    return (even >> 8 & 0x00FF00FF) | (odd & 0xFF00FF00);
}

inline uint8_t ClampToByte(double share) {
    // A NaN fails the comparison and gives 0.
    return share > 0 ? static_cast<uint8_t>(std::lround(std::min(share, 1.0) * 255)) : 0;
}

constexpr Pixel OpaquePixel(uint32_t r, uint32_t g, uint32_t b) {
    return r | g << 8 | b << 16 | 0xFF000000;
}

}  // namespace tavro
