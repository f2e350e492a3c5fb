/*
 * Gives a bitmap a new box filled with one colour, keeping its memory block when that is large
 * enough.
 */
#include "engine/render/raster/bitmap.h"

#include "engine/render/raster/pixel_rows.h"

namespace tavro {

void Bitmap::Reset(const IntRect& area, Pixel fill) {
    box = area;
    if (pixels.capacity() < area.PixelCount()) return pixels.assign(area.PixelCount(), fill);
    pixels.resize(area.PixelCount());
    FillRow(pixels.data(), pixels.size(), fill);
}

}  // namespace tavro
