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
    int layerLimit = 0;  // how many quality layers count; 0: all
    // What a document says of the picture, 0 when it says nothing. Channels beyond its colours are opacity, unless the
    // file knows better. A picture of a document that is too large comes smaller instead of being refused.
    int colors = 0;
    uint64_t pixels = 0;
};

struct JpxPicture {
    uint32_t width = 0, height = 0;
    uint32_t fullWidth = 0, fullHeight = 0;  // before it was reduced
    int components = 0;                      // without the alpha channel
    int bits = 0;                  // 8 or 16, with the high byte first; shallower samples are spread over them
    int fileBits = 0;              // of the first component in the file
    std::vector<uint8_t> samples;  // interleaved, rows without padding
    std::vector<uint8_t> alpha;    // 8 bits a pixel; empty when there is none
    bool isPremultiplied = false;
    std::string profile;  // an ICC profile for its colours, if it has one
    bool isLab = false;   // L* from 0 to 100, a* from -85 to 85, b* from -75 to 125
};

// Decodes a JP2 file or a bare JPEG 2000 codestream. Damaged data gives what there is of the picture.
bool DecodeJpx(std::string_view data, const JpxOptions& options, JpxPicture& picture);

}  // namespace tavro
