/*
 * Asks base::DecodeJpeg for the picture in RGB and moves its samples out without a copy; clearing
 * the results first is what covers the failing return.
 */
#include "engine/image/files/gdiplus_image.h"

#include "platform/base/jpeg.h"

namespace tavro {

bool DecodeImageWithGdiplus(std::string_view bytes, int& width, int& height, std::vector<uint8_t>& pixels) {
    width = height = 0;
    pixels.clear();
    base::JpegPicture picture;
    if (!base::DecodeJpeg(bytes, base::JpegColours::Rgb, picture)) return false;
    width = static_cast<int>(picture.width);
    height = static_cast<int>(picture.height);
    pixels = std::move(picture.samples);
    return true;
}

}  // namespace tavro
