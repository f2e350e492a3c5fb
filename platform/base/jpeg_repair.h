#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace base {

// A damaged JPEG file written anew, as strict decoders want it: only the segments that a picture needs, with their true
// lengths, and with tables and components that exist. `width` and `height` stand in for numbers that cannot be true; a
// DNL segment holds over both heights, and `height` over the frame's when `isHeightWrong`.
std::string RepairJpeg(std::string_view data, uint32_t width, uint32_t height, bool isHeightWrong);

// The height that a DNL segment behind the first scan gives; 0 without one.
uint32_t FindJpegLineCount(std::string_view scans);

}  // namespace base
