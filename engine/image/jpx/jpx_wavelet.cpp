#include "engine/image/jpx/jpx_wavelet.h"

#include <algorithm>
#include <vector>

namespace tavro {
namespace {

// A filter is some steps that change the even and the odd samples in turns, each by its two neighbours.
struct Filter53 {
    using Value = int32_t;
    static constexpr int kSteps = 2;

    // Damaged data may overflow, which is harmless as long as it wraps.
    static void Lift(int step, Value* __restrict values, const Value* before, const Value* after, size_t count) {
        const auto add = [](Value a, Value b) {
            return static_cast<Value>(static_cast<uint32_t>(a) + static_cast<uint32_t>(b));
        };
        if (step == 0) {
            for (size_t i = 0; i < count; ++i) values[i] = add(values[i], -(add(add(before[i], after[i]), 2) >> 2));
        } else {
            for (size_t i = 0; i < count; ++i) values[i] = add(values[i], add(before[i], after[i]) >> 1);
        }
    }
    static Value Gain(bool) { return 1; }
};

struct Filter97 {
    using Value = float;
    static constexpr int kSteps = 4;

    static void Lift(int step, Value* __restrict values, const Value* before, const Value* after, size_t count) {
        constexpr float kWeights[kSteps] = {0.443506852043971f, 0.882911075530934f, -0.052980118572961f,
                                            -1.586134342059924f};
        const float weight = kWeights[step];
        for (size_t i = 0; i < count; ++i) values[i] -= weight * (before[i] + after[i]);
    }
    static Value Gain(bool isHigh) { return isHigh ? 1 / 1.230174104914001f : 1.230174104914001f; }
};

template <class Filter, class T = typename Filter::Value>
class Synthesis final : public JpxRows<T> {
  public:
    Synthesis(const JpxArea& area, JpxBandRows<T> bands)
        : area_(area),
          width_(area.Width()),
          bands_(std::move(bands)),
          front_(area.y0),
          next_(area.y0),
          rows_(width_ * std::min<size_t>(kKeptRows, area.Height())) {
        counts_[0] = (size_t{area.x1} + 1) / 2 - (size_t{area.x0} + 1) / 2;
        counts_[1] = width_ - counts_[0];
        for (size_t half = 0; half < 2; ++half) halves_[half].resize(counts_[half] + 2);
    }

    // Each odd row that comes in lets every step go on by one row, the later steps further behind.
    const T* Next() override {
        const int64_t y = next_++;
        if (area_.Height() == 1) {
            Load(y, 1);
            for (size_t x = 0; y & 1 && x < width_; ++x) Row(y)[x] /= 2;
            return Row(y);
        }
        for (const int64_t last = (y - (y % 2 == 0)) + Filter::kSteps; front_ <= last; ++front_) {
            if (front_ < area_.y1) Load(front_, Filter::Gain(front_ & 1));
            for (int step = 0; front_ & 1 && step < Filter::kSteps; ++step) LiftRow(step, front_ - 1 - step);
        }
        return Row(y);
    }

  private:
    static constexpr size_t kKeptRows = 8;

    T* Row(int64_t y) { return rows_.data() + static_cast<size_t>(y - area_.y0) % kKeptRows * width_; }

    // Beyond its ends a line is mirrored.
    void LiftRow(int step, int64_t y) {
        if (y < area_.y0 || y >= area_.y1) return;
        Filter::Lift(step, Row(y), Row(y > area_.y0 ? y - 1 : y + 1), Row(y + 1 < area_.y1 ? y + 1 : y - 1), width_);
    }

    // Loads one row out of a low and a high band.
    void Load(int64_t y, T gain) {
        T* half[2] = {halves_[0].data() + 1, halves_[1].data() + 1};
        for (size_t i = 0; i < 2; ++i) {
            if (counts_[i] == 0) continue;
            const T* band = bands_[(y & 1 ? 2 : 0) + i]->Next();
            const T scale = width_ > 1 ? gain * Filter::Gain(i == 1) : gain;
            std::transform(band, band + counts_[i], half[i],
                           [scale](T value) { return std::is_integral_v<T> ? value : value * scale; });
        }
        const size_t first = area_.x0 & 1;  // the half that the row starts with
        T* row = Row(y);
        if (width_ == 1) {
            row[0] = first ? half[1][0] / 2 : half[0][0];
            return;
        }
        for (int step = 0; step < Filter::kSteps; ++step) {
            const size_t own = static_cast<size_t>(step & 1);
            T* others = half[1 - own];
            others[-1] = others[0];
            others[counts_[1 - own]] = others[counts_[1 - own] - 1];
            const T* before = own == first ? others - 1 : others;
            Filter::Lift(step, half[own], before, before + 1, counts_[own]);
        }
        const T *even = half[first], *odd = half[1 - first];
        for (size_t i = 0; i < width_ / 2; ++i) {
            row[2 * i] = even[i];
            row[2 * i + 1] = odd[i];
        }
        if (width_ % 2 == 1) row[width_ - 1] = even[width_ / 2];
    }

    const JpxArea area_;
    const size_t width_;
    const JpxBandRows<T> bands_;
    int64_t front_, next_;  // the next row to load, and to give out
    std::vector<T> rows_;
    size_t counts_[2];
    std::vector<T> halves_[2];  // low and high, with room for one more at both ends
};

}  // namespace

std::unique_ptr<JpxRows<int32_t>> InverseDwt53(const JpxArea& area, JpxBandRows<int32_t> bands) {
    return std::make_unique<Synthesis<Filter53>>(area, std::move(bands));
}

std::unique_ptr<JpxRows<float>> InverseDwt97(const JpxArea& area, JpxBandRows<float> bands) {
    return std::make_unique<Synthesis<Filter97>>(area, std::move(bands));
}

}  // namespace tavro
