/*
 * Reads from a font dictionary and its descriptor what all kinds of fonts need: the name, the
 * embedded program or a substitute for it, the style and the heights. The constructor works in a
 * fixed order, since the signs follow from the name, the substitute's style from both, and the
 * heights depend on whether there is a program. Values that are missing or implausible are
 * replaced by usual ones.
 */
#include "engine/fonts/font_description.h"

#include <algorithm>
#include <cmath>

#include "engine/fonts/system/standard_fonts.h"
#include "platform/base/numbers.h"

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
// Heights beyond these are damage, another unit, or those of the font's largest sign.
constexpr double kLargestAscent = 1.6, kLargestDescent = -2, kUsualAscent = 0.95, kUsualDescent = -0.35;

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

// An ordering that matches is applied last in SubstituteFor, so its family replaces one found by
// name, flags or signs. An empty ordering matches no row.
constexpr struct {
    std::string_view ordering, family, language;
} kCollections[] = {{"GB1", "SimSun", "zh-cn"},
                    {"CNS1", "MingLiU", "zh-tw"},
                    {"Japan1", "MS Gothic", "ja"},
                    {"Korea1", "Malgun Gothic", "ko"}};

// The name must be in lower case already, as starts_with compares exactly. "dingbats" may stand
// anywhere in it, while the other two must begin it: "symbolmt" is Symbol.
SignFont SignFontOf(const std::string& lowerCaseName) {
    if (ContainsIgnoreCase(lowerCaseName, {"dingbats"})) return SignFont::Dingbats;
    // The two sequels of Wingdings have other signs.
    if (lowerCaseName.starts_with("wingdings") && !ContainsIgnoreCase(lowerCaseName, {"2", "3"}))
        return SignFont::Wingdings;
    return lowerCaseName.starts_with("symbol") && lowerCaseName != "symbola" ? SignFont::Symbol : SignFont::None;
}

// The style of a substitute by the font's name; where that says nothing, by what the descriptor says.
FontFamilyStyle SubstituteFor(const FontDescription& font, int64_t flags, std::string_view ordering) {
    FontFamilyStyle style;
    // The flags decide when the name gives no family. They also replace "Symbol", because only
    // font.signs may choose a family of signs; this concerns names like "Symbola". Fixed pitch
    // goes before serifs.
    if (!SubstituteFontFamily(font.baseName, style) || style.family == "Symbol") {
        style.family = flags & kFixedPitch ? "Courier New" : flags & kSerif ? "Times New Roman" : "Arial";
    }
    constexpr const char* kSignFamilies[] = {"", "Symbol", "ZapfDingbats", "Wingdings"};
    // The value of the enum is the index, so the list must keep the order of SignFont.
    if (font.signs != SignFont::None) style.family = kSignFamilies[static_cast<size_t>(font.signs)];
    for (const auto& row : kCollections) {
        if (row.ordering == ordering) style.family = row.family, style.language = row.language;
    }
    // These only add to what the name has given; a missing flag doesn't take boldness away.
    style.bold |=
        (flags & kForceBold) || ContainsIgnoreCase(font.baseName, {"-black", " black", "arialblack", "heavy", "-demi"});
    style.italic |= (flags & kItalic) != 0;
    return style;
}

// Six characters and a "+" are cut off, so "ABCDEF+Arial" becomes "Arial". A name that would be
// empty after that stays as it is.
std::string WithoutSubsetTag(std::string name) {
    if (name.size() > 7 && name[6] == '+') name.erase(0, 7);
    return name;
}

std::shared_ptr<const FontProgram> EmbeddedProgram(const ObjectSource& source, const IPtr<IPdfDict>& descriptor,
                                                   size_t& bytes) {
    // A stream that doesn't open as a font doesn't end the search, the next key gets its turn. The
    // size is taken before the data is moved away, and is that of the last stream tried, even when
    // none opens.
    for (const char* key : {"FontFile2", "FontFile3", "FontFile"}) {
        const IPtr<IPdfStreamObj> stream = AsStream(source.ResolveKey(descriptor, key));
        if (!stream) continue;
        std::string data = source.GetDecodedStream(stream);
        bytes = data.size();
        if (auto program = FontProgram::Open(std::move(data))) return program;
    }
    return nullptr;
}

}  // namespace

std::string NameOrString(const IPtr<IPdfObj>& object) {
    return object && object->Type() == kPdfName ? GetNameStr(object) : GetStringBytes(object);
}

FontDescription::FontDescription(const ObjectSource& source, const IPtr<IPdfDict>& font, std::string_view ordering) {
    const IPtr<IPdfDict> descriptor = source.ResolveKeyDict(font, "FontDescriptor");
    baseName = WithoutSubsetTag(NameOrString(source.ResolveKey(font, "BaseFont")));
    if (baseName.empty()) baseName = WithoutSubsetTag(NameOrString(source.ResolveKey(descriptor, "FontName")));
    signs = SignFontOf(base::ToLowerAscii(baseName));
    const int64_t flags = source.IntKey(descriptor, "Flags", 0);
    // A descriptor that sets both flags counts as not symbolic.
    symbolic = (flags & kSymbolic) && !(flags & kNonsymbolic);
    missingWidth = source.RealKey(descriptor, "MissingWidth", 0) / 1000;
    program = EmbeddedProgram(source, descriptor, programBytes);

    // SubstituteFor reads baseName and signs from this object, so both must be set by now.
    substituteStyle = SubstituteFor(*this, flags, ordering);
    // The names of the standard fonts say all, and their descriptors are often wrong.
    if (IsBase14Name(baseName)) {
        substituteStyle.bold = ContainsIgnoreCase(baseName, {"bold"});
        substituteStyle.italic = ContainsIgnoreCase(baseName, {"italic", "oblique"});
    } else {
        // Unlike the names above, a weight or an angle can only add to the style.
        substituteStyle.bold |= source.RealKey(descriptor, "FontWeight", 0) >= kBoldWeight;
        substituteStyle.italic |= source.RealKey(descriptor, "ItalicAngle", 0) != 0;
    }
    // The style is final only here, and a substitute is sought only without a program.
    if (!program) substitute = SubstituteFont::For(substituteStyle);
    ReadHeights(source, font, descriptor);
}

void FontDescription::ReadHeights(const ObjectSource& source, const IPtr<IPdfDict>& font,
                                  const IPtr<IPdfDict>& descriptor) {
    ascent = source.RealKey(descriptor, "Ascent", 0) / 1000;
    // Some files give the depth as a positive number; 207 and -207 both become -0.207.
    descent = -std::abs(source.RealKey(descriptor, "Descent", 0) / 1000);
    // An ascent that is too large discredits the descent as well: 1900 and -300 end as 0.95 and
    // -0.35. The conditions below are negated so that a NaN is replaced too.
    if (ascent > kLargestAscent) ascent = descent = 0;
    if (!(ascent > 0)) ascent = kUsualAscent;
    if (!(descent < 0 && descent > kLargestDescent)) descent = kUsualDescent;
    // The standard heights replace even plausible ones, but only for a font without a program that
    // isn't a CID font. A face without a row keeps what was read.
    if (program || source.NameKey(font, "Subtype").starts_with("CID") || !IsStandardFamily(baseName)) return;
    const StandardFace face = ClassifyStandardFont(baseName);
    for (const StandardHeights& row : kStandardHeights) {
        if (row.face == face) ascent = row.ascent, descent = row.descent;
    }
}

}  // namespace tavro
