/*
 * Undoes the wavelet transform in place, from the lowest resolution up. For each further
 * resolution Inverse() joins the halves of the rows, then those of the columns. A line, or a strip
 * of columns, is copied out into a low and a high half, changed there by lifting steps, and
 * written back with the two halves interleaved. Both number types share this path and differ in
 * the Synthesize() that the compiler picks.
 */
#include "engine/image/jpx_wavelet.h"

#include <algorithm>
#include <cstring>

namespace tavro {
namespace {

// Columns are worked on together, as many as fill a line of the cache.
constexpr size_t kLanes = 16;

// A line while it is put together. The low and the high half stand apart, each value `lanes` numbers wide, with one
// value of room at both ends: there the line is mirrored.
template <class T>
struct Halves {
    T* low;
    size_t lowCount;
    T* high;
    size_t highCount;
    size_t lanes;
    bool startsHigh;  // the first sample belongs to the high half
};

// Writes one value before and one behind the half, so the room must be there. `count` must not be
// 0; lines of a single sample are therefore handled before any lifting.
template <class T>
void Mirror(T* values, size_t count, size_t lanes) {
    std::copy_n(values, lanes, values - lanes);
    std::copy_n(values + (count - 1) * lanes, lanes, values + count * lanes);
}

// Changes each low value by both its high neighbours, or the other way round.
template <class T, class Step>
void Lift(const Halves<T>& line, bool changesLow, Step step) {
    T* values = changesLow ? line.low : line.high;
    const size_t count = (changesLow ? line.lowCount : line.highCount) * line.lanes;
    T* others = changesLow ? line.high : line.low;
    Mirror(others, changesLow ? line.highCount : line.lowCount, line.lanes);
    // In a line L0 H0 L1 H1 the value L1 lies between H0 and H1, but H0 between L0 and L1. So a
    // half that comes first looks one back in the other, and the half that comes second starts at
    // the same index. The mirrored values serve at the ends.
    const T* before = changesLow == line.startsHigh ? others : others - line.lanes;
    const T* after = before + line.lanes;
    for (size_t i = 0; i < count; ++i) values[i] = step(values[i], before[i], after[i]);
}

// The low values must be done first, as the high ones build on the result. A low 10 between highs
// 3 and 4 becomes 10 - (9 >> 2) = 8; a high 3 between lows 8 and 11 becomes 3 + (19 >> 1) = 12.
void Synthesize(const Halves<int32_t>& line) {
    Lift(line, true, [](int32_t value, int32_t a, int32_t b) { return value - ((a + b + 2) >> 2); });
    Lift(line, false, [](int32_t value, int32_t a, int32_t b) { return value + ((a + b) >> 1); });
}

// The forward steps are taken back in reverse order, so neither the scaling nor a step can change
// places with another.
void Synthesize(const Halves<float>& line) {
    constexpr float kAlpha = -1.586134342059924f, kBeta = -0.052980118572961f, kGamma = 0.882911075530934f,
                    kDelta = 0.443506852043971f, kScale = 1.230174104914001f;
    for (size_t i = 0; i < line.lowCount * line.lanes; ++i) line.low[i] *= kScale;
    for (size_t i = 0; i < line.highCount * line.lanes; ++i) line.high[i] *= 1 / kScale;
    Lift(line, true, [](float value, float a, float b) { return value - kDelta * (a + b); });
    Lift(line, false, [](float value, float a, float b) { return value - kGamma * (a + b); });
    Lift(line, true, [](float value, float a, float b) { return value - kBeta * (a + b); });
    Lift(line, false, [](float value, float a, float b) { return value - kAlpha * (a + b); });
}

template <class T>
class Synthesis {
  public:
    // The longer half has up to longest / 2 + 1 values, and the mirror needs two more. For 7
    // samples that is 4 + 2 = 6, just 7 / 2 + 3.
    Synthesis(T* buffer, size_t stride, size_t longest)
        : buffer_(buffer), stride_(stride), low_((longest / 2 + 3) * kLanes), high_((longest / 2 + 3) * kLanes) {}

    void Rows(const JpxArea& area, size_t lowWidth) {
        Halves<T> line = Line(area.Width(), lowWidth, 1, area.x0);
        for (size_t y = 0; y < area.Height(); ++y) {
            T* row = buffer_ + y * stride_;
            if (area.Width() == 1) {
                // A sample alone at an odd position is a high one, which the standard stores
                // doubled. At an even position it stays.
                if (line.startsHigh) row[0] /= 2;
                continue;
            }
            std::copy_n(row, line.lowCount, line.low);
            std::copy_n(row + line.lowCount, line.highCount, line.high);
            Synthesize(line);
            // Five samples from an even start put the lows at 0, 2 and 4 and the highs at 1 and 3;
            // from an odd start it is the other way round.
            T* lows = row + (line.startsHigh ? 1 : 0);
            T* highs = row + (line.startsHigh ? 0 : 1);
            for (size_t i = 0; i < line.lowCount; ++i) lows[2 * i] = line.low[i];
            for (size_t i = 0; i < line.highCount; ++i) highs[2 * i] = line.high[i];
        }
    }

    void Columns(const JpxArea& area, size_t lowHeight) {
        for (size_t x = 0; x < area.Width(); x += kLanes) {
            T* column = buffer_ + x;
            // The last strip may be narrower: a width of 40 is done as 16, 16 and 8.
            const size_t lanes = std::min<size_t>(kLanes, area.Width() - x);
            const Halves<T> line = Line(area.Height(), lowHeight, lanes, area.y0);
            if (area.Height() == 1) {
                for (size_t i = 0; line.startsHigh && i < lanes; ++i) column[i] /= 2;
                continue;
            }
            // Both halves are copied out before anything goes back, since the interleaved rows
            // land on ones still to be read.
            for (size_t y = 0; y < line.lowCount; ++y) std::copy_n(column + y * stride_, lanes, line.low + y * lanes);
            for (size_t y = 0; y < line.highCount; ++y) {
                std::copy_n(column + (line.lowCount + y) * stride_, lanes, line.high + y * lanes);
            }
            Synthesize(line);
            T* lows = column + (line.startsHigh ? stride_ : 0);
            T* highs = column + (line.startsHigh ? 0 : stride_);
            for (size_t y = 0; y < line.lowCount; ++y) std::copy_n(line.low + y * lanes, lanes, lows + 2 * y * stride_);
            for (size_t y = 0; y < line.highCount; ++y)
                std::copy_n(line.high + y * lanes, lanes, highs + 2 * y * stride_);
        }
    }

  private:
    Halves<T> Line(size_t length, size_t lowCount, size_t lanes, uint32_t start) {
        // The offset leaves room for the mirrored values in front. Whether the line starts high
        // depends on the parity of its absolute position, not on its length.
        return {low_.data() + kLanes, lowCount, high_.data() + kLanes, length - lowCount, lanes, (start & 1) != 0};
    }

    T* const buffer_;
    const size_t stride_;
    std::vector<T> low_, high_;
};

template <class T>
void Inverse(T* buffer, size_t stride, const std::vector<JpxResolution>& resolutions, size_t count) {
    const JpxArea& full = resolutions[count - 1].area;
    if (full.IsEmpty()) return;
    Synthesis<T> synthesis(buffer, stride, std::max(full.Width(), full.Height()));
    // The lowest resolution is finished already, so the work starts at 1.
    for (size_t r = 1; r < count; ++r) {
        const JpxArea& area = resolutions[r].area;
        if (area.IsEmpty()) continue;
        // Rows go before columns: the integer steps round, so the other order could give different
        // numbers.
        synthesis.Rows(area, resolutions[r - 1].area.Width());
        synthesis.Columns(area, resolutions[r - 1].area.Height());
    }
}

}  // namespace

void InverseDwt53(int32_t* buffer, size_t stride, const std::vector<JpxResolution>& resolutions, size_t count) {
    Inverse(buffer, stride, resolutions, count);
}

void InverseDwt97(float* buffer, size_t stride, const std::vector<JpxResolution>& resolutions, size_t count) {
    Inverse(buffer, stride, resolutions, count);
}

}  // namespace tavro
