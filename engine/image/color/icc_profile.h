#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "engine/image/color/color_math.h"

namespace tavro {

// One tone curve of a profile.
struct IccCurve {
    enum class Kind { Identity, Sampled, Parametric };

    Kind kind = Kind::Identity;
    std::vector<float> table;  // spread evenly over the inputs
    int paraType = 0;          // of the parametric curve
    double g = 1, a = 1, b = 0, c = 0, d = 0, e = 0, f = 0;
};

// Inputs and results are clipped to 0 to 1.
double ApplyIccCurve(const IccCurve& curve, double x);

enum class IccIntent { Perceptual, RelativeColorimetric, Saturation, AbsoluteColorimetric };

// The way from the device colours of an ICC profile to sRGB: by lookup tables when the profile has them, else by tone
// curves and a matrix. Immutable.
class IccProfileTransform {
  public:
    // 1 grey, 3 RGB, 4 CMYK.
    int ComponentCount() const { return static_cast<int>(aCurves_.size()); }
    // Components from 0 to 1 into sRGB from 0 to 1.
    Vec3 ToRgb(const double* components) const;

    // The same in two steps, the first for each component alone.
    double ToAxis(int component, double value) const;
    Vec3 FromAxes(const double* places) const;
    // Set when the second step is a matrix from linear light to linear sRGB.
    const Matrix3* AsMatrix() const { return hasLut_ || ComponentCount() != 3 ? nullptr : &wholeMatrix_; }
    // Samples along each axis of the profile's own table; 0 without one.
    int GridPoints() const { return clutGridPoints_.empty() ? 0 : clutGridPoints_[0]; }

  private:
    friend class IccProfileReader;

    Vec3 InterpolateClut(const double* places) const;
    Vec3 ApplyLut(const double* places) const;
    // A colour in XYZ under the light of D50, with the device's white as white.
    Vec3 ToXyz(const double* places) const;

    bool hasLut_ = false;
    bool pcsIsLab_ = false;  // the tables lead to L*a*b*, else to XYZ
    double labScale_ = 1;    // old 16-bit tables put L* 100 at FF00, not at FFFF
    std::vector<IccCurve> aCurves_;
    std::vector<int> clutGridPoints_;  // points along each input; the last input varies fastest
    std::vector<float> clut_;          // 3 values a point
    std::vector<IccCurve> mCurves_;
    Matrix3 atobMatrix_;
    Vec3 offset_{};
    std::vector<IccCurve> bCurves_;
    double black_ = 0;      // how light the darkest colour is: it becomes black, and all others move along
    Matrix3 colorants_;     // without tables: from the linear device colours to XYZ
    Matrix3 toLinearSrgb_;  // from XYZ
    Matrix3 wholeMatrix_;   // both in one
};

// Null when the profile is damaged, or of a device that it cannot convert from.
std::shared_ptr<const IccProfileTransform> NewIccTransform(std::string_view profile,
                                                           IccIntent intent = IccIntent::Perceptual);

}  // namespace tavro
