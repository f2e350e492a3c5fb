/*
 * Converts colours between CIE L*a*b*, XYZ and sRGB. A matrix for a given white leads from XYZ to
 * linear sRGB, and the transfer curve then encodes the result. Nothing is clipped on the way.
 */
#include "engine/image/color/color_math.h"

#include <cmath>

namespace tavro {
namespace {

constexpr Vec3 kD65 = {0.95047, 1.0, 1.08883};
constexpr Matrix3 kBradford = {{0.8951, 0.2664, -0.1614, -0.7502, 1.7135, 0.0367, 0.0389, -0.0685, 1.0296}};
constexpr Matrix3 kBradfordInverse = {
    {0.9869929, -0.1470543, 0.1599627, 0.4323053, 0.5183603, 0.0492912, -0.0085287, 0.0400428, 0.9684867}};
constexpr Matrix3 kD65ToLinearSrgb = {
    {3.2404542, -1.5371385, -0.4985314, -0.9692660, 1.8760108, 0.0415560, 0.0556434, -0.2040259, 1.0572252}};

}  // namespace

Matrix3 Matrix3::operator*(const Matrix3& o) const {
    Matrix3 product;
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 3; ++column) {
            double sum = 0;
            for (int k = 0; k < 3; ++k) sum += m[3 * row + k] * o.m[3 * k + column];
            product.m[3 * row + column] = sum;
        }
    }
    return product;
}

Matrix3 XyzToLinearSrgb(const Vec3& white) {
    const Vec3 from = kBradford * white;
    const Vec3 to = kBradford * kD65;
    Matrix3 scale;
    // Fills the diagonal, entries 0, 4 and 8. A response of 0 or less cannot be divided by and
    // leaves its channel unscaled.
    for (size_t i = 0; i < 3; ++i) scale.m[4 * i] = from[i] > 0 ? to[i] / from[i] : 1;
    // Works from right to left: into Bradford responses, scaled from `white` to D65, back to XYZ,
    // then to sRGB.
    return kD65ToLinearSrgb * kBradfordInverse * scale * kBradford;
}

Vec3 LabToXyz(const Vec3& lab, const Vec3& white) {
    // The cube and the straight line meet at 6/29. L* = 100 gives y = 1 and so the white itself,
    // L* = 0 gives 4/29 and so 0.
    const auto cube = [](double f) { return f > 6.0 / 29 ? f * f * f : (f - 4.0 / 29) * 108 / 841; };
    const double y = (lab[0] + 16) / 116;
    return {white[0] * cube(y + lab[1] / 500), white[1] * cube(y), white[2] * cube(y - lab[2] / 200)};
}

double EncodeSrgb(double linear) {
    // Mirrored around 0, as std::pow has no real result for a negative base here.
    if (linear < 0) return -EncodeSrgb(-linear);
    return linear <= 0.0031308 ? 12.92 * linear : 1.055 * std::pow(linear, 1 / 2.4) - 0.055;
}

double DecodeSrgb(double encoded) {
    if (encoded < 0) return -DecodeSrgb(-encoded);
    return encoded <= 0.04045 ? encoded / 12.92 : std::pow((encoded + 0.055) / 1.055, 2.4);
}

Vec3 EncodeSrgb(const Vec3& linear) {
    return {EncodeSrgb(linear[0]), EncodeSrgb(linear[1]), EncodeSrgb(linear[2])};
}

}  // namespace tavro
