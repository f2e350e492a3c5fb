/*
 * Turns the bytes of an ICC profile into an IccProfileTransform and takes colours through it to
 * sRGB. The reader checks the header and tries the lookup tables first, then falls back on one
 * tone curve for grey or three curves and a matrix for RGB; CMYK without a readable table gives
 * null. A conversion puts each component through its own curve, then sends the results together
 * through table, curves and matrices to linear light, which is encoded last. The reader runs the
 * finished tables once itself, to find how light their darkest colour is.
 */
#include "engine/image/icc_profile.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "platform/base/byte_order.h"

namespace tavro {
namespace {

// Packs four characters with the first in the highest byte, as a big-endian read of the file
// yields them: "GRAY" is 0x47524159. The array of 5 counts the closing zero, so a literal of
// another length does not compile.
constexpr uint32_t Signature(const char (&text)[5]) {
    uint32_t value = 0;
    for (int i = 0; i < 4; ++i) value = value << 8 | static_cast<uint8_t>(text[i]);
    return value;
}

// Sizes the arrays on the stack that hold one entry per component; Read accepts 1, 3 or 4
// components.
constexpr size_t kMaxInputs = 4;
// XYZ values are stored as parts of a range that ends just below 2.
constexpr double kXyzScale = 65535.0 / 32768;
// Upper limit for the black that is subtracted: ((50 + 16) / 116)^3 is about 0.1842. Staying well
// below 1 also keeps the division by 1 - black_ in FromAxes sound.
constexpr double kLightestBlack = 0.1842;  // L* 50

// Signed numbers with 16 bits after the point: 0x00018000 is 98304 / 65536 = 1.5.
double Fixed(base::BigEndianReader& reader) {
    return reader.S32() / 65536.0;
}

// Needs x from 0 to 1 and at least two entries, since size() - 2 would wrap around for fewer. With
// 5 entries, x = 0.6 gives place 2.4, so the result lies 0.4 of the way from entry 2 to entry 3.
double Interpolate(const std::vector<float>& table, double x) {
    const double place = x * static_cast<double>(table.size() - 1);
    // At x = 1 the place is the last entry, which has no right neighbour; the limit picks the last
    // pair with fraction 1 instead.
    const size_t lower = std::min(static_cast<size_t>(place), table.size() - 2);
    const double fraction = place - static_cast<double>(lower);
    return table[lower] + fraction * (table[lower + 1] - table[lower]);
}

double Parametric(const IccCurve& curve, double x) {
    // A base of 0 or less gives 0, because pow with a broken exponent has no real result for a
    // negative base.
    const auto power = [&curve](double base) { return base > 0 ? std::pow(base, curve.g) : 0; };
    switch (curve.type) {
        case 0:
            return power(x);
        case 1:
            return power(curve.a * x + curve.b);
        case 2:
            return power(curve.a * x + curve.b) + curve.c;
        // Types 3 and 4 share this formula: type 3 has no e and f in the file, and they stay 0.
        // Below d the curve is a straight line.
        default:
            return x >= curve.d ? power(curve.a * x + curve.b) + curve.e : curve.c * x + curve.f;
    }
}

}  // namespace

double IccCurve::operator()(double x) const {
    // Written so that NaN, which fails every comparison, ends as 0 and cannot become a table
    // index.
    x = x > 0 ? std::min(x, 1.0) : 0;
    if (kind == Kind::Identity) return x;
    const double y = kind == Kind::Sampled ? Interpolate(table, x) : Parametric(*this, x);
    return y > 0 ? std::min(y, 1.0) : 0;
}

// Good for one Read, because Result moves the transform out. The profile is only viewed, so its
// bytes must outlive the reader.
class IccProfileReader {
  public:
    explicit IccProfileReader(std::string_view profile) : profile_(profile) {}

    std::shared_ptr<const IccProfileTransform> Read() {
        // The header names the device's colour space at byte 16 and the connection space, Lab or
        // XYZ, at byte 20.
        base::BigEndianReader header(profile_, 16);
        const uint32_t device = header.U32();
        const uint32_t connection = header.U32();
        inputs_ = device == Signature("GRAY")   ? 1
                  : device == Signature("RGB ") ? 3
                  : device == Signature("CMYK") ? 4
                                                : 0;
        // 132 bytes are the header of 128 and the count of tags behind it.
        if (profile_.size() < 132 || inputs_ == 0) return nullptr;
        isLab_ = connection == Signature("Lab ");
        // A2B0 is the table for perceptual intent, and A2B1, the colorimetric one, stands in when
        // the first is absent or unreadable. Each may hold the older or the newer table format,
        // which the two readers tell apart by signature.
        for (const uint32_t tag : {Signature("A2B0"), Signature("A2B1")}) {
            if (const auto at = FindTag(tag); at && (ReadLut(*at) || ReadLutAtoB(*at))) return Result();
        }
        if (inputs_ == 1 ? ReadGray() : inputs_ == 3 && ReadMatrix()) return Result();
        return nullptr;
    }

  private:
    std::shared_ptr<const IccProfileTransform> Result() {
        return std::make_shared<IccProfileTransform>(std::move(result_));
    }

    std::optional<uint64_t> FindTag(uint32_t signature) const {
        base::BigEndianReader tags(profile_, 128);
        const uint32_t count = tags.U32();
        // The count comes from the file, so the loop also stops when no whole entry of 12 bytes is
        // left.
        for (uint32_t i = 0; i < count && tags.Left() >= 12; ++i) {
            const bool isWanted = tags.U32() == signature;
            const uint64_t offset = tags.U32();
            const uint64_t size = tags.U32();
            if (!isWanted) continue;
            // A tag holds at least its signature and 4 reserved bytes. The sum is taken in 64
            // bits, where two 32-bit numbers cannot overflow.
            if (size < 8 || offset + size > profile_.size()) return std::nullopt;
            return offset;
        }
        return std::nullopt;
    }

    // The curve at the reader's position, which moves to its end.
    static IccCurve ReadCurve(base::BigEndianReader& reader) {
        IccCurve curve;
        const uint32_t signature = reader.U32();
        reader.Skip(4);
        if (signature == Signature("curv")) {
            // A count of 0 means a straight line, for which the curve stays Identity.
            const uint32_t count = reader.U32();
            if (count == 1) {
                curve.kind = IccCurve::Kind::Parametric;
                // A single entry is an exponent with 8 bits after the point: 0x0233 is 563 / 256,
                // about 2.2.
                curve.g = reader.U16() / 256.0;
            } else if (count > 1) {
                // Limiting the count to what the profile still holds keeps a false count from
                // allocating gigabytes.
                curve.table.resize(static_cast<size_t>(std::min<uint64_t>(count, reader.Left() / 2)));
                for (float& value : curve.table) value = static_cast<float>(reader.U16()) / 65535;
                // Interpolate needs two entries, so a table cut down to fewer leaves the curve at
                // Identity.
                if (curve.table.size() > 1) curve.kind = IccCurve::Kind::Sampled;
            }
        } else if (signature == Signature("para")) {
            curve.type = reader.U16();
            reader.Skip(2);
            curve.kind = IccCurve::Kind::Parametric;
            curve.g = Fixed(reader);
            // Each type adds numbers to those of the type before, in this order in the file.
            if (curve.type >= 1) curve.a = Fixed(reader), curve.b = Fixed(reader);
            if (curve.type >= 2) curve.c = Fixed(reader);
            if (curve.type >= 3) curve.d = Fixed(reader);
            if (curve.type >= 4) curve.e = Fixed(reader), curve.f = Fixed(reader);
            // An unknown type or a cut-off curve becomes the identity instead of a curve with half
            // its numbers.
            if (curve.type > 4 || reader.Short()) return {};
        }
        return curve;
    }

    std::vector<IccCurve> ReadCurves(uint64_t position, size_t count) const {
        std::vector<IccCurve> curves;
        base::BigEndianReader reader(profile_, position);
        for (size_t i = 0; i < count; ++i) {
            curves.push_back(ReadCurve(reader));
            // Curves follow one another at multiples of 4 bytes from the first. A sampled curve of
            // 3 entries takes 12 + 6 = 18 bytes, so the next one starts at 20.
            reader.Seek((reader.Position() - position + 3) / 4 * 4 + position);
        }
        return curves;
    }

    // A missing tag counts as the identity curve, so a profile is not refused for it.
    IccCurve CurveOfTag(uint32_t signature) const {
        const auto at = FindTag(signature);
        return at ? ReadCurves(*at, 1)[0] : IccCurve();
    }

    // A table of `count` numbers of one or two bytes; empty when the profile ends before.
    static std::vector<float> ReadNumbers(base::BigEndianReader& reader, uint64_t count, int bytes) {
        std::vector<float> numbers;
        // Dividing what is left, rather than multiplying the count, avoids overflow. Nothing is
        // consumed or allocated when the table does not fit.
        if (count > reader.Left() / static_cast<uint64_t>(bytes)) return numbers;
        numbers.resize(static_cast<size_t>(count));
        for (float& value : numbers) {
            value = bytes == 1 ? static_cast<float>(reader.U8()) / 255 : static_cast<float>(reader.U16()) / 65535;
        }
        return numbers;
    }

    // The number of values of a table with 3 outputs; 0 when the profile cannot hold so many.
    uint64_t TableSize(const std::vector<int>& grid) const {
        uint64_t size = 3;
        for (int points : grid) {
            size *= static_cast<uint64_t>(points);
            // Checking after each factor keeps the product far from overflow, as a grid size is
            // one byte. Fewer than 2 points give no cell to interpolate in. Four inputs of 17
            // points make 3 * 17^4 = 250563 values.
            if (points < 2 || size > profile_.size()) return 0;
        }
        return size;
    }

    // "mft1" and "mft2": input tables, one table of colours, output tables.
    bool ReadLut(uint64_t at) {
        base::BigEndianReader reader(profile_, at);
        const uint32_t signature = reader.U32();
        const int bytes = signature == Signature("mft2") ? 2 : signature == Signature("mft1") ? 1 : 0;
        reader.Skip(4);
        const size_t inputs = reader.U8();
        const int outputs = reader.U8();
        const int points = reader.U8();
        if (bytes == 0 || inputs != inputs_ || outputs != 3) return false;
        reader.Skip(1 + 36);  // the matrix is for XYZ input only
        // The 16-bit format states the lengths of its curves; the 8-bit one has 256 entries in
        // each.
        const uint32_t inputEntries = bytes == 2 ? reader.U16() : 256;
        const uint32_t outputEntries = bytes == 2 ? reader.U16() : 256;

        // Built apart from result_, so that a failed attempt leaves nothing behind for the next
        // one.
        IccProfileTransform result;
        result.hasTables_ = true;
        result.isLab_ = isLab_;
        // Makes FF00 stand for 1: 65280 / 65535 * labScale_ = 1. For a* and b*, 8000 then gives
        // 255 * 32768 / 65280 - 128 = 0, the neutral middle.
        if (bytes == 2) result.labScale_ = 65535.0 / 65280;
        result.grid_.assign(inputs, points);
        const uint64_t size = TableSize(result.grid_);
        if (inputEntries < 2 || outputEntries < 2 || size == 0) return false;
        // The three kinds of tables lie one behind another without offsets, so they must be read
        // in this order from the same reader.
        for (size_t i = 0; i < inputs; ++i) result.inputCurves_.push_back(TableCurve(reader, inputEntries, bytes));
        result.table_ = ReadNumbers(reader, size, bytes);
        for (int i = 0; i < 3; ++i) result.outputCurves_.push_back(TableCurve(reader, outputEntries, bytes));
        // The output tables are equally long, and a failed read does not move the reader, so the
        // last one is present only if the first two are.
        if (result.table_.empty() || result.outputCurves_[2].table.empty()) return false;
        return Accept(std::move(result));
    }

    // Expects at least 2 entries, which ReadLut has checked, as a Sampled curve with one could not
    // be interpolated.
    static IccCurve TableCurve(base::BigEndianReader& reader, uint32_t entries, int bytes) {
        IccCurve curve;
        curve.table = ReadNumbers(reader, entries, bytes);
        if (!curve.table.empty()) curve.kind = IccCurve::Kind::Sampled;
        return curve;
    }

    // "mAB ": A curves, colour table, M curves, matrix, B curves; all but the last may be missing.
    bool ReadLutAtoB(uint64_t at) {
        base::BigEndianReader reader(profile_, at);
        if (reader.U32() != Signature("mAB ")) return false;
        reader.Skip(4);
        if (reader.U8() != inputs_ || reader.U8() != 3) return false;
        reader.Skip(2);
        // Offsets count from the start of the tag, and 0 marks a part that is missing.
        const uint64_t bCurves = reader.U32(), matrix = reader.U32(), mCurves = reader.U32(), table = reader.U32(),
                       aCurves = reader.U32();

        IccProfileTransform result;
        result.hasTables_ = true;
        result.isLab_ = isLab_;
        // Missing A curves still need one identity curve per input, because ComponentCount is the
        // number of input curves.
        result.inputCurves_ = aCurves ? ReadCurves(at + aCurves, inputs_) : std::vector<IccCurve>(inputs_);
        if (table) {
            base::BigEndianReader points(profile_, at + table);
            for (size_t i = 0; i < inputs_; ++i) result.grid_.push_back(points.U8());
            // The grid sizes take a field of 16 bytes, however few inputs use it; the width of the
            // values follows.
            points.Seek(at + table + 16);
            const int bytes = points.U8();
            points.Skip(3);
            const uint64_t size = TableSize(result.grid_);
            if (size == 0 || bytes < 1 || bytes > 2) return false;
            result.table_ = ReadNumbers(points, size, bytes);
            if (result.table_.empty()) return false;
        } else if (inputs_ != 3) {
            return false;
        }
        if (mCurves) result.middleCurves_ = ReadCurves(at + mCurves, 3);
        if (matrix) {
            base::BigEndianReader numbers(profile_, at + matrix);
            for (double& value : result.matrix_.m) value = Fixed(numbers);
            for (double& value : result.offset_) value = Fixed(numbers);
            if (numbers.Short()) return false;
        }
        result.outputCurves_ = bCurves ? ReadCurves(at + bCurves, 3) : std::vector<IccCurve>(3);
        return Accept(std::move(result));
    }

    bool Accept(IccProfileTransform result) {
        result_ = std::move(result);
        // Must come before DarkestLight, which runs the tables through this matrix.
        result_.toLinearSrgb_ = XyzToLinearSrgb(kD50);
        result_.black_ = DarkestLight();
        return true;
    }

    // All inks at once, or no light at all. What is lighter than half is no black.
    double DarkestLight() const {
        double places[kMaxInputs];
        // Ink darkens and light brightens, so the darkest CMYK is 1 everywhere and the darkest
        // grey or RGB is 0.
        for (size_t i = 0; i < inputs_; ++i) places[i] = result_.ToAxis(static_cast<int>(i), inputs_ == 4 ? 1 : 0);
        const Vec3 rgb = result_.TablesToLinearSrgb(places);
        const double light = 0.2126 * rgb[0] + 0.7152 * rgb[1] + 0.0722 * rgb[2];
        return std::clamp(light, 0.0, kLightestBlack);
    }

    // Greys are neutral whatever white the device has.
    bool ReadGray() {
        result_.inputCurves_ = {CurveOfTag(Signature("kTRC"))};
        result_.isLab_ = isLab_;
        return true;
    }

    bool ReadMatrix() {
        Matrix3 colorants;
        const uint32_t columns[] = {Signature("rXYZ"), Signature("gXYZ"), Signature("bXYZ")};
        for (size_t i = 0; i < 3; ++i) {
            const auto at = FindTag(columns[i]);
            if (!at) return false;
            base::BigEndianReader reader(profile_, *at + 8);
            // The numbers start after 8 bytes of signature and reserve. Each colorant fills a
            // column, so that the matrix times (1, 0, 0) is the XYZ of full red.
            for (size_t row = 0; row < 3; ++row) colorants.m[3 * row + i] = Fixed(reader);
            if (reader.Short()) return false;
        }
        result_.inputCurves_ = {CurveOfTag(Signature("rTRC")), CurveOfTag(Signature("gTRC")),
                                CurveOfTag(Signature("bTRC"))};
        // Both steps, linear device colour to XYZ and XYZ to linear sRGB, are joined in one
        // matrix, which AsMatrix can hand out.
        result_.toLinearSrgb_ = XyzToLinearSrgb(kD50) * colorants;
        return true;
    }

    const std::string_view profile_;
    size_t inputs_ = 0;
    bool isLab_ = false;
    IccProfileTransform result_;
};

Vec3 IccProfileTransform::ToRgb(const double* components) const {
    double places[kMaxInputs];
    for (int i = 0; i < ComponentCount(); ++i) places[i] = ToAxis(i, components[i]);
    return FromAxes(places);
}

double IccProfileTransform::ToAxis(int component, double value) const {
    return inputCurves_[static_cast<size_t>(component)](value);
}

// The places must lie from 0 to 1, as ToAxis returns them; they are not clipped again.
Vec3 IccProfileTransform::FromAxes(const double* places) const {
    if (!hasTables_) {
        if (ComponentCount() == 3) return EncodeSrgb(toLinearSrgb_ * Vec3{places[0], places[1], places[2]});
        // Of the relative XYZ only Y matters for a grey.
        const double grey = EncodeSrgb(isLab_ ? LabToRelativeXyz(100 * places[0], 0, 0)[1] : places[0]);
        return {grey, grey, grey};
    }
    Vec3 linear = TablesToLinearSrgb(places);
    // Moves the darkest light to 0 and keeps 1 at 1: with a black of 0.02, a channel of 0.51
    // becomes 0.49 / 0.98 = 0.5.
    for (double& channel : linear) channel = (channel - black_) / (1 - black_);
    return EncodeSrgb(linear);
}

// Works for both table formats, as parts that a profile lacks are passed over. Black is not
// subtracted here, because DarkestLight uses this method to find it.
Vec3 IccProfileTransform::TablesToLinearSrgb(const double* places) const {
    Vec3 value = grid_.empty() ? Vec3{places[0], places[1], places[2]} : InterpolateTable(places);
    for (size_t i = 0; i < middleCurves_.size(); ++i) value[i] = middleCurves_[i](value[i]);
    value = matrix_ * value;
    for (size_t i = 0; i < 3; ++i) value[i] = outputCurves_[i](value[i] + offset_[i]);

    Vec3 xyz;
    if (isLab_) {
        const Vec3 relative = LabToRelativeXyz(100 * labScale_ * value[0], 255 * labScale_ * value[1] - 128,
                                               255 * labScale_ * value[2] - 128);
        // L*a*b* is relative to white, so it is scaled to the D50 white that the matrix to sRGB
        // starts from.
        for (size_t i = 0; i < 3; ++i) xyz[i] = relative[i] * kD50[i];
    } else {
        for (size_t i = 0; i < 3; ++i) xyz[i] = value[i] * kXyzScale;
    }
    return toLinearSrgb_ * xyz;
}

// Multilinear: the weighted mean of the corners of the cell around the colour.
Vec3 IccProfileTransform::InterpolateTable(const double* places) const {
    const size_t inputs = grid_.size();
    double fractions[kMaxInputs];
    size_t steps[kMaxInputs];
    size_t base = 0;
    size_t step = 3;
    // Runs from the last input, which varies fastest, so that each step is the distance of
    // neighbours along its axis. With 17 points for each of three inputs the steps are 3, 51 and
    // 867.
    for (size_t i = inputs; i-- > 0;) {
        const int last = grid_[i] - 1;
        const double place = places[i] * last;
        // Keeps a place on the far edge in the last cell, with fraction 1, so that the upper
        // corner is still inside the table.
        const int lower = std::min(static_cast<int>(place), last - 1);
        fractions[i] = place - lower;
        steps[i] = step;
        base += static_cast<size_t>(lower) * step;
        step *= static_cast<size_t>(grid_[i]);
    }
    Vec3 sum{};
    // Bit i of the corner tells whether input i takes its upper neighbour: corner 5 is upper for
    // inputs 0 and 2. The weights add up to 1.
    for (size_t corner = 0; corner < size_t{1} << inputs; ++corner) {
        double weight = 1;
        size_t at = base;
        for (size_t i = 0; i < inputs; ++i) {
            const bool upper = corner >> i & 1;
            weight *= upper ? fractions[i] : 1 - fractions[i];
            if (upper) at += steps[i];
        }
        for (size_t j = 0; j < 3; ++j) sum[j] += weight * table_[at + j];
    }
    return sum;
}

std::shared_ptr<const IccProfileTransform> NewIccTransform(std::string_view profile) {
    return IccProfileReader(profile).Read();
}

}  // namespace tavro
