#pragma once

#include <string>
#include <string_view>

namespace rireriredor::pages {

// What has to stand before a packed bitmap (header, colours, pixels) to make it a .bmp file; empty when it is none.
std::string BmpFileHeader(std::string_view packedBitmap);

}  // namespace rireriredor::pages
