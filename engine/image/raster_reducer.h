#pragma once

#include <cstdint>
#include <vector>

#include "engine/image/image_decoder.h"

namespace tavro {

// Takes a picture row by row and keeps a smaller one: each pixel is the mean of those that it covers.
class RasterReducer {
  public:
    // The result is never larger than the source.
    RasterReducer(uint32_t width, uint32_t height, int channels, uint32_t newWidth, uint32_t newHeight);

    void AddRow(const uint8_t* row);
    // Gives one colour to all that no row has reached.
    Raster Finish(const uint8_t* color);

  private:
    // Columns of the result next to each other that cover equally many of the source.
    struct Run {
        uint32_t columns, span;
    };
    template <class Sum>
    void Add(const uint8_t* row, std::vector<Sum>& sums);

    const uint32_t height_;
    const size_t rowSize_;  // of the source
    Raster result_;
    uint32_t sourceRow_ = 0, resultRow_ = 0, rowsInSum_ = 0;
    std::vector<Run> runs_;  // none when the size stays
    // Sums down the columns of the source; the short ones where they are enough.
    std::vector<uint16_t> shortSums_;
    std::vector<uint32_t> longSums_;
    std::vector<uint8_t> finished_;
};

}  // namespace tavro
