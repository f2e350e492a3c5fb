/*
 * Builds the 54 bytes in front of the pixels of an uncompressed 24-bit bitmap, as a table of
 * values and their widths written out in order.
 */
#include "app/pages/common/bitmap_file.h"

#include <utility>

namespace rireriredor::pages {

std::string BmpFileHeader(int32_t width, int32_t height, int32_t pixelsInAMetre) {
    constexpr int32_t kFileHeaderSize = 14, kInfoSize = 40, kPixelsAt = kFileHeaderSize + kInfoSize;
    // Rounds each row up to a multiple of four bytes: 5 pixels take 15 bytes, which become 16.
    const int32_t size = (3 * width + 3) / 4 * 4 * height;
    const std::pair<int32_t, int> fields[] = {{kPixelsAt + size, 4},
                                              {0, 4},
                                              {kPixelsAt, 4},
                                              {kInfoSize, 4},
                                              {width, 4},
                                              {height, 4},
                                              {1, 2},
                                              {24, 2},
                                              {0, 4},
                                              {size, 4},
                                              {pixelsInAMetre, 4},
                                              {pixelsInAMetre, 4},
                                              {0, 4},
                                              {0, 4}};
    std::string header = "BM";
    for (const auto& [value, bytes] : fields) {
        // Lowest byte first, whatever the byte order of the machine: 54 in four bytes gives 54, 0,
        // 0, 0. The cast to unsigned makes the shift bring in zeros.
        for (int i = 0; i < bytes; ++i) header += static_cast<char>(static_cast<uint32_t>(value) >> 8 * i);
    }
    return header;
}

}  // namespace rireriredor::pages
