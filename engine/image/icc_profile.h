#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "engine/image/color_math.h"

namespace tavro {

// One tone curve of a profile. Inputs and results are clipped to 0 to 1.
struct IccCurve {
    enum class Kind { Identity, Sampled, Parametric };

    double operator()(double x) const;

    Kind kind = Kind::Identity;
    std::vector<float> table;  // spread evenly over the inputs
    int type = 0;              // of the parametric curve
    double g = 1, a = 1, b = 0, c = 0, d = 0, e = 0, f = 0;
};

// The way from the device colours of an ICC profile to sRGB, perceptual intent: by lookup tables when the profile has
// them, else by tone curves and a matrix. Immutable.
class IccProfileTransform {
  public:
    // 1 grey, 3 RGB, 4 CMYK.
    int ComponentCount() const { return static_cast<int>(inputCurves_.size()); }
    // Components from 0 to 1 into sRGB from 0 to 1.
    Vec3 ToRgb(const double* components) const;

    // The same in two steps, the first for each component alone.
    double ToAxis(int component, double value) const;
    Vec3 FromAxes(const double* places) const;
    // Set when the second step is a matrix from linear light to linear sRGB.
    const Matrix3* AsMatrix() const { return hasTables_ || ComponentCount() != 3 ? nullptr : &toLinearSrgb_; }
    // Samples along each axis of the profile's own table; 0 without one.
    int GridPoints() const { return grid_.empty() ? 0 : grid_[0]; }

  private:
    friend class IccProfileReader;

    Vec3 InterpolateTable(const double* places) const;
    Vec3 TablesToLinearSrgb(const double* places) const;

    bool hasTables_ = false;
    bool isLab_ = false;   // the tables lead to L*a*b*, else to XYZ
    double labScale_ = 1;  // old 16-bit tables put L* 100 at FF00, not at FFFF
    std::vector<IccCurve> inputCurves_;
    std::vector<int> grid_;     // points along each input; the last input varies fastest
    std::vector<float> table_;  // 3 values a point
    std::vector<IccCurve> middleCurves_;
    Matrix3 matrix_;
    Vec3 offset_{};
    std::vector<IccCurve> outputCurves_;
    double black_ = 0;      // how light the darkest colour is: it becomes black, and all others move along
    Matrix3 toLinearSrgb_;  // from XYZ, or right from the linear device colours
};

// Null when the profile is damaged, or of a device that it cannot convert from.
std::shared_ptr<const IccProfileTransform> NewIccTransform(std::string_view profile);

}  // namespace tavro
