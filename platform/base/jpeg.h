#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <string_view>
#include <vector>

namespace base {

// No picture on a page is decoded beyond this size: a few bytes can claim gigabytes.
constexpr uint64_t kMaxPicturePixels = 67'108'864;
// What the samples of a picture file may take. Those of the largest sheets do not: A0 at 600 dpi in black and white, or
// at 400 dpi in colour.
constexpr uint64_t kMaxPictureBytes = uint64_t{1} << 30;

struct JpegPicture {
    uint32_t width = 0, height = 0;
    int components = 0;  // 1 grey, 3 RGB, 4 CMYK
    std::vector<uint8_t> samples;
};

struct JpegOptions {
    int colourTransform = -1;  // the PDF decode parameter; -1 when there is none
    int reduce = 1;            // 1, 2, 4 or 8: so many times smaller each way, which is much faster
    // What a document says of the picture, 0 when it says nothing. It counts where the picture's own size cannot be
    // true.
    uint32_t width = 0, height = 0;
};

// Gives the rows of a baseline or progressive picture one by one; of a damaged one whatever can be made out. They hold
// the picture's own components, 1 grey, 3 RGB or 4 CMYK; CMYK as it is stored, since a PDF says by /Decode when it is
// inverted. Any number of readers may work at once.
class JpegReader {
  public:
    // Null when there is no picture. The data has to outlive the reader.
    static std::unique_ptr<JpegReader> Open(std::string_view data, const JpegOptions& options = {});
    virtual ~JpegReader() = default;

    // False behind the last row, and where no more can be read.
    virtual bool ReadRow(uint8_t* row) = 0;

    uint32_t width = 0, height = 0;
    uint32_t fullWidth = 0, fullHeight = 0;  // before it was reduced
    int components = 0;
    bool hasAdobeMarker = false;
};

// `Native`: as JpegReader gives them. `Rgb`: always three, for a picture by itself: there the Adobe marker says that
// CMYK samples are inverted.
enum class JpegColours { Native, Rgb };

bool DecodeJpeg(std::string_view data, JpegColours colours, JpegPicture& picture, const JpegOptions& options = {});

bool IsJpegCutOff(std::string_view data);  // a part of the picture is missing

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
