#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace tavro {

enum class PictureFormat { Png, Jpeg, Bmp, Gif, Tiff };

// `pixels` holds red, green and blue of each, rows from the top without padding. A file that is there is replaced only
// by a complete one.
int32_t pdfWritePictureFile(const std::string& path, PictureFormat format, const uint8_t* pixels, int32_t width,
                            int32_t height);

// The size of a picture in pixels, as it lies on a page. Of most formats no pixel is read for it, so the picture may
// still be damaged.
int32_t pdfGetPictureSize(std::string_view file, int32_t* width, int32_t* height);

}  // namespace tavro
