/*
 * Builds colour spaces as PDF objects and writes colours in them. AddColorSpace turns a definition
 * into an object, keeps a record of its components and their ranges, and returns a handle;
 * WriteColor later uses that record to spread the bytes of a packed colour over those ranges. A
 * mode without a record is treated as a device space throughout. A space that refers to another by
 * handle, such as a palette to its base or DeviceN to its separations, has to be added after it.
 */
#include "engine/generate/color_spaces.h"

#include <algorithm>

#include "engine/document/new_objects.h"
#include "engine/document/records/output_records.h"
#include "engine/document/records/resource_records.h"
#include "engine/document/resources.h"
#include "engine/document/values/values.h"
#include "engine/generate/drawing.h"
#include "engine/generate/page_resources.h"

namespace tavro {
namespace {

using Definition = ColorSpaceDefinition;

// Indexed by the kind, so the order has to stay that of the enumeration: Lab is 4 in both.
constexpr const char* kFamilies[] = {"Indexed", "ICCBased", "CalGray", "CalRGB", "Lab", "DeviceN", "Separation"};

int32_t ComponentsOf(int32_t deviceMode) {
    return deviceMode == kColorGray ? 1 : deviceMode == kColorCmyk ? 4 : 3;
}

// Takes one byte, the lowest at index 0, and scales it to 0 to 1: in 0xFF8000 index 0 gives 0,
// index 1 gives 128/255 or about 0.5, and index 2 gives 1. The cast keeps the sign out of the
// shift, and the test prevents a shift by 32 bits or more.
double Component(int32_t packed, int32_t index) {
    return index < 4 ? (static_cast<uint32_t>(packed) >> 8 * index & 0xFF) / 255.0 : 0;
}

// Null for device modes and unknown handles. The pointer leads into a vector, so it must not be
// kept across AddColorSpace, which may move the records.
const ColorSpaceRecord* RecordOf(const TTavroPdfDoc& doc, int32_t handle) {
    const int32_t index = FindColorSpace(doc, handle);
    return index < 0 ? nullptr : &doc.resources->colorSpaces[static_cast<size_t>(index)];
}

// Pairs of lowest and highest value for a function's inputs or outputs: a count of 2 gives 0 1 0
// 1.
IPtr<IPdfArray> UnitRanges(size_t count) {
    const IPtr<IPdfArray> ranges = NewPdfArray();
    for (size_t i = 0; i < 2 * count; ++i) ranges->Append(NewPdfInt(static_cast<int64_t>(i % 2)));
    return ranges;
}

IPtr<IPdfDict> CieDictionary(const Definition& space) {
    const IPtr<IPdfDict> dict = NewPdfDict();
    dict->Set("WhitePoint", MakeRealArray(space.whitePoint));
    if (space.blackPoint) dict->Set("BlackPoint", MakeRealArray(*space.blackPoint));
    // CalGray has a single gamma, so only the first of the three is used; CalRGB takes all of them
    // and a matrix.
    if (space.kind == Definition::CalGray) dict->Set("Gamma", NewPdfReal(space.gamma[0]));
    if (space.kind == Definition::Lab) dict->Set("Range", MakeRealArray(space.range));
    if (space.kind == Definition::CalRGB) {
        dict->Set("Gamma", MakeRealArray(space.gamma));
        dict->Set("Matrix", MakeRealArray(space.matrix));
    }
    return dict;
}

// The tint transform of a Separation space: from blank paper to the full ink.
IPtr<IPdfDict> SeparationTint(const Definition& space) {
    const IPtr<IPdfArray> none = NewPdfArray(), full = NewPdfArray();
    for (int32_t i = 0; i < ComponentsOf(space.baseMode); ++i) {
        // Blank paper is no ink in CMYK, but full light in grey and RGB.
        none->Append(NewPdfReal(space.baseMode == kColorCmyk ? 0 : 1));
        full->Append(NewPdfReal(Component(space.color, i)));
    }
    const IPtr<IPdfDict> function = NewPdfDict();
    function->Set("FunctionType", NewPdfInt(2));
    function->Set("Domain", UnitRanges(1));
    function->Set("C0", none);
    function->Set("C1", full);
    // An exponent of 1 makes the way between the two colours a straight line. For pure red in RGB,
    // from (1, 1, 1) to (1, 0, 0), half the tint gives (1, 0.5, 0.5).
    function->Set("N", NewPdfInt(1));
    return function;
}

IPtr<IPdfDict> DeviceNAttributes(const TTavroPdfDoc& doc, const Definition& space) {
    const IPtr<IPdfDict> attributes = NewPdfDict(), colorants = NewPdfDict(), process = NewPdfDict();
    for (const auto& [name, handle] : space.colorants) {
        // A handle without a record is left out, as there is no object to refer to.
        if (const ColorSpaceRecord* ink = RecordOf(doc, handle)) colorants->Set(name, NewPdfRef(ink->object, 0));
    }
    if (!space.colorants.empty()) attributes->Set("Colorants", colorants);
    if (space.processMode) {
        process->Set("ColorSpace", NewPdfName(DeviceSpaceName(*space.processMode)));
        process->Set("Components", MakeNameArray(space.processComponents));
        attributes->Set("Process", process);
    }
    return attributes;
}

// What follows the family's name in the array; fills in how colours are given in the space.
std::vector<IPtr<IPdfObj>> Parameters(TTavroPdfDoc& doc, const Definition& space, int32_t deviceMode,
                                      ColorSpaceRecord& record) {
    const IPtr<IPdfObj> device = NewPdfName(DeviceSpaceName(deviceMode));
    switch (space.kind) {
        case Definition::Indexed: {
            const ColorSpaceRecord* base = RecordOf(doc, space.baseMode);
            // WriteColor scales bytes to this range, so a byte comes out as the palette index it
            // holds: 7 / 255 * 255 is 7.
            record.highest[0] = 255;
            return {base ? NewPdfRef(base->object, 0) : device, NewPdfInt(space.hival), NewPdfHexStr(space.lookup)};
        }
        case Definition::ICCBased: {
            const IPtr<IPdfStreamObj> profile = NewDataStream(space.profile, doc.output->compression);
            record.components = ComponentsOf(deviceMode);
            profile->Set("N", NewPdfInt(record.components));
            profile->Set("Alternate", device);
            return {AddIndirectObject(doc, profile)};
        }
        case Definition::Lab:
            // The range holds the limits of a, then those of b, so the lows are at 0 and 2 and the
            // highs at 1 and 3. L runs from 0 to 100. The object number is 0 only until
            // AddColorSpace sets it.
            record = {0, 3, {0, space.range[0], space.range[2]}, {100, space.range[1], space.range[3]}, {}};
            return {CieDictionary(space)};
        case Definition::DeviceN: {
            const IPtr<IPdfStreamObj> tint = NewDataStream(space.tintProgram, doc.output->compression);
            tint->Set("FunctionType", NewPdfInt(4));
            // One input for each ink, and below one output for each component of the alternate
            // space; the program has to match both counts.
            tint->Set("Domain", UnitRanges(space.names.size()));
            tint->Set("Range", UnitRanges(static_cast<size_t>(ComponentsOf(deviceMode))));
            record.components = static_cast<int32_t>(space.names.size());
            std::vector<IPtr<IPdfObj>> parameters{MakeNameArray(space.names), device, AddIndirectObject(doc, tint)};
            // The attributes are optional in the array, and an empty dictionary is left out.
            if (const IPtr<IPdfDict> more = DeviceNAttributes(doc, space); more->Count()) parameters.push_back(more);
            return parameters;
        }
        case Definition::Separation:
            record.spotName = space.spotName;
            return {NewPdfName(space.spotName), device, AddIndirectObject(doc, SeparationTint(space))};
        // CalGray and CalRGB, which differ only in their number of components and in what
        // CieDictionary writes.
        default:
            record.components = space.kind == Definition::CalRGB ? 3 : 1;
            return {CieDictionary(space)};
    }
}

}  // namespace

const char* DeviceSpaceName(int32_t colorMode) {
    return colorMode == kColorGray ? "DeviceGray" : colorMode == kColorCmyk ? "DeviceCMYK" : "DeviceRGB";
}

std::vector<double> DeviceComponents(int32_t colorMode, int32_t color) {
    std::vector<double> components;
    for (int32_t i = 0; i < ComponentsOf(colorMode); ++i) components.push_back(Component(color, i));
    return components;
}

IPtr<IPdfArray> ColorInMode(const std::array<double, 3>& rgb, int32_t colorMode) {
    const auto [r, g, b] = rgb;
    const double light = std::max({r, g, b});
    // The weights add up to 1, so white stays 1 and any grey keeps its value.
    if (colorMode == kColorGray) return MakeRealArray({0.299 * r + 0.587 * g + 0.114 * b});
    if (colorMode != kColorCmyk) return MakeRealArray({r, g, b});
    // Black takes over what the brightest component lacks, and the inks are relative to that
    // component: (0.5, 0.25, 0) gives 0, 0.5, 1 and 0.5. Black itself is handled apart, as it
    // would divide by zero.
    return light == 0 ? MakeRealArray({0, 0, 0, 1})
                      : MakeRealArray({1 - r / light, 1 - g / light, 1 - b / light, 1 - light});
}

int32_t AddColorSpace(TTavroPdfDoc& doc, const Definition& space) {
    const bool hasProfile = space.kind == Definition::ICCBased;
    // A profile with 1 component stands on grey, with 4 on CMYK, and with any other number on RGB.
    // It decides the device space of ICCBased; the other kinds use baseMode.
    const int32_t profileMode = space.components == 1 ? kColorGray : space.components == 4 ? kColorCmyk : kColorRgb;
    const int32_t deviceMode = hasProfile ? profileMode : space.baseMode;
    ColorSpaceRecord record;
    // Without its profile or program such a space would be unusable, so the plain name of the
    // device space becomes the object. It still gets a record and a handle, and callers use it
    // like any other.
    if (hasProfile ? space.profile.empty() : space.kind == Definition::DeviceN && space.tintProgram.empty()) {
        record.components = ComponentsOf(deviceMode);
        record.object = RefObjNum(AddIndirectObject(doc, NewPdfName(DeviceSpaceName(deviceMode))));
    } else {
        const IPtr<IPdfArray> array = NewPdfArray();
        array->Append(NewPdfName(kFamilies[space.kind]));
        // Parameters also fills in the record, so it has to run before the record is copied into
        // the document's list.
        for (const IPtr<IPdfObj>& parameter : Parameters(doc, space, deviceMode, record)) array->Append(parameter);
        record.object = RefObjNum(AddIndirectObject(doc, array));
    }
    doc.resources->colorSpaces.push_back(record);
    // Handles count on from the first in the order of the list, so removing or reordering records
    // would make those already given out point elsewhere.
    return kFirstColorSpaceHandle + static_cast<int32_t>(doc.resources->colorSpaces.size()) - 1;
}

void WriteColor(TTavroPdfDoc& doc, ContentBuilder& target, bool fill, int32_t colorMode, int32_t color) {
    const ColorSpaceRecord* space = RecordOf(doc, colorMode);
    if (!space) return WriteColorOperator(target.content, fill, colorMode, color);
    // Starts with zeros. A packed colour has only four bytes, so in a space with six inks the last
    // two stay at 0.
    std::vector<double> components(static_cast<size_t>(space->components));
    for (int32_t i = 0; i < std::min(space->components, 4); ++i) {
        components[static_cast<size_t>(i)] =
            space->lowest[i] + Component(color, i) * (space->highest[i] - space->lowest[i]);
    }
    // The space has to be set first, since the components are read in the space in force and
    // choosing a space resets the colour.
    target.content(ResourceName(doc, target.page, "ColorSpace", "CS", space->object), fill ? "cs" : "CS");
    target.content(components, fill ? "scn" : "SCN");
}

}  // namespace tavro
