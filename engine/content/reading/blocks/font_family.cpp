/*
 * Chooses the family, boldness and slant in which a font's text is to be shown, and finds the
 * Unicode meaning of signs in symbol fonts. FamilyOfFont strips style endings from the name until
 * a known family is left, then looks at how the whole name begins, and at last falls back on the
 * substitute's family or on the name itself with blanks put in. Names are compared in joined form,
 * so both sides of a comparison must have gone through Joined. The table of known families is
 * built once and shared by later calls.
 */
#include "engine/content/reading/blocks/font_family.h"

#include <algorithm>
#include <string_view>
#include <unordered_map>

#include "engine/fonts/encoding/glyph_encodings.h"
#include "engine/fonts/encoding/glyph_names.h"
#include "platform/base/numbers.h"
#include "platform/base/system_fonts.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

constexpr std::string_view kSerif = "Times New Roman", kSans = "Arial", kFixed = "Courier New";

// Widely known families; those that are installed here are known by the system.
constexpr std::string_view kFamilies[] = {
    "Times New Roman", "Courier New",       "Arial Narrow",          "Arial Black",     "Arial Unicode MS",
    "Comic Sans MS",   "Trebuchet MS",      "Century Gothic",        "Segoe UI",        "Century Schoolbook",
    "Book Antiqua",    "Bookman Old Style", "Gill Sans MT",          "Lucida Console",  "Palatino Linotype",
    "Lucida Sans",     "Franklin Gothic",   "Liberation Sans",       "DejaVu Sans",     "Liberation Serif",
    "DejaVu Serif",    "Liberation Mono",   "DejaVu Sans Mono",      "Noto Sans",       "Noto Serif",
    "Open Sans",       "Source Sans Pro",   "Lucida Sans Unicode",   "Microsoft YaHei", "MS Gothic",
    "MS Mincho",       "Malgun Gothic",     "Liberation Sans Narrow"};

// By how their names begin, in lower case.
constexpr struct {
    // `start` is compared with a joined name, so it is in lower case without blanks, hyphens or
    // underscores. The first row that fits wins: "cmbxti" stands before "cmbx", or "CMBXTI10"
    // would lose its slant.
    std::string_view start, family;
    bool isBold = false, isItalic = false;
} kBeginnings[] = {{"cmbxti", kSerif, true, true},
                   {"cmbx", kSerif, true},
                   {"cmb", kSerif, true},
                   {"cmti", kSerif, false, true},
                   {"cmsl", kSerif, false, true},
                   {"cmmi", kSerif, false, true},
                   {"cmtt", kFixed},
                   {"cmsltt", kFixed, false, true},
                   {"cmssbx", kSans, true},
                   {"cmssi", kSans, false, true},
                   {"cmss", kSans},
                   {"cmr", kSerif},
                   {"cmcsc", kSerif},
                   {"cmu", kSerif},
                   {"cmsy", kSerif},
                   {"cmex", kSerif},
                   {"sfbx", kSerif, true},
                   {"sfrb", kSerif, true},
                   {"sfti", kSerif, false, true},
                   {"sfsl", kSerif, false, true},
                   {"sftt", kFixed},
                   {"sfss", kSans},
                   {"sfsx", kSans, true},
                   {"sfrm", kSerif},
                   {"sfcc", kSerif},
                   {"lmromancaps", kSerif},
                   {"lmroman", kSerif},
                   {"lmsans", kSans},
                   {"lmmono", kFixed},
                   {"lmmath", kSerif, false, true},
                   {"nimbusrom", kSerif},
                   {"nimbussan", kSans},
                   {"nimbusmon", kFixed},
                   {"utopia", kSerif},
                   {"txtt", kFixed},
                   {"rtx", kSerif},
                   {"computermodern", kSerif},
                   {"times", kSerif},
                   {"helvetica", kSans},
                   {"courier", kFixed},
                   {"arialmt", kSans},
                   {"stix", kSerif}};

// What stands behind the family's name.
constexpr std::string_view kStyles[] = {"bolditalic", "boldoblique", "italic", "oblique", "bold",         "regular",
                                        "roman",      "medium",      "book",   "light",   "semibold",     "demibold",
                                        "regu",       "medi",        "ital",   "obli",    "black",        "heavy",
                                        "psmt",       "mt",          "ps",     "normal",  "regularitalic"};

// Makes the key by which names are compared: "Times New Roman" and "TimesNew-Roman" both become
// "timesnewroman".
std::string Joined(std::string_view name) {
    std::string joined = base::ToLowerAscii(name);
    std::erase_if(joined, [](char c) { return c == ' ' || c == '-' || c == '_'; });
    return joined;
}

// Leads from joined names to families as they are written. The map is made at the first call and
// lives until the program ends, so fonts that are installed later aren't seen.
const std::unordered_map<std::string, std::string>& KnownFamilies() {
    static const auto known = [] {
        std::unordered_map<std::string, std::string> families;
        for (const std::string_view family : kFamilies) families.emplace(Joined(family), family);
        // An entry that is already there stays, so the spelling in kFamilies wins over that of the
        // system.
        for (const base::FontFile& font : base::ListSystemFonts()) families.emplace(Joined(font.family), font.family);
        return families;
    }();
    return known;
}

// "MinionPro" is "Minion Pro".
std::string WithBlanks(std::string_view name) {
    const auto isLower = [](char c) { return c >= 'a' && c <= 'z'; };
    const auto isUpper = [](char c) { return c >= 'A' && c <= 'Z'; };
    std::string text;
    for (size_t i = 0; i < name.size(); ++i) {
        // A capital behind a small letter begins a word, unless it is the last character: "FontX"
        // stays whole.
        if (i > 0 && isUpper(name[i]) && isLower(name[i - 1]) && i + 1 < name.size()) text += ' ';
        text += name[i];
    }
    return text;
}

// "F12" has too few letters to be a name. FamilyOfFont then takes the substitute's family.
bool IsName(std::string_view name) {
    const auto letters = std::ranges::count_if(name, [](char c) { return base::ToLowerAscii(c) >= 'a'; });
    return letters >= 3 && !name.starts_with("CIDFont");
}

}  // namespace

FontFamilyLook FamilyOfFont(const FontDescription& font) {
    // The substitute's style is the start. The steps below can switch bold and italic on, but not
    // off.
    FontFamilyLook look{{}, font.substituteStyle.bold, font.substituteStyle.italic};
    std::string_view name = font.baseName;
    const std::string lower = Joined(name);
    // Short endings count too: "NimbusRomNo9L-MediItal" becomes both bold and italic. "Medium"
    // isn't bold here, as it doesn't end with "medi".
    look.isBold |= lower.ends_with("medi") || lower.find("mediital") != std::string::npos ||
                   lower.find("semibold") != std::string::npos || lower.find("demi") != std::string::npos;
    look.isItalic |= lower.ends_with("ital") || lower.ends_with("obli");
    // Returns a copy of `look`, so bold and italic must be set before this is called.
    const auto found = [&](std::string_view family) {
        look.family = base::DecodeUtf8(family);
        return look;
    };
    const auto& known = KnownFamilies();
    for (std::string_view family = name; !family.empty();) {
        // Asked before an ending is cut, so that "Arial Black" is found whole and doesn't lose its
        // "Black".
        if (const auto place = known.find(Joined(family)); place != known.end()) return found(place->second);
        // One ending after the other: "TimesNewRomanPS-BoldMT".
        const std::string rest = base::ToLowerAscii(family);
        // The first style in the list that fits is cut. From "TimesNewRomanPS-BoldMT" go "mt",
        // "bold" with the hyphen before it, and "ps", until "TimesNewRoman" is known.
        const auto ending = std::ranges::find_if(kStyles, [&](auto style) { return rest.ends_with(style); });
        if (ending == std::end(kStyles)) break;
        family.remove_suffix(ending->size());
        while (!family.empty() && std::string_view("-, ").find(family.back()) != std::string_view::npos)
            family.remove_suffix(1);
        // `name` keeps the last stem that isn't empty, so a font that is just called "Bold" still
        // has a name below.
        if (!family.empty()) name = family;
    }
    // This looks at the whole joined name, not at the shortened one: "CMBX10" becomes bold Times
    // New Roman, unless a family of that name is installed.
    for (const auto& row : kBeginnings) {
        if (!lower.starts_with(row.start)) continue;
        look.isBold |= row.isBold;
        look.isItalic |= row.isItalic;
        return found(row.family);
    }
    if (!IsName(name)) return found(font.substituteStyle.family);
    return found(WithBlanks(name));
}

char16_t MeaningOfSign(const FontDescription& font, char16_t unit) {
    if (unit < 0xF020 || unit > 0xF0FF) return unit;
    // The cast keeps the low byte: 0xF061 becomes 0x61, which is alpha in the Symbol encoding.
    const auto code = static_cast<uint8_t>(unit);
    const char32_t meant = font.signs == SignFont::Wingdings
                               ? WingdingToUnicode(code)
                               : GlyphNameToUnicode(NamesOfEncoding(NamedEncoding::Symbol)[code]);
    // A meaning of zero, or one beyond 16 bits, can't be returned as one unit, so the sign stays
    // what it was.
    return meant > 0 && meant < 0x10000 ? static_cast<char16_t>(meant) : unit;
}

}  // namespace tavro
