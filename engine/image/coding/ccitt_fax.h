#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>
#include <vector>

namespace tavro {

// Pictures of one bit a pixel may take as much memory as others and so have more pixels: plans are scanned like that.
constexpr uint32_t kMaxBilevelColumns = 1 << 22;
bool IsBilevelSizePossible(uint32_t columns, uint32_t rows);

struct CcittFaxParameters {
    int k = 0;  // below 0 two-dimensional (Group 4), 0 one-dimensional, above 0 mixed (Group 3)
    uint32_t columns = 1728;
    uint32_t rows = 0;
    bool encodedByteAlign = false;  // also for TIFF compression 2
};

// Decodes fax data into packed rows, each beginning with a byte, 1 = black. Codes for the end of a line are taken where
// there are any. The rest of a damaged row, and rows that the data does not reach, stay white. False only when the size
// is impossible.
bool DecodeCcittFax(std::string_view data, const CcittFaxParameters& parameters, std::vector<uint8_t>& bits);

// Group 4 rows into a white bitmap of the caller's. Returns how many bytes they took, the end code included.
size_t DecodeCcittFax2D(std::string_view data, uint32_t columns, uint32_t rows, uint8_t* bits, size_t rowBytes);

}  // namespace tavro
