#include "app/pages/common/bitmap_file.h"

#include <cstring>

#include "platform/ui/gdi.h"

namespace rireriredor::pages {

std::string BmpFileHeader(std::string_view packedBitmap) {
    constexpr uint32_t kFileHeaderSize = 14, kBitFields = 3, kSizeOfMasks = 12;
    BITMAPINFOHEADER info;
    if (packedBitmap.size() <= sizeof info) return {};
    std::memcpy(&info, packedBitmap.data(), sizeof info);
    if (info.biSize < sizeof info) return {};
    const uint32_t colours = info.biClrUsed == 0 && info.biBitCount <= 8 ? 1u << info.biBitCount : info.biClrUsed;
    const uint32_t masks = info.biCompression == kBitFields && info.biSize == sizeof info ? kSizeOfMasks : 0;
    const uint32_t pixelsAt = kFileHeaderSize + info.biSize + 4 * colours + masks;
    std::string header = "BM";
    for (const uint32_t field : {kFileHeaderSize + static_cast<uint32_t>(packedBitmap.size()), 0u, pixelsAt}) {
        for (int shift = 0; shift < 32; shift += 8) header += static_cast<char>(field >> shift);
    }
    return header;
}

}  // namespace rireriredor::pages
