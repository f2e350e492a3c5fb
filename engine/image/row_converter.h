#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "engine/image/color/color_space.h"
#include "engine/image/image_samples.h"

namespace tavro {

// Turns the packed rows of an image into grey or RGB, by its /Decode array and colour space.
class RowConverter {
  public:
    RowConverter(const ColorSpace& space, const std::vector<double>& decode, const ImageSamples& samples);

    int Channels() const { return isGrey_ ? 1 : 3; }
    // Whether the rows are grey or RGB as they are.
    bool ChangesNothing() const { return bits_ == 8 && keepsSamples_; }

    // Both results hold until the next call. Unpack() gives a byte for each sample.
    const uint8_t* Unpack(const uint8_t* packed);
    const uint8_t* Convert(const uint8_t* packed);

  private:
    using Table = std::array<uint8_t, 256>;

    void PrepareColors();
    void PrepareBits();
    const uint8_t* Decode(const uint8_t* samples);

    const ColorSpace& space_;
    const size_t width_;
    const int bits_;
    const bool isSmall_;
    std::vector<Table> tables_;  // /Decode, by component
    bool isPlain_ = false;       // which changes nothing
    bool isGrey_ = false, keepsSamples_ = false;
    // For pictures with one component: the colour of each sample value, and the eight greys of each byte of single
    // bits.
    std::vector<std::array<uint8_t, 4>> colors_;
    std::vector<std::array<uint8_t, 8>> greysOfByte_;
    std::vector<uint8_t> unpacked_, converted_;
};

}  // namespace tavro
