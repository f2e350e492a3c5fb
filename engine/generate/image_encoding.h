#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/cos/object.h"
#include "engine/image/files/image_file.h"

namespace tavro {

// How samples are stored. What does not suit an image counts as kImageFlate.
enum ImageCompression : int32_t {
    kImageFlate = 0,
    kImageAsJpeg = 1,
    kImageLzw = 4,
    kImageBilevelLzw = 5,
    kImageBilevelFlate = 6,
    kImageUncompressed = 9,
    kImageDithered = 0x1000  // beside a bilevel one
};

// Gives an image's stream its samples and the entries that say how to read them.
void EncodeImageStreamData(const ImageData& image, int32_t choice, int32_t compression, int32_t jpegQuality,
                           const IPtr<IPdfStreamObj>& stream);

// A byte for each pixel of one or three bytes: 1 for black.
std::vector<uint8_t> ToBilevel(std::span<const uint8_t> pixels, size_t bytesPerPixel, size_t width, bool dither);

// A JPEG image in RGB with no more pixels than that. Null for any other image, and when too little would be gained.
IPtr<IPdfStreamObj> DownsampleJpegImage(const IPtr<IPdfStreamObj>& image, double width, double height, int32_t quality);

}  // namespace tavro
