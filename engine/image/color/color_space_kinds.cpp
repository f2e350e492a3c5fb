/*
 * Converts colours of each kind of space to 8-bit sRGB, singly or by rows. Device and indexed
 * spaces work on bytes or a short list of colours. The costlier kinds share a base class that
 * splits the work into a step for each component alone and a step for all of them together. Single
 * colours run both steps directly, while the first row usually tabulates the first step and
 * prepares a matrix or grid for the second. That preparation happens once and is then only read,
 * so threads can share a space. ICC spaces are also kept across calls.
 */
#include "engine/image/color/color_space_kinds.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <functional>
#include <list>
#include <mutex>

#include "engine/image/color/color_rows.h"
#include "engine/image/color/icc_profile.h"

namespace tavro {
namespace {

using Kind = ColorSpace::Kind;

// NaN fails the comparison and becomes 0. In the default rounding mode halves go to the even
// level, so 0.5 gives 127.5 and then 128.
uint8_t ToByte(double value) {
    return value > 0 ? static_cast<uint8_t>(std::lrint(std::min(value, 1.0) * 255)) : 0;
}

Rgb ToRgb8(const Vec3& rgb) {
    return {ToByte(rgb[0]), ToByte(rgb[1]), ToByte(rgb[2])};
}

void Store(Rgb color, uint8_t* rgb) {
    rgb[0] = color.r;
    rgb[1] = color.g;
    rgb[2] = color.b;
}

class DeviceGraySpace final : public ColorSpace {
  public:
    DeviceGraySpace() : ColorSpace(Kind::DeviceGray, 1) {}
    Rgb ColorToRgb(std::span<const double> components) const override {
        const uint8_t level = ToByte(ClippedComponent(components, 0));
        return {level, level, level};
    }
    // The limits are 0 to 1, so a sample is already the level that ColorToRgb would compute for
    // it.
    void RowToRgb(const uint8_t* samples, size_t count, uint8_t* rgb) const override {
        for (size_t i = 0; i < count; ++i, rgb += 3) rgb[0] = rgb[1] = rgb[2] = samples[i];
    }
};

class DeviceRgbSpace final : public ColorSpace {
  public:
    DeviceRgbSpace() : ColorSpace(Kind::DeviceRgb, 3) {}
    bool IsSrgb() const override { return true; }
    Rgb ColorToRgb(std::span<const double> components) const override {
        return {ToByte(ClippedComponent(components, 0)), ToByte(ClippedComponent(components, 1)),
                ToByte(ClippedComponent(components, 2))};
    }
    void RowToRgb(const uint8_t* samples, size_t count, uint8_t* rgb) const override {
        std::memcpy(rgb, samples, 3 * count);
    }
};

// Plain inks: each takes away its own channel and black takes from all three, so that black text is black.
class DeviceCmykSpace final : public ColorSpace {
  public:
    DeviceCmykSpace() : ColorSpace(Kind::DeviceCmyk, 4) {}
    // The base class sets all four inks to 0, which is white. Full black ink makes the first
    // colour black.
    void InitialColor(std::span<double> components) const override {
        ColorSpace::InitialColor(components);
        if (components.size() > 3) components[3] = 1;
    }
    Rgb ColorToRgb(std::span<const double> components) const override {
        const double light = 1 - ClippedComponent(components, 3);
        return ToRgb8({(1 - ClippedComponent(components, 0)) * light, (1 - ClippedComponent(components, 1)) * light,
                       (1 - ClippedComponent(components, 2)) * light});
    }
    void RowToRgb(const uint8_t* samples, size_t count, uint8_t* rgb) const override {
        for (size_t i = 0; i < count; ++i, samples += 4, rgb += 3) {
            // All three with one multiplication, in 16 bits each; then divided by 255 and rounded.
            constexpr uint64_t kOnes = 0x1'0001'0001, kLowBytes = 255 * kOnes;
            const uint64_t inks = samples[0] | uint64_t{samples[1]} << 16 | uint64_t{samples[2]} << 32;
            // The XOR turns each ink into 255 minus itself. A product is at most 65025, and adding
            // 128 keeps it below 65536, so no field carries into the next.
            uint64_t left = (inks ^ kLowBytes) * (255u - samples[3]) + 128 * kOnes;
            // Adding the high byte makes the later shift by 8 a rounded division by 255. For 200 *
            // 100: 20000 + 128 is 20128, plus its high byte 78 is 20206, whose high byte is 78,
            // and 20000 / 255 is 78.43. The mask removes the bits that the shift brings in from
            // the field above.
            left += left >> 8 & kLowBytes;
            for (int j = 0; j < 3; ++j) rgb[j] = static_cast<uint8_t>(left >> (16 * j + 8));
        }
    }
};

// Spaces whose conversion costs too much to run for each pixel: it is prepared for rows when the first one comes. It
// has two steps, and each component takes the first one alone.
class TabledSpace : public ColorSpace {
  public:
    // Runs both steps for this one colour without touching the prepared rows, so it neither waits
    // for them nor interpolates in a grid.
    Rgb ColorToRgb(std::span<const double> components) const final {
        double places[kMaxComponents];
        for (int i = 0; i < ColorSpaceComponents(); ++i) places[i] = ToAxis(i, ClippedComponent(components, i));
        return ToRgb8(FromAxes(places));
    }
    void RowToRgb(const uint8_t* samples, size_t count, uint8_t* rgb) const override {
        // Spaces with this many components must not be sRGB or return a matrix: FewToRgb would
        // send the row back here, and the two would call each other without end.
        if (ColorSpaceComponents() > ColorRows::kMaxInputs) return FewToRgb(samples, count, rgb);
        // The object is const and shared, so several threads may bring the first row. One prepares
        // while the others wait, and afterwards rows_ is only read.
        std::call_once(prepared_, [this] { Prepare(); });
        rows_->Convert(samples, count, rgb);
    }
    void FewToRgb(const uint8_t* samples, size_t count, uint8_t* rgb) const final {
        if (IsSrgb() || AsMatrix()) return RowToRgb(samples, count, rgb);  // next to nothing to prepare
        const size_t size = static_cast<size_t>(ColorSpaceComponents());
        double components[kMaxComponents];
        for (size_t i = 0; i < count; ++i, samples += size, rgb += 3) {
            // Neighbouring pixels are often equal, and comparing bytes costs far less than a
            // conversion. The first colour has nothing before it to compare with.
            if (i > 0 && std::memcmp(samples, samples - size, size) == 0) {
                std::memcpy(rgb, rgb - 3, 3);
                continue;
            }
            for (size_t j = 0; j < size; ++j) components[j] = FromByte(static_cast<int>(j), samples[j]);
            Store(ColorToRgb({components, size}), rgb);
        }
    }

  protected:
    using ColorSpace::ColorSpace;
    // Spreads the limits over 0 to 1, the range that the grid takes: with limits of -100 to 100, 0
    // becomes 0.5. A range without width gives 0 instead of dividing by zero.
    virtual double ToAxis(int index, double component) const {
        const Limits limits = ComponentLimits(index);
        return limits.high > limits.low ? (component - limits.low) / (limits.high - limits.low) : 0;
    }
    virtual Vec3 FromAxes(const double* places) const = 0;
    // Set when the second step is a matrix from linear light to linear sRGB.
    virtual const Matrix3* AsMatrix() const { return nullptr; }
    virtual int OwnGridPoints() const { return 0; }
    // Byte 0 is the lower limit and 255 the upper one. With -100 to 100, byte 51 gives -100 + 200
    // * 51 / 255 = -60.
    double FromByte(int index, uint8_t sample) const {
        const Limits limits = ComponentLimits(index);
        return limits.low + (limits.high - limits.low) * sample / 255;
    }

  private:
    // Tabulates the first step for the 256 values of each component, then chooses how rows take
    // the second. A matrix replaces FromAxes there, so both must describe the same conversion. The
    // function for the grid captures this, which outlives the rows because it owns them.
    void Prepare() const {
        std::vector<ColorAxis> axes(static_cast<size_t>(ColorSpaceComponents()));
        for (size_t i = 0; i < axes.size(); ++i) {
            for (size_t value = 0; value < 256; ++value) {
                const int index = static_cast<int>(i);
                axes[i][value] = ToAxis(index, FromByte(index, static_cast<uint8_t>(value)));
            }
        }
        if (const Matrix3* matrix = AsMatrix()) {
            rows_ = NewMatrixRows(axes, *matrix);
        } else {
            const bool isMeasured = GetKind() != Kind::Separation && GetKind() != Kind::DeviceN;
            rows_ = NewGridRows(axes, OwnGridPoints(), isMeasured,
                                [this](const double* places) { return FromAxes(places); });
        }
    }

    mutable std::once_flag prepared_;
    mutable std::unique_ptr<const ColorRows> rows_;
};

class CalibratedSpace final : public TabledSpace {
  public:
    // The length of gamma sets the component count and must be 1 or 3, as FromAxes reads three
    // places unless there is just one. The matrix product applies right to left: components to
    // XYZ, then XYZ to linear sRGB.
    CalibratedSpace(const Vec3& white, const std::vector<double>& gamma, const Matrix3& toXyz)
        : TabledSpace(gamma.size() == 1 ? Kind::CalGray : Kind::CalRgb, static_cast<int>(gamma.size())),
          gamma_(gamma),
          toLinearSrgb_(XyzToLinearSrgb(white) * toXyz) {}

  protected:
    double ToAxis(int index, double component) const override {
        return std::pow(component, gamma_[static_cast<size_t>(index)]);
    }
    Vec3 FromAxes(const double* places) const override {
        // The same light in all three channels keeps a gray neutral, whatever the white point; the
        // matrix is not used.
        if (ColorSpaceComponents() == 1) return EncodeSrgb({places[0], places[0], places[0]});
        return EncodeSrgb(toLinearSrgb_ * Vec3{places[0], places[1], places[2]});
    }
    const Matrix3* AsMatrix() const override { return ColorSpaceComponents() == 3 ? &toLinearSrgb_ : nullptr; }

  private:
    const std::vector<double> gamma_;
    const Matrix3 toLinearSrgb_;
};

class LabSpace final : public TabledSpace {
  public:
    LabSpace(const Vec3& white, const std::vector<double>& range)
        : TabledSpace(Kind::Lab, 3), white_(white), range_(range), toLinearSrgb_(XyzToLinearSrgb(white)) {}
    Limits ComponentLimits(int index) const override {
        if (index == 0) return {0, 100};
        // range_ holds the two limits of a* and then those of b*, so index 1 reads entries 0 and
        // 1, and index 2 reads 2 and 3.
        const size_t pair = 2 * static_cast<size_t>(index - 1);
        return {range_[pair], range_[pair + 1]};
    }

  protected:
    // First undoes the scaling of the default ToAxis: a place of 0.5 between -100 and 100 is 0
    // again. Since X and Z each mix two L*a*b* components before a nonlinear step, no matrix is
    // offered and rows use the grid.
    Vec3 FromAxes(const double* places) const override {
        Vec3 lab;
        for (size_t i = 0; i < 3; ++i) {
            const Limits limits = ComponentLimits(static_cast<int>(i));
            lab[i] = limits.low + places[i] * (limits.high - limits.low);
        }
        return EncodeSrgb(toLinearSrgb_ * LabToXyz(lab, white_));
    }

  private:
    const Vec3 white_;
    const std::vector<double> range_;
    const Matrix3 toLinearSrgb_;
};

class IccSpace final : public TabledSpace {
  public:
    explicit IccSpace(std::shared_ptr<const IccProfileTransform> transform)
        : TabledSpace(Kind::IccBased, transform->ComponentCount()),
          transform_(std::move(transform)),
          isSrgb_(DescribesSrgb()) {}
    bool IsSrgb() const override { return isSrgb_; }
    void RowToRgb(const uint8_t* samples, size_t count, uint8_t* rgb) const override {
        if (isSrgb_) {
            std::memcpy(rgb, samples, 3 * count);
        } else {
            TabledSpace::RowToRgb(samples, count, rgb);
        }
    }

  protected:
    double ToAxis(int index, double component) const override {
        return isSrgb_ ? component : transform_->ToAxis(index, component);
    }
    Vec3 FromAxes(const double* places) const override {
        return isSrgb_ ? Vec3{places[0], places[1], places[2]} : transform_->FromAxes(places);
    }
    const Matrix3* AsMatrix() const override { return transform_->AsMatrix(); }
    int OwnGridPoints() const override { return transform_->GridPoints(); }

  private:
    // Most profiles of pictures describe sRGB itself: nothing to convert when no colour moves by more than a level.
    bool DescribesSrgb() const {
        // Runs inside the constructor, before isSrgb_ has a value. It therefore asks the transform
        // directly; ColorToRgb would read isSrgb_ on its way.
        if (ColorSpaceComponents() != 3) return false;
        constexpr int kSteps = 8;
        for (int i = 0; i < kSteps * kSteps * kSteps; ++i) {
            // The digits of i in base 8 are the steps of the three channels. For i = 83, which is
            // 1 * 64 + 2 * 8 + 3, the colour is 3/7, 2/7, 1/7.
            const double color[3] = {i % kSteps / (kSteps - 1.0), i / kSteps % kSteps / (kSteps - 1.0),
                                     i / (kSteps * kSteps) / (kSteps - 1.0)};
            const Vec3 rgb = transform_->ToRgb(color);
            for (size_t j = 0; j < 3; ++j) {
                if (std::abs(rgb[j] - color[j]) > 1.0 / 255) return false;
            }
        }
        return true;
    }

    // Must stay declared before isSrgb_: members are initialised in order of declaration, and
    // DescribesSrgb uses the transform.
    const std::shared_ptr<const IccProfileTransform> transform_;
    const bool isSrgb_;
};

class IndexedSpace final : public ColorSpace {
  public:
    // Converts the whole table at once, so that looking up a colour later costs one array access.
    // highest must lie between 0 and 255, or the count would not fit the buffer of 256 colours.
    IndexedSpace(const ColorSpacePtr& base, int highest, const std::string& table)
        : ColorSpace(Kind::Indexed, 1), base_(base), highest_(highest) {
        const size_t count = static_cast<size_t>(highest) + 1;
        std::string colors = table.substr(0, count * static_cast<size_t>(base->ColorSpaceComponents()));
        // A table that is too short is filled up with zero bytes, so that the conversion below can
        // read count whole colours.
        colors.resize(count * static_cast<size_t>(base->ColorSpaceComponents()));
        uint8_t rgb[256 * 3];
        base->FewToRgb(reinterpret_cast<const uint8_t*>(colors.data()), count, rgb);
        for (size_t i = 0; i < 256; ++i) {
            // Indices past the highest repeat the last colour: with highest 3, entry 200 equals
            // entry 3. RowToRgb can thus use any byte as an index.
            const uint8_t* color = rgb + 3 * std::min(i, count - 1);
            colors_[i] = {color[0], color[1], color[2]};
        }
    }
    const ColorSpacePtr& Base() const override { return base_; }
    Limits ComponentLimits(int) const override { return {0, static_cast<double>(highest_)}; }
    Rgb ColorToRgb(std::span<const double> components) const override {
        // Rounds to the nearest entry, so 2.5 picks 3. Clipping has already kept the index between
        // 0 and highest_.
        return colors_[static_cast<size_t>(ClippedComponent(components, 0) + 0.5)];
    }
    void RowToRgb(const uint8_t* samples, size_t count, uint8_t* rgb) const override {
        for (size_t i = 0; i < count; ++i, rgb += 3) Store(colors_[samples[i]], rgb);
    }

  private:
    const ColorSpacePtr base_;
    const int highest_;
    Rgb colors_[256];
};

class TintSpace final : public TabledSpace {
  public:
    TintSpace(Kind kind, const std::vector<std::string>& colorants, const ColorSpacePtr& alternate,
              const std::shared_ptr<const PdfFunction>& tint)
        : TabledSpace(kind, static_cast<int>(colorants.size())),
          alternate_(alternate),
          tint_(tint),
          paintsNothing_(std::ranges::all_of(colorants, [](const std::string& name) { return name == "None"; })) {}
    bool PaintsNothing() const override { return paintsNothing_; }
    // A tint of 1 is the full amount of a colorant, unlike the 0 that the base class would choose.
    void InitialColor(std::span<double> components) const override { std::ranges::fill(components, 1.0); }

  protected:
    Vec3 FromAxes(const double* places) const override {
        double color[kMaxComponents];
        const std::span<const double> tints(places, static_cast<size_t>(ColorSpaceComponents()));
        const int count = tint_ ? tint_->Evaluate(tints, color) : 0;
        // Without a function or a result from it, the strongest tint darkens a grey: tints of 0.2
        // and 0.7 give 0.3. alternate_ may be null in that case only, as the code below uses it
        // unchecked.
        if (count == 0) {
            const double grey = 1 - std::ranges::max(tints);
            return {grey, grey, grey};
        }
        const Rgb rgb = alternate_->ColorToRgb({color, static_cast<size_t>(count)});
        return {rgb.r / 255.0, rgb.g / 255.0, rgb.b / 255.0};
    }

  private:
    const ColorSpacePtr alternate_;
    const std::shared_ptr<const PdfFunction> tint_;
    const bool paintsNothing_;
};

class PatternSpace final : public ColorSpace {
  public:
    explicit PatternSpace(const ColorSpacePtr& underlying)
        : ColorSpace(Kind::Pattern, underlying ? underlying->ColorSpaceComponents() : 0), underlying_(underlying) {}
    const ColorSpacePtr& Base() const override { return underlying_; }
    Limits ComponentLimits(int index) const override {
        return underlying_ ? underlying_->ComponentLimits(index) : Limits{};
    }
    Rgb ColorToRgb(std::span<const double> components) const override {
        return underlying_ ? underlying_->ColorToRgb(components) : Rgb{};
    }
    void RowToRgb(const uint8_t* samples, size_t count, uint8_t* rgb) const override {
        // Without an underlying space there are no components to read, so samples is left alone
        // and each colour is black, as in ColorToRgb.
        if (underlying_) return underlying_->RowToRgb(samples, count, rgb);
        std::memset(rgb, 0, 3 * count);
    }

  private:
    const ColorSpacePtr underlying_;
};

}  // namespace

ColorSpacePtr NewDeviceSpace(int components) {
    if (components == 1) return std::make_shared<DeviceGraySpace>();
    if (components == 4) return std::make_shared<DeviceCmykSpace>();
    return std::make_shared<DeviceRgbSpace>();
}

ColorSpacePtr NewCalibratedSpace(const Vec3& white, const std::vector<double>& gamma, const Matrix3& toXyz) {
    return std::make_shared<CalibratedSpace>(white, gamma, toXyz);
}

ColorSpacePtr NewLabSpace(const Vec3& white, const std::vector<double>& range) {
    return std::make_shared<LabSpace>(white, range);
}

// Every picture of a file tends to carry the same profile, and unpacking it and preparing its table can cost more than
// the picture. The last few are kept.
ColorSpacePtr NewIccSpace(std::string_view stored, const std::function<std::string()>& unpack) {
    // Entries are found by the bytes as stored in the file, so a hit needs no unpacking. It
    // returns the same space object, along with any rows it has already prepared.
    constexpr size_t kKept = 6, kMostKeptBytes = 4 << 20;
    struct Known {
        std::string stored;
        ColorSpacePtr space;
    };
    static std::mutex mutex;
    static std::list<Known> known;  // the last used first
    {
        const std::lock_guard lock(mutex);
        if (const auto found = std::ranges::find(known, stored, &Known::stored); found != known.end()) {
            // Moves the entry to the front without copying it, which leaves the one unused for
            // longest at the back, where it is dropped first.
            known.splice(known.begin(), known, found);
            return found->space;
        }
    }
    // The lock is not held while unpacking and parsing, so other profiles need not wait. Two
    // threads that miss the same profile together each build a space, and both spaces enter the
    // list.
    const std::string profile = unpack ? unpack() : std::string(stored);
    std::shared_ptr<const IccProfileTransform> transform = NewIccTransform(profile);
    // A failure is not remembered, so the same bytes are tried again next time.
    if (!transform) return nullptr;
    const ColorSpacePtr space = std::make_shared<const IccSpace>(std::move(transform));
    if (std::max(stored.size(), profile.size()) > kMostKeptBytes) return space;
    const std::lock_guard lock(mutex);
    // The key is a copy, since stored only views bytes of the caller. A space dropped from the
    // list lives on as long as someone holds it.
    known.push_front({std::string(stored), space});
    if (known.size() > kKept) known.pop_back();
    return space;
}

ColorSpacePtr NewIndexedSpace(const ColorSpacePtr& base, int highest, const std::string& table) {
    // The constructor relies on this range for its buffer and its list of 256 colours.
    return std::make_shared<IndexedSpace>(base, std::clamp(highest, 0, 255), table);
}

ColorSpacePtr NewTintSpace(Kind kind, const std::vector<std::string>& colorants, const ColorSpacePtr& alternate,
                           const std::shared_ptr<const PdfFunction>& tint) {
    return std::make_shared<TintSpace>(kind, colorants, alternate, tint);
}

ColorSpacePtr NewPatternSpace(const ColorSpacePtr& underlying) {
    return std::make_shared<PatternSpace>(underlying);
}

}  // namespace tavro
