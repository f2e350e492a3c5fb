#pragma once

#include <cstdint>

#include "engine/render/raster/bitmap.h"

namespace tavro {

int32_t BytesPerPixel(int32_t pixelFormat);  // 0 for a format that there is not

// A bitmap of the caller's in one of the formats of TPixelFormat. With a negative stride the rows stand in memory from
// the bottom up.
struct TargetBitmap {
    uint8_t* pixels = nullptr;
    int32_t width = 0, height = 0, stride = 0;
    int32_t pixelFormat = 0;

    bool IsUsable() const;  // sizes that fit together; a detached one is not
    void FillWhite();
    // Puts a picture's top left corner at (x, y). What lies outside is dropped; `clip` is in pixels of the target.
    void Put(const Bitmap& picture, int32_t x, int32_t y, const IntRect& clip);
    void Put(const Bitmap& picture, int32_t x, int32_t y) { Put(picture, x, y, {0, 0, width, height}); }
};

}  // namespace tavro
