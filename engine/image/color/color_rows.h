#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "engine/image/color/color_math.h"

namespace tavro {

// A conversion to sRGB that is prepared for rows of 8-bit samples.
class ColorRows {
  public:
    static constexpr int kMaxInputs = 8;

    virtual ~ColorRows() = default;
    // Reads as many bytes a colour as there are components and writes 3.
    virtual void Convert(const uint8_t* samples, size_t count, uint8_t* rgb) const = 0;
};

// The first step of a conversion, taken by each component alone: what becomes of its 256 values.
using ColorAxis = std::array<double, 256>;

// The second step is a matrix from linear light to linear sRGB.
std::unique_ptr<const ColorRows> NewMatrixRows(const std::vector<ColorAxis>& axes, const Matrix3& toLinearSrgb);

// The second step is anything that takes places from 0 to 1. It is computed at the points of a grid and interpolated
// between them; for one or two components each colour is computed. `ownPoints` is the grid of the conversion's own
// table, if it has one: the points then fall together. `isMeasured`: the colours come from measures of light, not from
// mixing sRGB values.
std::unique_ptr<const ColorRows> NewGridRows(const std::vector<ColorAxis>& axes, int ownPoints, bool isMeasured,
                                             const std::function<Vec3(const double* places)>& convert);

}  // namespace tavro
