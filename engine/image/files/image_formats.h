#pragma once

#include <cstdint>
#include <string_view>

#include "engine/image/files/image_file.h"

// The decoders behind LoadImageMemory(), one for each format. All take a fresh record.
namespace tavro {

// Keeps the file whole and reads only what it says of itself.
bool ParseJpegHeader(std::string_view data, ImageData& image);
bool DecodeBmp(std::string_view data, ImageData& image);
bool DecodePng(std::string_view data, ImageData& image);
bool DescribePng(std::string_view data, ImageData& image);  // without its pixels
bool DecodeGif(std::string_view data, ImageData& image, int32_t frame);
bool DecodeTiff(std::string_view data, ImageData& image, int32_t frame);
// How the picture lies and its dots per inch, from the Exif data of another file, which is a small TIFF file.
void ReadExif(std::string_view data, ImageData& image);
std::vector<int32_t> PagesOfTiff(std::string_view data);
bool DecodeJpxImage(std::string_view data, ImageData& image);

// Sets the size and makes room for the pixels, 8 bits a component. False for what no decoder should try.
bool PrepareImage(ImageData& image, int64_t width, int64_t height, int32_t components);

// Dots per inch, a whole number.
float DpiFromMetre(uint32_t dotsPerMetre);

}  // namespace tavro
