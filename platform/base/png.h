#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>

namespace base {

struct PngFormat {
    int32_t width = 0, height = 0;
    double dpiX = 0, dpiY = 0;  // 0 when the file has nothing to say about it
};
using PngSink = std::function<bool(const void* data, size_t size)>;

// Writes a file piece by piece, in grey when the picture has no colours. `row` gives red, green and blue of a row, from
// the top; null stops the work, and so does `write` with false.
bool EncodePng(const PngFormat& format, const std::function<const uint8_t*(int32_t row)>& row, const PngSink& write);

}  // namespace base
