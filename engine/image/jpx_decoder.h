#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace tavro {

struct JpxOptions {
    uint32_t reduce = 1;  // how many times smaller each way the picture may come; much faster from 2 on
    // The samples are numbers of a palette that stands elsewhere: they come as they are, and a palette of the file's
    // own is not applied.
    bool keepsIndices = false;
};

struct JpxPicture {
    enum class Colors { Unknown, Gray, Rgb, Cmyk, Icc };

    uint32_t width = 0, height = 0;
    uint32_t fullWidth = 0, fullHeight = 0;  // before it was reduced
    int components = 0;                      // without the alpha channel
    int bits = 0;                  // 8 or 16, with the high byte first; shallower samples are spread over them
    int fileBits = 0;              // of the first component in the file
    std::vector<uint8_t> samples;  // interleaved, rows without padding
    std::vector<uint8_t> alpha;    // 8 bits a pixel; empty when there is none
    bool isPremultiplied = false;
    Colors colors = Colors::Unknown;
    std::string profile;  // of Icc
};

// Decodes a JP2 file or a bare JPEG 2000 codestream. Damaged data gives what there is of the picture.
bool DecodeJpx(std::string_view data, const JpxOptions& options, JpxPicture& picture);

}  // namespace tavro
