#include "engine/image/color/color_rows.h"

#include <algorithm>
#include <cmath>

namespace tavro {
namespace {

// Three channels are weighted with one multiplication: each has 21 bits of a word, 8 for the weight, 9 for the colour
// and 4 for its fraction. The colours reach over both ends of 0 to 255: they are clipped after the interpolation.
constexpr int kLaneBits = 21;
constexpr int kFractionBits = 4;
constexpr int kWeightBits = 8;
constexpr size_t kLevels = size_t{1} << (kLaneBits - kWeightBits);
constexpr int kBelowZero = 128;
constexpr int kHighest = 510 - kBelowZero;
constexpr uint64_t kHalf = uint64_t{1} << (kWeightBits - 1);
constexpr uint64_t kRounding = kHalf | kHalf << kLaneBits | kHalf << (2 * kLaneBits);

// A value clipped to 0 and the limit, and 0 for what is no number.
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

// The steep foot of the sRGB curve bends too sharply to interpolate across, and saturated inks take one channel right
// through it. A root with a gentle foot stands in for it until after the interpolation.
constexpr double kFoot = 0.3;

double ToGentle(double encoded) {
    const double light = DecodeSrgb(encoded), top = std::sqrt(1 + kFoot) - std::sqrt(kFoot);
    return (light < 0 ? light / (2 * std::sqrt(kFoot)) : std::sqrt(light + kFoot) - std::sqrt(kFoot)) / top;
}

double FromGentle(double gentle) {
    const double root = gentle * (std::sqrt(1 + kFoot) - std::sqrt(kFoot)) + std::sqrt(kFoot);
    return EncodeSrgb(root * root - kFoot);
}

// How many points a table has along each axis: some 60,000 in all, each of which costs a full conversion.
int PointsPerAxis(size_t inputs, int ownPoints) {
    constexpr int kPoints[ColorRows::kMaxInputs + 1] = {0, 256, 256, 33, 17, 9, 7, 5, 4};
    const int usual = kPoints[inputs];
    if (ownPoints < 2 || inputs < 3) return usual;
    if (ownPoints > usual) return std::min(ownPoints, usual * 3 / 2);
    return (ownPoints - 1) * ((usual - 1) / (ownPoints - 1)) + 1;
}

class GridRows final : public ColorRows {
  public:
    GridRows(const std::vector<ColorAxis>& axes, int ownPoints, bool isMeasured,
             const std::function<Vec3(const double* places)>& convert);
    void Convert(const uint8_t* samples, size_t count, uint8_t* rgb) const override;

  private:
    static constexpr int kStepBits = 20;
    // The lower neighbour of a sample value on one axis, and the way on from there: how far along it the value lies, 0
    // to 256, above the step to the next point, so that both sort together.
    struct Place {
        uint32_t lower = 0;
        uint32_t way = 0;
    };
    template <int kInputs>
    void Interpolate(const uint8_t* samples, size_t count, uint8_t* rgb) const;

    std::vector<std::array<Place, 256>> places_;
    std::vector<uint32_t> steps_;  // from one point to the next along each axis
    std::vector<uint64_t> points_;
    std::array<uint8_t, kLevels> levels_;  // what an interpolated channel comes to
};

GridRows::GridRows(const std::vector<ColorAxis>& axes, int ownPoints, bool isMeasured,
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
            places_[i][value] = {
                static_cast<uint32_t>(lower) * steps_[i],
                static_cast<uint32_t>(std::lround((place - lower) * (1 << kWeightBits))) << kStepBits | steps_[i]};
        }
    }
    points_.resize(total);
    double at[kMaxInputs];
    for (uint32_t index = 0; index < total; ++index) {
        for (size_t i = 0; i < inputs; ++i) {
            const uint32_t place = index / steps_[i] % static_cast<uint32_t>(points);
            at[i] = isFull ? axes[i][place] : static_cast<double>(place) / (points - 1);
        }
        const Vec3 rgb = convert(at);
        points_[index] = Pack(isMeasured ? Vec3{ToGentle(rgb[0]), ToGentle(rgb[1]), ToGentle(rgb[2])} : rgb);
    }
    for (size_t i = 0; i < kLevels; ++i) {
        const double level = Clip((static_cast<double>(i) / (1 << kFractionBits) - kBelowZero) / 255, 1.0);
        levels_[i] = static_cast<uint8_t>(std::lround(255 * (isMeasured ? FromGentle(level) : level)));
    }
}

// The cell around a colour is cut into simplices: from its lowest corner the way leads along the axis with the largest
// fraction first, and each corner on it weighs as much as the fraction drops there.
template <int kInputs>
void GridRows::Interpolate(const uint8_t* samples, size_t count, uint8_t* rgb) const {
    constexpr uint32_t kStepMask = (1 << kStepBits) - 1;
    const auto* const places = places_.data();
    const uint64_t* const points = points_.data();
    for (; count > 0; --count, samples += kInputs, rgb += 3) {
        uint32_t at = 0;
        uint32_t ways[kInputs];
#pragma GCC unroll 8
        for (int i = 0; i < kInputs; ++i) {
            const Place place = places[i][samples[i]];
            at += place.lower;
            ways[i] = place.way;
            // Sorted without a branch: in a photograph the order changes from pixel to pixel.
#pragma GCC unroll 8
            for (int j = i; j > 0; --j) {
                const uint32_t swapped = (ways[j] ^ ways[j - 1]) & (0u - (ways[j] > ways[j - 1]));
                ways[j] ^= swapped;
                ways[j - 1] ^= swapped;
            }
        }
        uint64_t sum = 0;
        uint32_t weight = 1 << kWeightBits;
        for (int i = 0; i < kInputs; ++i) {
            const uint32_t fraction = ways[i] >> kStepBits;
            sum += points[at] * (weight - fraction);
            weight = fraction;
            at += ways[i] & kStepMask;
        }
        sum += points[at] * weight + kRounding;
        for (int i = 0; i < 3; ++i) rgb[i] = levels_[sum >> (kLaneBits * i + kWeightBits) & (kLevels - 1)];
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
    MatrixRows(const std::vector<ColorAxis>& axes, const Matrix3& toLinearSrgb) {
        for (size_t i = 0; i < 3; ++i) {
            for (size_t value = 0; value < 256; ++value) {
                Channels& share = shares_[i][value];
                for (size_t j = 0; j < 3; ++j)
                    share[j] = static_cast<float>(toLinearSrgb.m[3 * j + i] * axes[i][value] * kSteps + 0.5 / 3);
            }
        }
    }
    void Convert(const uint8_t* samples, size_t count, uint8_t* rgb) const override {
        using Steps = int32_t __attribute__((vector_size(16)));
        const uint8_t* const encoded = Encoded().data();
        const Channels none{}, top = none + kSteps;
        for (; count > 0; --count, samples += 3, rgb += 3) {
            Channels linear = shares_[0][samples[0]] + shares_[1][samples[1]] + shares_[2][samples[2]];
            linear = linear > none ? linear : none;
            const Steps steps = __builtin_convertvector(linear < top ? linear : top, Steps);
            for (int i = 0; i < 3; ++i) rgb[i] = encoded[steps[i]];
        }
    }

  private:
    using Channels = float __attribute__((vector_size(16)));
    static constexpr int kSteps = 1 << 14;  // fine enough for the steep dark end of the curve

    static const std::array<uint8_t, kSteps + 1>& Encoded() {
        static const auto encoded = [] {
            std::array<uint8_t, kSteps + 1> levels;
            for (size_t i = 0; i <= kSteps; ++i)
                levels[i] = static_cast<uint8_t>(std::lround(255 * EncodeSrgb(static_cast<double>(i) / kSteps)));
            return levels;
        }();
        return encoded;
    }

    Channels shares_[3][256] = {};  // what each value of a component adds to the three channels
};

}  // namespace

std::unique_ptr<const ColorRows> NewGridRows(const std::vector<ColorAxis>& axes, int ownPoints, bool isMeasured,
                                             const std::function<Vec3(const double* places)>& convert) {
    return std::make_unique<GridRows>(axes, ownPoints, isMeasured, convert);
}

std::unique_ptr<const ColorRows> NewMatrixRows(const std::vector<ColorAxis>& axes, const Matrix3& toLinearSrgb) {
    return std::make_unique<MatrixRows>(axes, toLinearSrgb);
}

}  // namespace tavro
