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

    // Where the next row may be written before AddRow(): a row of its own, or right into the result.
    uint8_t* NextRow();
    void AddRow();
    // Gives one colour to all that no row has reached.
    void FillRest(const uint8_t* color);
    Raster Take() { return std::move(result_); }

  private:
    void AddToSums();
    void FinishRow();

    const uint32_t width_, height_;
    Raster result_;
    uint32_t sourceRow_ = 0;
    uint32_t resultRow_ = 0;
    uint32_t rowsInSum_ = 0;
    std::vector<uint8_t> row_;
    std::vector<uint32_t> edges_;  // the first source column of each column, and the width at the end
    std::vector<uint64_t> sums_;
};

}  // namespace tavro
