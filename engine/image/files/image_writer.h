#pragma once

#include <cstdint>
#include <functional>
#include <string>

namespace tavro {

// A picture that is made while it is written, so that it is never whole in memory.
struct PictureRows {
    int32_t width = 0, height = 0;
    double dpiX = 0, dpiY = 0;  // 0 when the file has nothing to say about it
    // Red, green and blue of a row, from 0 at the top; good until the next call. Null when it cannot be made.
    std::function<const uint8_t*(int32_t row)> row;
};

// Each of these replaces the file only when the new one is complete; else it returns false.
bool WriteBmpFile(const std::string& path, const PictureRows& picture);
bool WritePngFile(const std::string& path, const PictureRows& picture);
bool WriteJpegFile(const std::string& path, const PictureRows& picture, int32_t quality = 85);
bool WriteGifFile(const std::string& path, const PictureRows& picture);  // in 256 fixed colours
bool WriteTiffFile(const std::string& path, const PictureRows& picture, bool compress);

}  // namespace tavro
