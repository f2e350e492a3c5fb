#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

namespace base {

struct PngFormat {
    int32_t width = 0, height = 0;
    double dpiX = 0, dpiY = 0;  // 0 when the file has nothing to say about it
    bool hasAlpha = false;      // behind the colours of each pixel, which aren't multiplied by it
};
using PngSink = std::function<bool(const void* data, size_t size)>;

// The rows of a picture as they stand in such a file before they are compressed, which makes them smaller where the
// picture has no flat colours: a byte for the filter, and then its differences.
std::string FilterRows(std::string_view samples, size_t rowSize, size_t bytesOfPixel);

// Writes a file piece by piece, in grey when the picture has no colours. `row` gives red, green and blue of a row, from
// the top; null stops the work, and so does `write` with false.
bool EncodePng(const PngFormat& format, const std::function<const uint8_t*(int32_t row)>& row, const PngSink& write);

}  // namespace base
