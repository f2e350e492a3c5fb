/*
 * Converts rows of 8-bit samples to sRGB through a grid of colours computed beforehand. The
 * constructor picks the grid's size, stores for each sample value its lower neighbour and
 * fraction, and calls the conversion once a point. Row() picks the loop for the number of axes,
 * which adds up a few weighted points as packed words and unpacks the sum. Packing, weights and
 * rounding depend on each other, so their bit widths must change together.
 */
#include "engine/image/color_grid.h"

#include <algorithm>
#include <cmath>

namespace tavro {
namespace {

// Three channels are weighted with one multiplication: each has 21 bits of a word, 8 for the weight, 8 for the colour
// and 5 for its fraction.
constexpr int kLaneBits = 21;
constexpr uint64_t kLaneMask = (1 << kLaneBits) - 1;
constexpr int kFractionBits = 5;
constexpr int kWeightBits = 8;
constexpr int kResultShift = kFractionBits + kWeightBits;
constexpr uint64_t kHalf = uint64_t{1} << (kResultShift - 1);
// Adds one half to all lanes at once. The largest lane is 255 * 32 * 256 + 4096 = 2,093,056, just
// below 2^21, so none carries into the next.
constexpr uint64_t kRounding = kHalf | kHalf << kLaneBits | kHalf << (2 * kLaneBits);

uint64_t Pack(const Vec3& rgb) {
    uint64_t word = 0;
    for (size_t i = 0; i < 3; ++i) {
        const double level = std::clamp(rgb[i], 0.0, 1.0) * (255 << kFractionBits);
        word |= static_cast<uint64_t>(std::lround(level)) << (kLaneBits * i);
    }
    return word;
}

void Unpack(uint64_t sum, uint8_t* rgb) {
    sum += kRounding;
    for (int i = 0; i < 3; ++i) rgb[i] = static_cast<uint8_t>((sum >> (kLaneBits * i) & kLaneMask) >> kResultShift);
}

// Some 60,000 points in all, each of which costs a full conversion.
int PointsPerAxis(size_t inputs, int ownPoints) {
    constexpr int kPoints[ColorGrid::kMaxInputs + 1] = {0, 256, 256, 33, 17, 9, 7, 5, 4};
    const int usual = kPoints[inputs];
    if (ownPoints < 2 || inputs < 3) return usual;
    // A finer table of the conversion is followed up to one and a half times the usual number, 49
    // points for three inputs.
    if (ownPoints > usual) return std::min(ownPoints, usual * 3 / 2);
    // Splits each of its own steps into a whole number of parts, so its points stay on the grid:
    // 17 points become 16 * 2 + 1 = 33.
    return (ownPoints - 1) * ((usual - 1) / (ownPoints - 1)) + 1;
}

}  // namespace

ColorGrid::ColorGrid(const std::vector<Axis>& axes, int ownPoints, const Conversion& convert) {
    const size_t inputs = axes.size();
    const int points = PointsPerAxis(inputs, ownPoints);
    uint32_t total = 1;
    // The last axis gets step 1; three axes of 33 points get 1089, 33 and 1.
    for (size_t i = inputs; i-- > 0; total *= static_cast<uint32_t>(points)) steps_.insert(steps_.begin(), total);
    const bool isFull = points == 256;  // then a sample value is its own place
    places_.resize(inputs);
    for (size_t i = 0; i < inputs; ++i) {
        for (size_t value = 0; value < 256; ++value) {
            const double place =
                isFull ? static_cast<double>(value) : std::clamp(axes[i][value], 0.0, 1.0) * (points - 1);
            // The end of an axis becomes the last but one point with fraction 256, so the upper
            // neighbour exists for every value.
            const int lower = std::min(static_cast<int>(place), points - 2);
            places_[i][value] = {static_cast<uint32_t>(lower) * steps_[i],
                                 static_cast<uint32_t>(std::lround((place - lower) * (1 << kWeightBits)))};
        }
    }
    points_.resize(total);
    double at[kMaxInputs];
    for (uint32_t index = 0; index < total; ++index) {
        for (size_t i = 0; i < inputs; ++i) {
            // Undoes the sum of steps: with 33 points, index 1123 is place 1 on all three axes.
            const uint32_t place = index / steps_[i] % static_cast<uint32_t>(points);
            at[i] = isFull ? axes[i][place] : static_cast<double>(place) / (points - 1);
        }
        points_[index] = Pack(convert(at));
    }
}

// The cell around a colour is cut into simplices: from its lowest corner the way leads along the axis with the largest
// fraction first, and each corner on it weighs as much as the fraction drops there.
template <int kInputs>
void ColorGrid::InterpolateRow(const uint8_t* samples, size_t count, uint8_t* rgb) const {
    // The largest step, 6^7 = 279,936 for eight axes, fits in 20 bits, and the fraction of up to
    // 256 above it stays within the word.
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
        // Sorts in descending order by exchanging neighbours; the step travels along with its
        // fraction.
        for (int end = kInputs - 1; end > 0; --end) {
            for (int i = 0; i < end; ++i) {
                const uint32_t larger = std::max(axes[i], axes[i + 1]);
                axes[i + 1] = std::min(axes[i], axes[i + 1]);
                axes[i] = larger;
            }
        }
        uint64_t sum = 0;
        uint32_t weight = 1 << kWeightBits;
        // Fractions 200, 100 and 50 give the weights 56, 100, 50 and, after the loop, 50: 256 in
        // all, as Unpack() expects.
        for (int i = 0; i < kInputs; ++i) {
            const uint32_t fraction = axes[i] >> kStepBits;
            sum += points_[at] * (weight - fraction);
            weight = fraction;
            at += axes[i] & kStepMask;
        }
        Unpack(sum + points_[at] * weight, rgb);
    }
}

void ColorGrid::Row(const uint8_t* samples, size_t count, uint8_t* rgb) const {
    switch (places_.size()) {
        case 1:
            return InterpolateRow<1>(samples, count, rgb);
        case 2:
            return InterpolateRow<2>(samples, count, rgb);
        case 3:
            return InterpolateRow<3>(samples, count, rgb);
        case 4:
            return InterpolateRow<4>(samples, count, rgb);
        case 5:
            return InterpolateRow<5>(samples, count, rgb);
        case 6:
            return InterpolateRow<6>(samples, count, rgb);
        case 7:
            return InterpolateRow<7>(samples, count, rgb);
        case 8:
            return InterpolateRow<8>(samples, count, rgb);
        // Without a loop for the number of axes, nothing is written.
        default:
            return;
    }
}

}  // namespace tavro
