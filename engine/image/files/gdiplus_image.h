#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace tavro {

// A JPEG file in memory as red, green and blue bytes, rows from the top without padding, whatever colours it holds.
// False, with everything 0 and empty, when it cannot be read.
bool DecodeImageWithGdiplus(std::string_view bytes, int& width, int& height, std::vector<uint8_t>& pixels);

}  // namespace tavro
