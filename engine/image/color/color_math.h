#pragma once

#include <array>

namespace tavro {

using Vec3 = std::array<double, 3>;

struct Matrix3 {
    double m[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};  // row by row

    Vec3 operator*(const Vec3& v) const {
        return {m[0] * v[0] + m[1] * v[1] + m[2] * v[2], m[3] * v[0] + m[4] * v[1] + m[5] * v[2],
                m[6] * v[0] + m[7] * v[1] + m[8] * v[2]};
    }
    Matrix3 operator*(const Matrix3& o) const;
};

// The white of ICC profiles, against which their colours are measured.
inline constexpr Vec3 kD50 = {0.9642, 1.0, 0.8249};

// Leads from CIE XYZ as seen under `white` to linear sRGB, whose white is (1, 1, 1).
Matrix3 XyzToLinearSrgb(const Vec3& white);
// CIE L*a*b* to XYZ as seen under `white`.
Vec3 LabToXyz(const Vec3& lab, const Vec3& white);

// The sRGB transfer curve. Colours that sRGB does not have lie outside 0 to 1; clipping them comes
// last, so that one can interpolate across the edge.
double EncodeSrgb(double linear);
Vec3 EncodeSrgb(const Vec3& linear);
double DecodeSrgb(double encoded);

}  // namespace tavro
