#include "engine/fonts/font_description.h"

#include <algorithm>
#include <cmath>

#include "engine/fonts/standard_fonts.h"

namespace tavro {

namespace {

enum DescriptorFlag : int64_t {
    kFixedPitch = 1 << 0,
    kSerif = 1 << 1,
    kSymbolic = 1 << 2,
    kNonsymbolic = 1 << 5,
    kItalic = 1 << 6,
    kForceBold = 1 << 18,
};

constexpr double kBoldWeight = 600;
// Heights beyond these are damage or another unit.
constexpr double kLargestHeight = 2, kUsualAscent = 0.95, kUsualDescent = -0.35;

// What the standard fonts' own metrics say; files leave it out for them, or tell those of another font.
struct StandardHeights {
    StandardFace face;
    double ascent, descent;
};
constexpr StandardHeights kStandardHeights[] = {
    {StandardFace::Courier, 0.629, -0.157},         {StandardFace::Helvetica, 0.718, -0.207},
    {StandardFace::HelveticaBold, 0.718, -0.207},   {StandardFace::TimesRoman, 0.683, -0.217},
    {StandardFace::TimesBold, 0.683, -0.217},       {StandardFace::TimesItalic, 0.683, -0.217},
    {StandardFace::TimesBoldItalic, 0.683, -0.217},
};

// And not a narrow or black relative.
bool IsStandardFamily(std::string_view name) {
    constexpr std::string_view kFamilies[] = {"Arial", "Helvetica", "Times", "TimesNewRoman", "Courier", "CourierNew"};
    name = name.substr(0, name.find_first_of(",-"));
    for (std::string_view ending : {"MT", "PS"}) name.remove_suffix(name.ends_with(ending) ? ending.size() : 0);
    return std::ranges::count(kFamilies, name) > 0;
}

std::string WithoutSubsetTag(std::string name) {
    if (name.size() > 7 && name[6] == '+') name.erase(0, 7);
    return name;
}

std::shared_ptr<const FontProgram> EmbeddedProgram(const ObjectSource& source, const IPtr<IPdfDict>& descriptor) {
    for (const char* key : {"FontFile2", "FontFile3", "FontFile"}) {
        const IPtr<IPdfStreamObj> stream = AsStream(source.ResolveKey(descriptor, key));
        if (!stream) continue;
        if (auto program = FontProgram::Open(source.GetDecodedStream(stream))) return program;
    }
    return nullptr;
}

}  // namespace

FontDescription::FontDescription(const ObjectSource& source, const IPtr<IPdfDict>& font) {
    baseName = WithoutSubsetTag(source.NameKey(font, "BaseFont"));
    const IPtr<IPdfDict> descriptor = source.ResolveKeyDict(font, "FontDescriptor");
    const int64_t flags = source.IntKey(descriptor, "Flags", 0);
    symbolic = (flags & kSymbolic) && !(flags & kNonsymbolic);
    missingWidth = source.RealKey(descriptor, "MissingWidth", 0) / 1000;
    program = EmbeddedProgram(source, descriptor);

    FontFamilyStyle& style = substituteStyle;
    if (!SubstituteFontFamily(baseName, style)) {
        style.family = flags & kFixedPitch ? "Courier New" : flags & kSerif ? "Times New Roman" : "Arial";
    }
    style.bold |= (flags & kForceBold) || source.RealKey(descriptor, "FontWeight", 0) >= kBoldWeight;
    style.italic |= (flags & kItalic) || source.RealKey(descriptor, "ItalicAngle", 0) != 0;
    if (!program) substitute = SubstituteFont::For(style);

    ascent = source.RealKey(descriptor, "Ascent", 0) / 1000;
    descent = -std::abs(source.RealKey(descriptor, "Descent", 0) / 1000);
    if (!(ascent > 0 && ascent < kLargestHeight)) ascent = kUsualAscent;
    if (!(descent < 0 && descent > -kLargestHeight)) descent = kUsualDescent;
    if (program || source.NameKey(font, "Subtype").starts_with("CID") || !IsStandardFamily(baseName)) return;
    const StandardFace face = ClassifyStandardFont(baseName);
    for (const StandardHeights& row : kStandardHeights) {
        if (row.face == face) ascent = row.ascent, descent = row.descent;
    }
}

}  // namespace tavro
