#pragma once

#include <cstddef>
#include <cstdint>

#include "engine/render/raster/bitmap.h"

namespace tavro {

// What pixel_ops.h does to one pixel, for many at once. Shares go from 0 to 255.

void FillRow(Pixel* pixels, size_t count, Pixel color);

// A colour or a row of pixels over those that are there: everywhere by the same share, or by one for each pixel.
void BlendColor(Pixel* pixels, int count, Pixel color);
void BlendColor(Pixel* pixels, int count, Pixel color, const uint8_t* shares);
void BlendRow(Pixel* pixels, int count, const Pixel* source, uint32_t share);
void BlendRow(Pixel* pixels, int count, const Pixel* source, const uint8_t* shares);

// Blends the rows of a glyph, which are too short for a loop to get going. `width` is a multiple of kBlockWidth, and
// that many shares make a row.
constexpr int kBlockWidth = 8;
void BlendBlock(Pixel* pixels, size_t stride, int width, int height, Pixel color, const uint8_t* shares);

// Each pixel is mixed of the two of `source` at its place, given in 1/256. The places move one way, by no more than
// a pixel each, and `source` can be read for kBlockWidth pixels behind them.
void StretchRow(const Pixel* source, const uint32_t* places, Pixel* pixels, int count);

void MultiplyShares(uint8_t* shares, int count, uint32_t by);
void MultiplyShares(uint8_t* shares, int count, const uint8_t* by);

// Three bytes for each pixel, without alpha.
void PackRgb(const Pixel* pixels, uint8_t* bytes, int count);
void PackBgr(const Pixel* pixels, uint8_t* bytes, int count);

}  // namespace tavro
