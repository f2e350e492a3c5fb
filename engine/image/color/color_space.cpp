/*
 * Turns a colour space object of a PDF into a ColorSpace and gives the defaults that concrete
 * spaces inherit. A loader made for one call goes by the form of the object: an array by its
 * family name, a stream as a profile, a name through the device spaces and the resources. Spaces
 * that build on others come back to the same entry point with a greater depth, so a circle of
 * references ends in null. A profile or substitute that cannot be used gives way to another space.
 */
#include "engine/image/color/color_space.h"

#include <algorithm>
#include <string>
#include <vector>

#include "engine/image/color/color_space_kinds.h"

namespace tavro {
namespace {

using Kind = ColorSpace::Kind;

// Spaces build on others; more than this means that one names itself.
constexpr int kMaxNesting = 8;

// The Cal names stand here too, without a substitute: with no usable dictionary they become the
// device space of as many components.
constexpr struct {
    const char* name;
    const char* shortName;
    const char* substitute;  // the resource that stands in for it
    int components;
} kDeviceSpaces[] = {
    {"DeviceGray", "G", "DefaultGray", 1},    {"DeviceRGB", "RGB", "DefaultRGB", 3},
    {"DeviceCMYK", "CMYK", "DefaultCMYK", 4}, {"CalGray", "CalGray", nullptr, 1},
    {"CalRGB", "CalRGB", nullptr, 3},         {"CalCMYK", "CalCMYK", nullptr, 4},
};

class ColorSpaceLoader {
  public:
    ColorSpaceLoader(const ObjectSource& source, const IPtr<IPdfDict>& resources)
        : source_(source), named_(source.ResolveKeyDict(resources, "ColorSpace")) {}

    ColorSpacePtr Load(const IPtr<IPdfObj>& object, int depth = 0) {
        if (depth > kMaxNesting) return nullptr;
        const IPtr<IPdfObj> value = source_.Resolve(object);
        if (const IPtr<IPdfArray> array = AsArray(value)) return FromArray(array, depth);
        // Some writers give a profile without the array around it.
        if (const IPtr<IPdfStreamObj> profile = AsStream(value); profile && profile->Has("N"))
            return IccBased(profile, depth);
        const std::string name = GetNameStr(value);
        return name.empty() ? nullptr : FromName(name, depth);
    }

  private:
    // The order decides who wins. Long device names come before the resources, so an entry called
    // DeviceRGB cannot redefine that space. Short names come after them: if the resources have an
    // entry G, the name G means that entry.
    ColorSpacePtr FromName(const std::string& name, int depth) {
        if (name == "Pattern") return NewPatternSpace(nullptr);
        for (const auto& device : kDeviceSpaces) {
            if (name == device.name) return Device(device.substitute, device.components, depth);
        }
        if (named_ && named_->Has(name)) return Load(named_->Get(name), depth + 1);
        for (const auto& device : kDeviceSpaces) {
            if (name == device.shortName) return Device(device.substitute, device.components, depth);
        }
        return nullptr;
    }

    // A substitute is itself made of plain device spaces.
    ColorSpacePtr Device(const char* substitute, int components, int depth) {
        if (substitute && named_ && named_->Has(substitute)) {
            // With the resources put aside, a DefaultRGB built on DeviceRGB reaches the plain
            // device space; otherwise it would look up DefaultRGB again until the depth ran out.
            // They are put back because the loader may go on with an outer space.
            const IPtr<IPdfDict> named = std::exchange(named_, nullptr);
            const ColorSpacePtr space = Load(named->Get(substitute), depth + 1);
            named_ = named;
            if (space && space->ColorSpaceComponents() == components && space->GetKind() != Kind::Pattern) return space;
        }
        return ColorSpace::Device(components);
    }

    ColorSpacePtr FromArray(const IPtr<IPdfArray>& array, int depth) {
        const std::string family = GetNameStr(source_.Resolve(array->Get(0)));
        const IPtr<IPdfObj> second = source_.Resolve(array->Get(1));
        if (family == "ICCBased") return IccBased(second, depth);
        if (family == "Indexed" || family == "I") return Indexed(array, depth);
        if (family == "Separation") return Tint(Kind::Separation, {GetNameStr(second)}, array, depth);
        if (family == "DeviceN") return Tint(Kind::DeviceN, Names(second), array, depth);
        if (family == "Pattern") return NewPatternSpace(second ? Load(second, depth + 1) : nullptr);
        const IPtr<IPdfDict> dict = AsDict(second);
        if (dict && family == "CalGray")
            return NewCalibratedSpace(White(dict), {source_.RealKey(dict, "Gamma", 1)}, {});
        if (dict && family == "CalRGB") return CalRgb(dict);
        if (dict && family == "Lab") {
            return NewLabSpace(White(dict), NumbersOr(dict, "Range", {-100, 100, -100, 100}));
        }
        return family.empty() ? nullptr : FromName(family, depth);
    }

    // Tries in turn the profile, the Alternate, an L*a*b* space told by its Range, and the device
    // space of the declared size. If N is 4 but the profile has 3 components, the profile is
    // dropped, since N says how many numbers make a colour.
    ColorSpacePtr IccBased(const IPtr<IPdfObj>& profile, int depth) {
        const IPtr<IPdfDict> dict = AsDict(profile);
        if (!dict) return ColorSpace::Device(3);
        const IPtr<IPdfStreamObj> stream = AsStream(profile);
        // Decoding is passed as a function because NewIccSpace first looks for the stored bytes
        // among the profiles it keeps.
        const ColorSpacePtr space =
            !stream ? nullptr
                    : NewIccSpace(StreamBytes(stream).View(), [&] { return source_.GetDecodedStream(stream); });
        const int64_t declared = source_.IntKey(dict, "N", 0);
        if (space && (declared == 0 || declared == space->ColorSpaceComponents())) return space;
        const ColorSpacePtr alternate = dict->Has("Alternate") ? Load(dict->Get("Alternate"), depth + 1) : nullptr;
        if (alternate && alternate->ColorSpaceComponents() == declared && alternate->GetKind() != Kind::Pattern)
            return alternate;
        // Only a profile whose device colours are L*a*b* themselves has such a range.
        const std::vector<double> range = source_.Numbers(dict->Get("Range"));
        // The first pair belongs to L*, which ends at 100. From 0 100 -128 127 -128 127 the last
        // four numbers become the limits of a* and b*.
        if (declared == 3 && range.size() >= 6 && range[1] == 100)
            return NewLabSpace(kD50, {range.begin() + 2, range.end()});
        // Clamped before narrowing, as 4294967297 would otherwise turn into 1 and pick gray. Both
        // 0 and 5 lead to RGB.
        return ColorSpace::Device(static_cast<int>(std::clamp<int64_t>(declared, 0, 5)));
    }

    ColorSpacePtr Indexed(const IPtr<IPdfArray>& array, int depth) {
        const ColorSpacePtr base = Load(array->Get(1), depth + 1);
        if (!base || base->GetKind() == Kind::Pattern) return nullptr;
        const double highest = std::clamp(GetRealOr(source_.Resolve(array->Get(2)), 0), 0.0, 255.0);
        const IPtr<IPdfObj> table = source_.Resolve(array->Get(3));
        return NewIndexedSpace(base, static_cast<int>(highest),
                               AsStream(table) ? source_.GetDecodedStream(table) : GetStringBytes(table));
    }

    // The function yields colours of the alternate space, so without a usable alternate it is
    // withheld and the tints give a grey. The number of colorants is bounded because conversions
    // hold a colour in arrays of kMaxComponents, and the grey needs at least one tint.
    ColorSpacePtr Tint(Kind kind, const std::vector<std::string>& colorants, const IPtr<IPdfArray>& array, int depth) {
        const ColorSpacePtr alternate = Load(array->Get(2), depth + 1);
        const std::shared_ptr<const PdfFunction> tint = ParsePdfFunction(source_, array->Get(3));
        const bool isWhole = alternate && alternate->GetKind() != Kind::Pattern;
        if (colorants.empty() || colorants.size() > ColorSpace::kMaxComponents) return nullptr;
        return NewTintSpace(kind, colorants, alternate, isWhole ? tint : nullptr);
    }

    ColorSpacePtr CalRgb(const IPtr<IPdfDict>& dict) const {
        const std::vector<double> columns = NumbersOr(dict, "Matrix", {1, 0, 0, 0, 1, 0, 0, 0, 1});
        Matrix3 toXyz;
        // The file lists the matrix by columns, so this transposes it: number 1 goes to slot 3,
        // number 3 to slot 1, while 0, 4 and 8 stay.
        for (size_t i = 0; i < 9; ++i) toXyz.m[i % 3 * 3 + i / 3] = columns[i];
        return NewCalibratedSpace(White(dict), NumbersOr(dict, "Gamma", {1, 1, 1}), toXyz);
    }

    // Scales the white point to a Y of 1: 1.9 2 1.6 becomes 0.95 1 0.8. A number that is not
    // positive discards the whole entry.
    Vec3 White(const IPtr<IPdfDict>& dict) const {
        const std::vector<double> white = NumbersOr(dict, "WhitePoint", {kD50[0], kD50[1], kD50[2]});
        if (!std::ranges::all_of(white, [](double value) { return value > 0; })) return kD50;
        return {white[0] / white[1], 1, white[2] / white[1]};
    }

    // The numbers of an entry, as many as the usual ones, which hold when it has fewer.
    std::vector<double> NumbersOr(const IPtr<IPdfDict>& dict, const char* key, std::vector<double> usual) const {
        std::vector<double> numbers = source_.Numbers(dict->Get(key));
        // A short list is dropped whole, not filled up. The exact length matters: callers index
        // without a check, and the length of Gamma sets the component count.
        if (numbers.size() < usual.size()) return usual;
        numbers.resize(usual.size());
        return numbers;
    }

    std::vector<std::string> Names(const IPtr<IPdfObj>& object) const {
        std::vector<std::string> names;
        const IPtr<IPdfArray> array = AsArray(object);
        for (uint32_t i = 0; array && i < array->Size(); ++i)
            names.push_back(GetNameStr(source_.Resolve(array->Get(i))));
        return names;
    }

    const ObjectSource& source_;
    IPtr<IPdfDict> named_;
};

}  // namespace

ColorSpacePtr ColorSpace::Load(const ObjectSource& source, const IPtr<IPdfObj>& object,
                               const IPtr<IPdfDict>& resources) {
    return ColorSpaceLoader(source, resources).Load(object);
}

const ColorSpacePtr& ColorSpace::Device(int components) {
    static const ColorSpacePtr gray = NewDeviceSpace(1), rgb = NewDeviceSpace(3), cmyk = NewDeviceSpace(4);
    return components == 1 ? gray : components == 4 ? cmyk : rgb;
}

const ColorSpacePtr& ColorSpace::Base() const {
    static const ColorSpacePtr none;
    return none;
}

ColorSpace::Limits ColorSpace::ComponentLimits(int) const {
    return {};
}

// Picks the value nearest to 0 within the limits: 0 for -100 to 100, 10 for 10 to 100, -20 for
// -100 to -20.
void ColorSpace::InitialColor(std::span<double> components) const {
    for (size_t i = 0; i < components.size() && i < static_cast<size_t>(components_); ++i) {
        const Limits limits = ComponentLimits(static_cast<int>(i));
        components[i] = std::max(limits.low, std::min(0.0, limits.high));
    }
}

// A missing component is taken as 0 and then clipped, so limits of 10 to 100 make it 10. NaN fails
// the comparison and gives the lower limit, which matters to IndexedSpace, where the result
// becomes an array index.
double ColorSpace::ClippedComponent(std::span<const double> components, int index) const {
    const Limits limits = ComponentLimits(index);
    const double value = static_cast<size_t>(index) < components.size() ? components[static_cast<size_t>(index)] : 0;
    return value > limits.low ? std::min(value, limits.high) : limits.low;
}

}  // namespace tavro
