#pragma once

#include <cstdint>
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

}  // namespace base
