/*
 * Brings zooms and rotations to the whole percents and quarter turns that pages are rendered for,
 * checks the size of bitmaps and makes reduced copies. ZoomPercent and ZoomFromPercent work as a
 * pair: passing a zoom through both makes nearly equal zooms identical.
 */
#include "app/rendering/page_bitmap.h"

#include <algorithm>
#include <cmath>

namespace rireriredor {

bool PageBitmap::IsValid() const {
    return width > 0 && height > 0 && pixels.size() == static_cast<size_t>(width) * static_cast<size_t>(height) * 3;
}

int32_t ZoomPercent(float zoom) {
    // Zero, negative and NaN zooms count as 100 percent. The upper limit keeps the result within
    // int32_t.
    return zoom > 0 ? static_cast<int32_t>(std::lround(std::min(zoom / 0.01f, 1e6f))) : 100;
}

float ZoomFromPercent(int32_t percent) {
    return static_cast<float>(std::max(percent, 1)) * 0.01f;
}

float FloorZoom(float zoom) {
    // A zoom that came from a whole percent keeps it.
    const double percent = zoom > 0 ? std::floor(double{zoom} / double{0.01f}) : 100;
    // Limited while still a double, since converting one beyond the range of int32_t is undefined.
    return ZoomFromPercent(static_cast<int32_t>(std::clamp(percent, 1.0, 1e6)));
}

int32_t NormalizeRotation(int32_t degrees) {
    // Takes the nearest quarter turn: -90 becomes 270, and 350 becomes 0 because the last
    // remainder wraps a fourth quarter.
    return ((degrees % 360 + 360) % 360 + 45) / 90 % 4 * 90;
}

// Averages blocks of `factor` by `factor` pixels. The factor must be at least 1 and the page must
// have pixels, or the divisions fail.
PageBitmap MakePreview(const PageBitmap& page, int32_t factor) {
    PageBitmap preview;
    preview.page = page.page;
    preview.zoomPercent = page.zoomPercent;
    preview.rotation = page.rotation;
    preview.pageWidth = page.pageWidth;
    preview.pageHeight = page.pageHeight;
    preview.preview = true;
    // Leftover columns are dropped: 1003 at factor 8 gives 125. A page narrower than the factor
    // still gives one pixel.
    preview.width = std::max(1, page.width / factor);
    preview.height = std::max(1, page.height / factor);
    preview.pixels.resize(static_cast<size_t>(preview.width) * static_cast<size_t>(preview.height) * 3);
    uint8_t* to = preview.pixels.data();
    for (int32_t y = 0; y < preview.height; ++y) {
        const int32_t y0 = y * factor, y1 = std::min(y0 + factor, page.height);
        for (int32_t x = 0; x < preview.width; ++x, to += 3) {
            const int32_t x0 = x * factor, x1 = std::min(x0 + factor, page.width);
            uint32_t sums[3] = {0, 0, 0};
            for (int32_t row = y0; row < y1; ++row) {
                const uint8_t* from = &page.pixels[(static_cast<size_t>(row) * static_cast<size_t>(page.width) +
                                                    static_cast<size_t>(x0)) *
                                                   3];
                for (int32_t column = x0; column < x1; ++column, from += 3) {
                    for (int i = 0; i < 3; ++i) sums[i] += from[i];
                }
            }
            const uint32_t count = static_cast<uint32_t>((y1 - y0) * (x1 - x0));
            for (int i = 0; i < 3; ++i) to[i] = static_cast<uint8_t>(sums[i] / count);
        }
    }
    return preview;
}

}  // namespace rireriredor
