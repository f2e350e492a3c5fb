#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <vector>

#include "engine/image/color_math.h"

namespace tavro {

// A conversion to sRGB prepared as a table, for rows of samples: the colour is computed at the points of a grid and
// interpolated between them. One or two components are tabled in full.
class ColorGrid {
  public:
    static constexpr int kMaxInputs = 8;

    // Where on its axis, from 0 to 1, each value of an 8-bit component lies.
    using Axis = std::array<double, 256>;
    using Conversion = std::function<Vec3(const double* places)>;

    // `ownPoints` is the grid of the conversion's own table, if it has one: the points then fall together.
    ColorGrid(const std::vector<Axis>& axes, int ownPoints, const Conversion& convert);

    // Reads as many bytes a colour as there are axes and writes 3.
    void Row(const uint8_t* samples, size_t count, uint8_t* rgb) const;

  private:
    // The lower neighbour of a sample value on one axis and how far it is from there, 0 to 256.
    struct Place {
        uint32_t lower = 0;
        uint32_t fraction = 0;
    };
    template <int kInputs>
    void InterpolateRow(const uint8_t* samples, size_t count, uint8_t* rgb) const;

    std::vector<std::array<Place, 256>> places_;
    std::vector<uint32_t> steps_;   // from one point to the next along each axis
    std::vector<uint64_t> points_;  // three numbers of 21 bits
};

}  // namespace tavro
