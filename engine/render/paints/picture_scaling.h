#pragma once

#include <optional>
#include <vector>

#include "engine/image/image_decoder.h"
#include "engine/render/raster/bitmap.h"

namespace tavro {

// A raster at another size, row by row: each sample is the average of what it covers.
class RasterScaler {
  public:
    // Only the columns from x0 to x1 of the scaled raster will be asked for.
    RasterScaler(const Raster& raster, int width, int height, int x0, int x1);

    const uint8_t* Gray(int x, int y, int count);        // of one channel; good until the next call
    void Color(int x, int y, int count, Pixel* pixels);  // of three
    void Prefetch(int y) const;

  private:
    const uint16_t* AverageRows(int x, int y, int count);
    template <class Sum, class Load>
    void AverageColumns(int x, int count, Sum* sums, Load load) const;

    const Raster& raster_;
    const int height_, x0_;
    size_t firstByte_, endByte_;  // of each row of the raster, that are needed
    const bool keepsSize_;
    // For each scaled column the first of the raster's that it covers, and `taps_` weights that add up to 256.
    size_t taps_ = 1;
    std::vector<uint32_t> firstColumns_;
    std::vector<uint16_t> weights_;
    // Working memory
    std::vector<uint16_t> row_, graySums_;
    std::vector<uint64_t> colorSums_;
    std::vector<uint8_t> gray_;
};

// A picture with its alpha as pixels of a given size. A stencil becomes white with its coverage as alpha.
class PictureScaler {
  public:
    PictureScaler(const Picture& picture, int width, int height, int x0, int x1);
    void Row(int x, int y, int count, Pixel* pixels);
    // Asks the memory for a row that will soon be wanted: the processor does not foresee that for a narrow band.
    void Prefetch(int y) const;

  private:
    const Picture& picture_;
    std::optional<RasterScaler> color_, alpha_;
};

}  // namespace tavro
