#pragma once

#include <array>
#include <cstdint>
#include <string_view>

namespace tavro {

// What an Adobe Font Metrics file says of a Type 1 font, in thousandths of the em. What it does not say is 0.
struct AfmMetrics {
    std::array<int32_t, 256> widths;      // by character code; -1 for none
    int32_t firstChar = 0, lastChar = 0;  // that have a width
    int32_t ascender = 0, descender = 0, capHeight = 0;
    int32_t italicAngle = 0;            // degrees
    std::array<int32_t, 4> fontBBox{};  // left, bottom, right, top
};

AfmMetrics ParseAfm(std::string_view text);

}  // namespace tavro
