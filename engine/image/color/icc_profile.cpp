/*
 * Turns the bytes of an ICC profile into an object that converts device colours to sRGB. The
 * reader checks the header, tries the lookup tables that suit the intent, falls back on tone
 * curves and colorants, and completes the transform in Result(). A conversion then takes two
 * steps: ToAxis() bends each component alone, and FromAxes() leads through the tables or a matrix
 * to XYZ under D50, then to linear sRGB, moves the black and encodes. The number of A curves
 * doubles as the number of components, so whatever fills a transform must set one for each.
 */
#include "engine/image/color/icc_profile.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "platform/base/byte_order.h"

namespace tavro {
namespace {

using base::FourCharacterTag;

// Size of the fixed arrays of places: Read() lets through 1, 3 or 4 inputs and nothing else.
constexpr size_t kMaxInputs = 4;
// XYZ values are stored as parts of a range that ends just below 2.
constexpr double kXyzScale = 65535.0 / 32768;
constexpr double kLightestBlack = 0.1842;  // L* 50

// Signed, with 16 bits after the point: 0x00018000 gives 98304 / 65536 = 1.5.
double ReadS15Fixed16(base::BigEndianReader& reader) {
    return reader.S32() / 65536.0;
}

// Needs x from 0 to 1 and at least two entries, as size() - 2 would wrap around below that.
// Entries 0, 0.25 and 1 at x = 0.75 give place 1.5, lower 1, fraction 0.5 and the result 0.625. At
// x = 1 the limit on lower makes the fraction 1, so that lower + 1 is still the last entry.
double InterpolateTable(const std::vector<float>& table, double x) {
    const double place = x * static_cast<double>(table.size() - 1);
    const size_t lower = std::min(static_cast<size_t>(place), table.size() - 2);
    const double fraction = place - static_cast<double>(lower);
    return table[lower] + fraction * (table[lower + 1] - table[lower]);
}

double Parametric(const IccCurve& curve, double x) {
    // A base of 0 or less gives 0, since pow() of a negative base with a broken exponent is NaN.
    // For a positive a, this is also the flat start of types 1 and 2 below -b / a.
    const auto power = [&curve](double base) { return base > 0 ? std::pow(base, curve.g) : 0; };
    switch (curve.paraType) {
        case 1:
            return power(curve.a * x + curve.b);
        case 2:
            return power(curve.a * x + curve.b) + curve.c;
        // Type 3 has no e and f; they stay 0, so it can share the formula of type 4.
        case 3:
        case 4:
            return x >= curve.d ? power(curve.a * x + curve.b) + curve.e : curve.c * x + curve.f;
        // Type 0, and also types above 4, of which the parser reads no more than g.
        default:
            return power(x);
    }
}

}  // namespace

double ApplyIccCurve(const IccCurve& curve, double x) {
    // A NaN fails the comparison and becomes 0, here and for the result below, so both curve
    // functions can rely on 0 to 1.
    x = x > 0 ? std::min(x, 1.0) : 0;
    if (curve.kind == IccCurve::Kind::Identity) return x;
    const double y = curve.kind == IccCurve::Kind::Sampled ? InterpolateTable(curve.table, x) : Parametric(curve, x);
    return y > 0 ? std::min(y, 1.0) : 0;
}

// Good for one Read(), because Result() moves the collected parts out. The bytes of the profile
// must outlive the reader but not the transform, which holds its own copies of the numbers.
class IccProfileReader {
  public:
    IccProfileReader(std::string_view profile, IccIntent intent) : profile_(profile), intent_(intent) {}

    std::shared_ptr<const IccProfileTransform> Read() {
        base::BigEndianReader header(profile_, 16);
        const uint32_t device = header.U32();
        const uint32_t connection = header.U32();
        inputs_ = device == FourCharacterTag("GRAY")   ? 1
                  : device == FourCharacterTag("RGB ") ? 3
                  : device == FourCharacterTag("CMYK") ? 4
                                                       : 0;
        // 128 bytes of header and 4 for the number of tags.
        if (profile_.size() < 132 || inputs_ == 0) return nullptr;
        pcsIsLab_ = connection == FourCharacterTag("Lab ");
        // Absolute colorimetric starts from the relative table as well; Result() then puts the
        // tint of the paper back.
        const uint32_t wanted = intent_ == IccIntent::Perceptual   ? FourCharacterTag("A2B0")
                                : intent_ == IccIntent::Saturation ? FourCharacterTag("A2B2")
                                                                   : FourCharacterTag("A2B1");
        // When the wanted table is missing or cannot be read, the perceptual and then the relative
        // one stand in. Both parsers replace result_ only on success, so a failed try leaves
        // nothing behind for the next.
        for (const uint32_t tag : {wanted, FourCharacterTag("A2B0"), FourCharacterTag("A2B1")}) {
            if (const auto at = IccFindTag(tag); at && (ParseLutTag(*at) || ParseLutAtoBTag(*at))) return Result();
        }
        // CMYK without a usable table has no other way to XYZ and ends in null.
        if (inputs_ == 1 ? ReadGray() : inputs_ == 3 && ReadMatrix()) return Result();
        return nullptr;
    }

  private:
    std::shared_ptr<const IccProfileTransform> Result() {
        Matrix3 paper;  // the other intents make it white
        if (intent_ == IccIntent::AbsoluteColorimetric) {
            const Vec3 whitePoint = IccReadXyzTag(FourCharacterTag("wtpt")).value_or(kD50);
            // Index 4 * i walks the diagonal. A white point with a Y of 0.9 makes white come out
            // at 0.9 of the light; a component that is not positive leaves its factor at 1.
            for (size_t i = 0; i < 3; ++i) paper.m[4 * i] = whitePoint[i] > 0 ? whitePoint[i] / kD50[i] : 1;
        }
        result_.pcsIsLab_ = pcsIsLab_;
        // The right-hand matrix acts first, so the paper scales XYZ before the way to sRGB.
        result_.toLinearSrgb_ = XyzToLinearSrgb(kD50) * paper;
        result_.wholeMatrix_ = result_.toLinearSrgb_ * result_.colorants_;
        // Must follow the line that sets pcsIsLab_, because DarkestLight() runs through ToXyz(),
        // which depends on it.
        if (result_.hasLut_ && intent_ == IccIntent::Perceptual) result_.black_ = DarkestLight();
        return std::make_shared<IccProfileTransform>(std::move(result_));
    }

    std::optional<Vec3> IccReadXyzTag(uint32_t signature) const {
        const std::optional<uint64_t> at = IccFindTag(signature);
        if (!at) return std::nullopt;
        base::BigEndianReader reader(profile_, *at + 8);
        // Braces guarantee evaluation from left to right, which keeps X, Y and Z in the order of
        // the file.
        const Vec3 xyz = {ReadS15Fixed16(reader), ReadS15Fixed16(reader), ReadS15Fixed16(reader)};
        return reader.Short() ? std::nullopt : std::optional(xyz);
    }

    std::optional<uint64_t> IccFindTag(uint32_t signature) const {
        base::BigEndianReader tags(profile_, 128);
        const uint32_t count = tags.U32();
        for (uint32_t i = 0; i < count && tags.Left() >= 12; ++i) {
            const bool isWanted = tags.U32() == signature;
            const uint64_t offset = tags.U32();
            const uint64_t size = tags.U32();
            if (!isWanted) continue;
            // The first entry with the signature decides, even if its range is bad. The sum is
            // taken in 64 bits, so a large offset cannot wrap around to a small one.
            if (size < 8 || offset + size > profile_.size()) return std::nullopt;
            return offset;
        }
        return std::nullopt;
    }

    // The curve at the reader's position, which moves to its end.
    static IccCurve ParseIccCurve(base::BigEndianReader& reader) {
        IccCurve curve;
        const uint32_t signature = reader.U32();
        reader.Skip(4);
        if (signature == FourCharacterTag("curv")) {
            const uint32_t count = reader.U32();
            // A single value is an exponent with 8 bits after the point: 0x0233 is 563 / 256,
            // about 2.2. A count of 0 leaves the identity.
            if (count == 1) {
                curve.kind = IccCurve::Kind::Parametric;
                curve.g = reader.U16() / 256.0;
            } else if (count > 1) {
                // Cut to the values that are left, so a huge count cannot claim memory. With fewer
                // than two the curve stays the identity, as InterpolateTable() could not use it.
                curve.table.resize(static_cast<size_t>(std::min<uint64_t>(count, reader.Left() / 2)));
                for (float& value : curve.table) value = static_cast<float>(reader.U16()) / 65535;
                if (curve.table.size() > 1) curve.kind = IccCurve::Kind::Sampled;
            }
        } else if (signature == FourCharacterTag("para")) {
            curve.paraType = reader.U16();
            reader.Skip(2);
            curve.kind = IccCurve::Kind::Parametric;
            curve.g = ReadS15Fixed16(reader);
            if (curve.paraType > 4) return curve;
            if (curve.paraType >= 1) curve.a = ReadS15Fixed16(reader), curve.b = ReadS15Fixed16(reader);
            if (curve.paraType >= 2) curve.c = ReadS15Fixed16(reader);
            if (curve.paraType >= 3) curve.d = ReadS15Fixed16(reader);
            if (curve.paraType >= 4) curve.e = ReadS15Fixed16(reader), curve.f = ReadS15Fixed16(reader);
            // A curve that is cut short becomes the identity instead of keeping half of its
            // parameters.
            if (reader.Short()) return {};
        }
        return curve;
    }

    std::vector<IccCurve> ReadCurves(uint64_t position, size_t count) const {
        std::vector<IccCurve> curves;
        base::BigEndianReader reader(profile_, position);
        for (size_t i = 0; i < count; ++i) {
            curves.push_back(ParseIccCurve(reader));
            // The next curve starts at a multiple of 4 bytes from the first. One with 3 samples
            // takes 12 + 6 = 18 bytes, so its successor is at 20.
            reader.Seek((reader.Position() - position + 3) / 4 * 4 + position);
        }
        return curves;
    }

    IccCurve CurveOfTag(uint32_t signature) const {
        const auto at = IccFindTag(signature);
        return at ? ReadCurves(*at, 1)[0] : IccCurve();
    }

    // A table of `count` numbers of one or two bytes; empty when the profile ends before.
    static std::vector<float> ReadNumbers(base::BigEndianReader& reader, uint64_t count, int bytes) {
        std::vector<float> numbers;
        // Dividing what is left cannot overflow as a product could, and the check comes before
        // memory is taken.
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
            // Checking after each factor keeps the product far from overflow, as a factor is at
            // most 255. A value takes at least one byte: 17 points for CMYK make 3 * 17^4 =
            // 250,563 values, more than a smaller profile can hold. Interpolation needs two points
            // on an axis.
            if (points < 2 || size > profile_.size()) return 0;
        }
        return size;
    }

    // "mft1" and "mft2": input tables, one table of colours, output tables.
    bool ParseLutTag(uint64_t at) {
        base::BigEndianReader reader(profile_, at);
        const uint32_t signature = reader.U32();
        const int bytes = signature == FourCharacterTag("mft2") ? 2 : signature == FourCharacterTag("mft1") ? 1 : 0;
        reader.Skip(4);
        const size_t inputs = reader.U8();
        const int outputs = reader.U8();
        const int points = reader.U8();
        if (bytes == 0 || inputs != inputs_ || outputs != 3) return false;
        reader.Skip(1 + 36);  // the matrix is for XYZ input only
        const uint32_t inputEntries = bytes == 2 ? reader.U16() : 256;
        const uint32_t outputEntries = bytes == 2 ? reader.U16() : 256;

        IccProfileTransform result;
        result.hasLut_ = true;
        if (bytes == 2) result.labScale_ = 65535.0 / 65280;
        result.clutGridPoints_.assign(inputs, points);
        const uint64_t size = TableSize(result.clutGridPoints_);
        // InterpolateTable() needs two entries, so shorter tables are refused before they are
        // read.
        if (inputEntries < 2 || outputEntries < 2 || size == 0) return false;
        for (size_t i = 0; i < inputs; ++i) result.aCurves_.push_back(TableCurve(reader, inputEntries, bytes));
        result.clut_ = ReadNumbers(reader, size, bytes);
        for (int i = 0; i < 3; ++i) result.bCurves_.push_back(TableCurve(reader, outputEntries, bytes));
        // The sizes are not 0 here, so an empty table means that the profile ended too early.
        if (result.clut_.empty() || result.bCurves_[2].table.empty()) return false;
        result_ = std::move(result);
        return true;
    }

    static IccCurve TableCurve(base::BigEndianReader& reader, uint32_t entries, int bytes) {
        IccCurve curve;
        curve.table = ReadNumbers(reader, entries, bytes);
        if (!curve.table.empty()) curve.kind = IccCurve::Kind::Sampled;
        return curve;
    }

    // "mAB ": A curves, colour table, M curves, matrix, B curves; all but the last may be missing.
    bool ParseLutAtoBTag(uint64_t at) {
        base::BigEndianReader reader(profile_, at);
        if (reader.U32() != FourCharacterTag("mAB ")) return false;
        reader.Skip(4);
        if (reader.U8() != inputs_ || reader.U8() != 3) return false;
        reader.Skip(2);
        // Offsets count from the start of the tag, and 0 marks a missing part. The order here is
        // that of the file, not that of use.
        const uint64_t bCurves = reader.U32(), matrix = reader.U32(), mCurves = reader.U32(), table = reader.U32(),
                       aCurves = reader.U32();

        IccProfileTransform result;
        result.hasLut_ = true;
        // Missing curves become identities and not an empty list, since ComponentCount() is the
        // length of this list.
        result.aCurves_ = aCurves ? ReadCurves(at + aCurves, inputs_) : std::vector<IccCurve>(inputs_);
        if (table) {
            base::BigEndianReader points(profile_, at + table);
            for (size_t i = 0; i < inputs_; ++i) result.clutGridPoints_.push_back(points.U8());
            // The grid points fill 16 bytes however few inputs there are; the width of the numbers
            // follows.
            points.Seek(at + table + 16);
            const int bytes = points.U8();
            points.Skip(3);
            const uint64_t size = TableSize(result.clutGridPoints_);
            if (size == 0 || bytes < 1 || bytes > 2) return false;
            result.clut_ = ReadNumbers(points, size, bytes);
            if (result.clut_.empty()) return false;
        } else if (inputs_ != 3) {
            return false;
        }
        if (mCurves) result.mCurves_ = ReadCurves(at + mCurves, 3);
        if (matrix) {
            base::BigEndianReader numbers(profile_, at + matrix);
            for (double& value : result.atobMatrix_.m) value = ReadS15Fixed16(numbers);
            for (double& value : result.offset_) value = ReadS15Fixed16(numbers);
            if (numbers.Short()) return false;
        }
        result.bCurves_ = bCurves ? ReadCurves(at + bCurves, 3) : std::vector<IccCurve>(3);
        result_ = std::move(result);
        return true;
    }

    // All inks at once, or no light at all. What is lighter than half is no black.
    double DarkestLight() const {
        double places[kMaxInputs];
        for (size_t i = 0; i < inputs_; ++i) places[i] = result_.ToAxis(static_cast<int>(i), inputs_ == 4 ? 1 : 0);
        // Takes Y, the light. Cutting it at the limit also keeps the divisor in FromAxes() at
        // 0.8158 or more.
        return std::clamp(result_.ToXyz(places)[1], 0.0, kLightestBlack);
    }

    // Greys are neutral whatever white the device has.
    bool ReadGray() {
        // Cannot fail: ToXyz() needs no colorants for a grey, and a missing curve counts as the
        // identity.
        result_.aCurves_ = {CurveOfTag(FourCharacterTag("kTRC"))};
        return true;
    }

    bool ReadMatrix() {
        const uint32_t columns[] = {FourCharacterTag("rXYZ"), FourCharacterTag("gXYZ"), FourCharacterTag("bXYZ")};
        for (size_t i = 0; i < 3; ++i) {
            const std::optional<Vec3> xyz = IccReadXyzTag(columns[i]);
            if (!xyz) return false;
            // Each colorant becomes a column, so the product with the linear components is the sum
            // of the colorants weighted by them.
            for (size_t row = 0; row < 3; ++row) result_.colorants_.m[3 * row + i] = (*xyz)[row];
        }
        result_.aCurves_ = {CurveOfTag(FourCharacterTag("rTRC")), CurveOfTag(FourCharacterTag("gTRC")),
                            CurveOfTag(FourCharacterTag("bTRC"))};
        return true;
    }

    const std::string_view profile_;
    const IccIntent intent_;
    size_t inputs_ = 0;
    bool pcsIsLab_ = false;
    IccProfileTransform result_;
};

Vec3 IccProfileTransform::ToRgb(const double* components) const {
    double places[kMaxInputs];
    for (int i = 0; i < ComponentCount(); ++i) places[i] = ToAxis(i, components[i]);
    return FromAxes(places);
}

double IccProfileTransform::ToAxis(int component, double value) const {
    return ApplyIccCurve(aCurves_[static_cast<size_t>(component)], value);
}

Vec3 IccProfileTransform::FromAxes(const double* places) const {
    Vec3 linear = toLinearSrgb_ * ToXyz(places);
    // With a black_ of 0.02, 0.02 becomes 0, 0.51 becomes 0.5 and 1 stays 1. A black_ of 0 changes
    // nothing.
    for (double& channel : linear) channel = (channel - black_) / (1 - black_);
    // Rounding must not tint a grey.
    if (ComponentCount() == 1) linear[0] = linear[2] = linear[1];
    return EncodeSrgb(linear);
}

Vec3 IccProfileTransform::ToXyz(const double* places) const {
    if (hasLut_) return ApplyLut(places);
    // From here on there are 3 components or 1, as CMYK is accepted with tables only.
    if (ComponentCount() == 3) return colorants_ * Vec3{places[0], places[1], places[2]};
    // The curve of a grey leads to lightness here: 0.5 is L* 50, not half of the light.
    if (pcsIsLab_) return LabToXyz({100 * places[0], 0, 0}, kD50);
    return {places[0] * kD50[0], places[0], places[0] * kD50[2]};
}

// Both kinds of tables in one: the older has no M curves and no matrix.
Vec3 IccProfileTransform::ApplyLut(const double* places) const {
    Vec3 value = clutGridPoints_.empty() ? Vec3{places[0], places[1], places[2]} : InterpolateClut(places);
    for (size_t i = 0; i < mCurves_.size(); ++i) value[i] = ApplyIccCurve(mCurves_[i], value[i]);
    value = atobMatrix_ * value;
    // The offset belongs to the matrix and must be added before the curve, which clips to 0 to 1.
    for (size_t i = 0; i < 3; ++i) value[i] = ApplyIccCurve(bCurves_[i], value[i] + offset_[i]);
    if (!pcsIsLab_) return {value[0] * kXyzScale, value[1] * kXyzScale, value[2] * kXyzScale};
    // A neutral a* in an old 16-bit table is 0x8000: 32768 / 65535 * labScale_ * 255 is 128, and
    // minus 128 gives 0.
    return LabToXyz({100 * labScale_ * value[0], 255 * labScale_ * value[1] - 128, 255 * labScale_ * value[2] - 128},
                    kD50);
}

// Multilinear: the weighted mean of the corners of the cell around the colour.
Vec3 IccProfileTransform::InterpolateClut(const double* places) const {
    const size_t inputs = clutGridPoints_.size();
    double fractions[kMaxInputs];
    size_t steps[kMaxInputs];
    size_t base = 0;
    size_t step = 3;
    // Runs from the last input, which varies fastest: three inputs of 17 points get the steps 867,
    // 51 and 3. Places must lie within 0 to 1, as ToAxis() returns them. At 1 the lower point is
    // the last but one with a fraction of 1, so the upper corner still exists.
    for (size_t i = inputs; i-- > 0;) {
        const int last = clutGridPoints_[i] - 1;
        const double place = places[i] * last;
        const int lower = std::min(static_cast<int>(place), last - 1);
        fractions[i] = place - lower;
        steps[i] = step;
        base += static_cast<size_t>(lower) * step;
        step *= static_cast<size_t>(clutGridPoints_[i]);
    }
    Vec3 sum{};
    // Bit i of the corner selects the upper neighbour on input i. With three inputs, corner 5 is
    // upper on inputs 0 and 2 and weighs f0 * (1 - f1) * f2. The weights add up to 1.
    for (size_t corner = 0; corner < size_t{1} << inputs; ++corner) {
        double weight = 1;
        size_t at = base;
        for (size_t i = 0; i < inputs; ++i) {
            const bool upper = corner >> i & 1;
            weight *= upper ? fractions[i] : 1 - fractions[i];
            if (upper) at += steps[i];
        }
        for (size_t j = 0; j < 3; ++j) sum[j] += weight * clut_[at + j];
    }
    return sum;
}

std::shared_ptr<const IccProfileTransform> NewIccTransform(std::string_view profile, IccIntent intent) {
    return IccProfileReader(profile, intent).Read();
}

}  // namespace tavro
