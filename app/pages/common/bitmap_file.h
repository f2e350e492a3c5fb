#pragma once

#include <cstdint>
#include <string>

namespace rireriredor::pages {

// What stands in a .bmp file before its pixels: three bytes each, blue first, in rows from the bottom, each row at a
// multiple of four bytes.
std::string BmpFileHeader(int32_t width, int32_t height, int32_t pixelsInAMetre);

}  // namespace rireriredor::pages
