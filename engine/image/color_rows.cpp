#include "engine/image/color_rows.h"

#include <algorithm>
#include <cmath>

namespace tavro {
namespace {

// Three channels are weighted with one multiplication: each has 21 bits of a word, 8 for the weight, 9 for the colour
// and 4 for its fraction. The colours reach over both ends of 0 to 255: they are clipped after the interpolation.
constexpr int kLaneBits = 21;
constexpr uint64_t kLaneMask = (1 << kLaneBits) - 1;
constexpr int kFractionBits = 4;
constexpr int kWeightBits = 8;
constexpr int kResultShift = kFractionBits + kWeightBits;
constexpr int kBelowZero = 128;
constexpr int kHighest = 510 - kBelowZero;
constexpr uint64_t kHalf = uint64_t{1} << (kResultShift - 1);
constexpr uint64_t kRounding = kHalf | kHalf << kLaneBits | kHalf << (2 * kLaneBits);

// From 0 to the limit, and 0 for what is no number.
template <class T>
T Clip(T value, T limit) {
    return value > 0 ? std::min(value, limit) : T(0);
}

uint64_t Pack(const Vec3& rgb) {
    uint64_t word = 0;
    for (size_t i = 0; i < 3; ++i) {
        const double level = 255 * rgb[i] > -kBelowZero ? std::min<double>(255 * rgb[i], kHighest) : -kBelowZero;
        word |= static_cast<uint64_t>(std::lround((level + kBelowZero) * (1 << kFractionBits))) << (kLaneBits * i);
    }
    return word;
}

void Unpack(uint64_t sum, uint8_t* rgb) {
    sum += kRounding;
    for (int i = 0; i < 3; ++i) {
        const int level = static_cast<int>((sum >> (kLaneBits * i) & kLaneMask) >> kResultShift) - kBelowZero;
        rgb[i] = static_cast<uint8_t>(std::clamp(level, 0, 255));
    }
}

// Some 60,000 points in all, each of which costs a full conversion.
int PointsPerAxis(size_t inputs, int ownPoints) {
    constexpr int kPoints[ColorRows::kMaxInputs + 1] = {0, 256, 256, 33, 17, 9, 7, 5, 4};
    const int usual = kPoints[inputs];
    if (ownPoints < 2 || inputs < 3) return usual;
    if (ownPoints > usual) return std::min(ownPoints, usual * 3 / 2);
    return (ownPoints - 1) * ((usual - 1) / (ownPoints - 1)) + 1;
}

class GridRows final : public ColorRows {
  public:
    GridRows(const std::vector<ColorAxis>& axes, int ownPoints,
             const std::function<Vec3(const double* places)>& convert);
    void Convert(const uint8_t* samples, size_t count, uint8_t* rgb) const override;

  private:
    // The lower neighbour of a sample value on one axis and how far it is from there, 0 to 256.
    struct Place {
        uint32_t lower = 0;
        uint32_t fraction = 0;
    };
    template <int kInputs>
    void Interpolate(const uint8_t* samples, size_t count, uint8_t* rgb) const;

    std::vector<std::array<Place, 256>> places_;
    std::vector<uint32_t> steps_;  // from one point to the next along each axis
    std::vector<uint64_t> points_;
};

GridRows::GridRows(const std::vector<ColorAxis>& axes, int ownPoints,
                   const std::function<Vec3(const double* places)>& convert) {
    const size_t inputs = axes.size();
    const int points = PointsPerAxis(inputs, ownPoints);
    uint32_t total = 1;
    for (size_t i = inputs; i-- > 0; total *= static_cast<uint32_t>(points)) steps_.insert(steps_.begin(), total);
    const bool isFull = points == 256;  // then a sample value is its own place
    places_.resize(inputs);
    for (size_t i = 0; i < inputs; ++i) {
        for (size_t value = 0; value < 256; ++value) {
            const double place = isFull ? static_cast<double>(value) : Clip(axes[i][value], 1.0) * (points - 1);
            const int lower = std::min(static_cast<int>(place), points - 2);
            places_[i][value] = {static_cast<uint32_t>(lower) * steps_[i],
                                 static_cast<uint32_t>(std::lround((place - lower) * (1 << kWeightBits)))};
        }
    }
    points_.resize(total);
    double at[kMaxInputs];
    for (uint32_t index = 0; index < total; ++index) {
        for (size_t i = 0; i < inputs; ++i) {
            const uint32_t place = index / steps_[i] % static_cast<uint32_t>(points);
            at[i] = isFull ? axes[i][place] : static_cast<double>(place) / (points - 1);
        }
        points_[index] = Pack(convert(at));
    }
}

// The cell around a colour is cut into simplices: from its lowest corner the way leads along the axis with the largest
// fraction first, and each corner on it weighs as much as the fraction drops there.
template <int kInputs>
void GridRows::Interpolate(const uint8_t* samples, size_t count, uint8_t* rgb) const {
    constexpr int kStepBits = 20;
    constexpr uint32_t kStepMask = (1 << kStepBits) - 1;
    for (; count > 0; --count, samples += kInputs, rgb += 3) {
        uint32_t at = 0;
        uint32_t axes[kInputs];  // fraction above step, so that they sort together
        for (int i = 0; i < kInputs; ++i) {
            const Place& place = places_[static_cast<size_t>(i)][samples[i]];
            at += place.lower;
            axes[i] = place.fraction << kStepBits | steps_[static_cast<size_t>(i)];
        }
        for (int end = kInputs - 1; end > 0; --end) {
            for (int i = 0; i < end; ++i) {
                const uint32_t larger = std::max(axes[i], axes[i + 1]);
                axes[i + 1] = std::min(axes[i], axes[i + 1]);
                axes[i] = larger;
            }
        }
        uint64_t sum = 0;
        uint32_t weight = 1 << kWeightBits;
        for (int i = 0; i < kInputs; ++i) {
            const uint32_t fraction = axes[i] >> kStepBits;
            sum += points_[at] * (weight - fraction);
            weight = fraction;
            at += axes[i] & kStepMask;
        }
        Unpack(sum + points_[at] * weight, rgb);
    }
}

void GridRows::Convert(const uint8_t* samples, size_t count, uint8_t* rgb) const {
    using Interpolation = void (GridRows::*)(const uint8_t*, size_t, uint8_t*) const;
    constexpr Interpolation kByInputs[kMaxInputs] = {
        &GridRows::Interpolate<1>, &GridRows::Interpolate<2>, &GridRows::Interpolate<3>, &GridRows::Interpolate<4>,
        &GridRows::Interpolate<5>, &GridRows::Interpolate<6>, &GridRows::Interpolate<7>, &GridRows::Interpolate<8>};
    (this->*kByInputs[places_.size() - 1])(samples, count, rgb);
}

class MatrixRows final : public ColorRows {
  public:
    MatrixRows(const std::vector<ColorAxis>& axes, const Matrix3& toLinearSrgb) : encoded_(kSteps + 1) {
        for (size_t i = 0; i < 3; ++i) {
            for (size_t value = 0; value < 256; ++value) linear_[i][value] = static_cast<float>(axes[i][value]);
        }
        for (size_t i = 0; i < 9; ++i) matrix_[i] = static_cast<float>(toLinearSrgb.m[i] * kSteps);
        for (size_t i = 0; i <= kSteps; ++i) {
            encoded_[i] = static_cast<uint8_t>(std::lround(255 * EncodeSrgb(static_cast<double>(i) / kSteps)));
        }
    }
    void Convert(const uint8_t* samples, size_t count, uint8_t* rgb) const override {
        for (; count > 0; --count, samples += 3, rgb += 3) {
            const float r = linear_[0][samples[0]], g = linear_[1][samples[1]], b = linear_[2][samples[2]];
            for (int i = 0; i < 3; ++i) {
                const float* row = matrix_ + 3 * i;
                const float level = row[0] * r + row[1] * g + row[2] * b + 0.5f;
                rgb[i] = encoded_[static_cast<size_t>(Clip(level, static_cast<float>(kSteps)))];
            }
        }
    }

  private:
    static constexpr size_t kSteps = 1 << 14;  // fine enough for the steep dark end of the curve

    float linear_[3][256];
    float matrix_[9];
    std::vector<uint8_t> encoded_;
};

}  // namespace

std::unique_ptr<const ColorRows> NewGridRows(const std::vector<ColorAxis>& axes, int ownPoints,
                                             const std::function<Vec3(const double* places)>& convert) {
    return std::make_unique<GridRows>(axes, ownPoints, convert);
}

std::unique_ptr<const ColorRows> NewMatrixRows(const std::vector<ColorAxis>& axes, const Matrix3& toLinearSrgb) {
    return std::make_unique<MatrixRows>(axes, toLinearSrgb);
}

}  // namespace tavro
