#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace tavro {

// An image file as it is put on a page.
struct ImageData {
    int32_t width = 0, height = 0;
    int32_t components = 0;        // 1 grey, 3 RGB, 4 CMYK; of a JPEG file whatever it has
    int32_t bitsPerComponent = 0;  // 8, or 16 with the high byte first
    int32_t kind = 0;              // 0: `pixels` holds samples, row by row; 1: the JPEG file as it is
    std::vector<uint8_t> pixels;
    bool invertedCmyk = false;  // a JPEG file whose inks are stored the other way round
    // The compressed rows of a PNG file whose samples are these, with their filters, as they lie in the file.
    std::vector<std::string_view> packedRows{};
    std::vector<uint8_t> alpha;  // one byte a pixel, 255 opaque; with hasAlpha
    bool hasAlpha = false;
    float dpiX = 0, dpiY = 0;  // 0 when the file does not say
    // Where the picture's first row and first column belong, as Exif and TIFF number it: phones do not turn the
    // picture, but say how they were held.
    int32_t orientation = 1;
    bool LiesOnItsSide() const { return orientation > 4; }
};

// Leaves the image as a new one, without its memory.
void ResetImageData(ImageData& image);

// BMP, PNG, GIF, TIFF, JPEG and JPEG 2000, told apart by their first bytes. `frame` chooses an image of a GIF or TIFF
// file. False when the file cannot be read; `image` is then of no use.
bool LoadImageFile(const std::string& path, ImageData& image, int32_t frame = 0);
bool LoadImageMemory(std::string_view data, ImageData& image, int32_t frame = 0);
// Reads all but the pixels, where the format says the rest before them.
bool DescribeImageMemory(std::string_view data, ImageData& image);
// The frames that are pages of their own: all of a TIFF file that are no small copies of others, or else the first.
std::vector<int32_t> PagesOfImageFile(std::string_view data);

}  // namespace tavro
