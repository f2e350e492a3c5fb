/*
 * Copies pictures row by row into a bitmap of the caller's, in the byte order that its pixel
 * format asks for. The format selects a table entry with the bytes per pixel and the function that
 * converts a row. FillWhite and Put do not check the target themselves, so IsUsable has to hold
 * before either is called.
 */
#include "engine/render/raster/target_bitmap.h"

#include <cstring>

#include "engine/api/render.h"
#include "engine/render/raster/pixel_ops.h"
#include "engine/render/raster/pixel_rows.h"
#include "engine/render/raster/wide_vectors.h"

namespace tavro {

namespace {

// Where the channels stand within a pixel's four bytes.
template <int kRed, int kGreen, int kBlue, int kAlpha>
void PutRow(const Pixel* from, uint8_t* to, int count) {
    // A shift by 8 * n reaches byte n in memory on a little-endian processor: <2, 1, 0, 3> moves
    // channel 0 by 16 bits, into the third byte.
    Vectorised([=] {
        for (size_t i = 0; i < static_cast<size_t>(count); ++i) {
            const Pixel pixel = Channel(from[i], 0) << 8 * kRed | Channel(from[i], 1) << 8 * kGreen |
                                Channel(from[i], 2) << 8 * kBlue | Alpha(from[i]) << 8 * kAlpha;
            // Rows of the target need not be aligned to four bytes.
            std::memcpy(to + i * sizeof pixel, &pixel, sizeof pixel);
        }
    });
}

struct Format {
    int32_t bytes;
    void (*putRow)(const Pixel* from, uint8_t* to, int count);
};
// The pixel format is the index, so the order has to follow its values. Empty entries have 0 bytes
// and no function.
constexpr Format kFormats[] = {{},
                               {},
                               {3, PackRgb},
                               {3, PackBgr},
                               {4, PutRow<0, 1, 2, 3>},
                               {4, PutRow<2, 1, 0, 3>},
                               {4, PutRow<1, 2, 3, 0>},
                               {4, PutRow<3, 2, 1, 0>}};

const Format& FormatOf(int32_t pixelFormat) {
    return kFormats[pixelFormat >= kPixelsRgb && pixelFormat <= kPixelsAbgr ? pixelFormat : 0];
}

}  // namespace

int32_t BytesPerPixel(int32_t pixelFormat) {
    return FormatOf(pixelFormat).bytes;
}

bool TargetBitmap::IsUsable() const {
    const int64_t bytes = BytesPerPixel(pixelFormat);
    // 100 pixels of 3 bytes need a stride of at least 300, of either sign.
    return pixels && width > 0 && height > 0 && bytes && std::abs(int64_t{stride}) >= width * bytes;
}

void TargetBitmap::FillWhite() {
    // Fills the padding between rows too, and makes alpha opaque.
    std::memset(pixels, 255, static_cast<size_t>(height) * static_cast<size_t>(std::abs(int64_t{stride})));
}

void TargetBitmap::Put(const Bitmap& picture, int32_t x, int32_t y, const IntRect& clip) {
    const Format& format = FormatOf(pixelFormat);
    const IntRect area = IntRect{x, y, x + picture.box.Width(), y + picture.box.Height()}
                             .Intersected({0, 0, width, height})
                             .Intersected(clip);
    if (area.IsEmpty()) return;
    const int64_t step = std::abs(int64_t{stride});
    for (int row = area.y0; row < area.y1; ++row) {
        // `pixels` is the lowest address for either sign: with a negative stride and height 10,
        // row 0 is the tenth in memory.
        uint8_t* to = pixels + (stride < 0 ? height - 1 - row : row) * step + int64_t{area.x0} * format.bytes;
        format.putRow(picture.At(picture.box.x0 + area.x0 - x, picture.box.y0 + row - y), to, area.Width());
    }
}

}  // namespace tavro
