/*
 * Two calls for pictures as encoded files: one writes pixels in a chosen format, the other tells
 * how large a picture is. Both answer -1 for success and 0 for failure, and standard exceptions
 * end as that 0 too.
 */
#include "engine/api/picture_files.h"

#include <exception>
#include <utility>

#include "engine/image/files/image_file.h"
#include "engine/image/files/image_writer.h"

namespace tavro {
namespace {

bool WritePicture(const std::string& path, PictureFormat format, const PictureRows& picture) {
    switch (format) {
        case PictureFormat::Png:
            return WritePngFile(path, picture);
        case PictureFormat::Jpeg:
            return WriteJpegFile(path, picture);
        case PictureFormat::Bmp:
            return WriteBmpFile(path, picture);
        case PictureFormat::Gif:
            return WriteGifFile(path, picture);
        case PictureFormat::Tiff:
            return WriteTiffFile(path, picture, true);
    }
    return false;
}

}  // namespace

int32_t pdfWritePictureFile(const std::string& path, PictureFormat format, const uint8_t* pixels, int32_t width,
                            int32_t height) {
    try {
        // Rows lie packed, three bytes a pixel without padding. Widening y first keeps the offset
        // from overflowing 32 bits.
        const auto row = [&](int32_t y) { return pixels + int64_t{y} * width * 3; };
        return pixels && WritePicture(path, format, {width, height, 0, 0, row}) ? -1 : 0;
    } catch (const std::exception&) {
        return 0;
    }
}

int32_t pdfGetPictureSize(std::string_view file, int32_t* width, int32_t* height) {
    try {
        ImageData image;
        if (!DescribeImageMemory(file, image)) return 0;
        // The caller gets the size as seen: 300 by 200 stored on its side becomes 200 by 300.
        // After a failure neither output is written.
        if (image.LiesOnItsSide()) std::swap(image.width, image.height);
        *width = image.width;
        *height = image.height;
        return -1;
    } catch (const std::exception&) {
        return 0;
    }
}

}  // namespace tavro
