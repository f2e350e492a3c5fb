#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <string_view>
#include <vector>

namespace base {

struct JpegInfo {
    uint32_t width = 0, height = 0;
    int components = 0;
    bool adobeMarker = false;
    int adobeTransform = -1;  // -1 without the marker
};

// No picture of any format is decoded beyond this size: a few bytes can claim gigabytes.
constexpr uint64_t kMaxPicturePixels = 67'108'864;

struct JpegPicture {
    uint32_t width = 0, height = 0;
    int components = 0;  // 1 grey, 3 RGB, 4 CMYK
    std::vector<uint8_t> samples;
};

// What becomes of the colours. `Native`: the components that the picture holds, 1 grey, 3 RGB or 4 CMYK; CMYK samples
// as they are stored, since a PDF says by /Decode when they are inverted. `Rgb`: always three, for a picture by itself:
// there the Adobe marker says that CMYK samples are inverted.
enum class JpegColours { Native, Rgb };

bool ReadJpegInfo(std::string_view data, JpegInfo& info);
// Baseline and progressive; damaged data gives the rows before the damage. `colourTransform` is the PDF decode
// parameter, -1 when there is none. `reduce` 1, 2, 4 or 8 asks for a picture that many times smaller each way, which is
// much faster. Any number of threads at once.
bool DecodeJpeg(std::string_view data, JpegColours colours, JpegPicture& picture, int colourTransform = -1,
                int reduce = 1);

struct JpegFormat {
    uint32_t width = 0, height = 0;
    int components = 3;      // 1 grey, 3 RGB
    int quality = 85;        // 1 to 100
    int dpiX = 0, dpiY = 0;  // 0 when the file has nothing to say about it
};
// Writes a baseline file with the colours in full resolution, piece by piece. `row` gives the samples of a row, from
// the top; null stops the work, and so does `write` with false.
bool EncodeJpeg(const JpegFormat& format, const std::function<const uint8_t*(uint32_t row)>& row,
                const std::function<bool(const void* data, size_t size)>& write);

}  // namespace base
