#include "engine/fonts/font_family.h"

#include <algorithm>
#include <iterator>
#include <string_view>
#include <unordered_map>

#include "engine/fonts/encoding/glyph_encodings.h"
#include "engine/fonts/encoding/glyph_names.h"
#include "engine/fonts/letter_shapes.h"
#include "engine/fonts/system/standard_fonts.h"
#include "platform/base/numbers.h"
#include "platform/base/system_fonts.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

constexpr std::string_view kSerif = "Times New Roman", kSans = "Arial", kFixed = "Courier New";
// A font of PostScript. Linux desktops have it under another name, as Word has.
constexpr std::string_view kHand = "ITC Zapf Chancery";

// Families for which every desktop has letters as wide, fonts of signs, and those of other scripts. What else is
// installed here is known by the system.
constexpr std::string_view kFamilies =
    "Times New Roman,Arial Narrow,Courier New,Calibri,Cambria,Cambria Math,Verdana,Palatino Linotype,Palatino,"
    "Bookman Old Style,Century Schoolbook,Symbol,Wingdings,Webdings,Segoe UI Symbol,"
    "Microsoft YaHei,MS Gothic,MS Mincho,Malgun Gothic,Leelawadee,Nirmala UI,SimSun,NSimSun,SimHei,KaiTi,FangSong,"
    "DengXian,MingLiU,PMingLiU,Microsoft JhengHei,MS PMincho,MS PGothic,Meiryo,Yu Gothic,Yu Mincho,Batang,Gulim,Dotum,"
    "Arabic Typesetting,Simplified Arabic,Traditional Arabic,David,Miriam,Narkisim,FrankRuehl,Ebrima,Sylfaen,"
    "Kruti Dev 010,DevLys 010";

// Names of their own for widely known families, and fonts that have nothing but signs. By how they begin, in lower
// case.
constexpr struct {
    std::string_view start, family;
} kBeginnings[] = {{"times", kSerif},     {"helvetica", kSans}, {"courier", kFixed},   {"arialmt", kSans},
                   {"nimbusrom", kSerif}, {"nimbussan", kSans}, {"nimbusmon", kFixed}, {"computermodern", kSerif},
                   {"cmsy", kSerif},      {"cmex", kSerif},     {"lmmath", kSerif}};

// TeX's fonts have short names for their looks as well: "CMBXTI10", "SFSX1200".
constexpr struct {
    std::string_view start, family;
    bool isBold, isItalic;
} kTexFonts[] = {{"cmbxti", kSerif, true, true}, {"cmbxsl", kSerif, true, true},  {"cmmib", kSerif, true, true},
                 {"cmssbx", kSans, true, false}, {"cmssdc", kSans, true, false},  {"cmssi", kSans, false, true},
                 {"cmss", kSans, false, false},  {"cmbsy", kSerif, true, false},  {"cmbx", kSerif, true, false},
                 {"cmb1", kSerif, true, false},  {"cmti", kSerif, false, true},   {"cmsltt", kFixed, false, true},
                 {"cmsl", kSerif, false, true},  {"cmmi", kSerif, false, true},   {"cmitt", kFixed, false, true},
                 {"cmtt", kFixed, false, false}, {"cmcsc", kSerif, false, false}, {"cmr", kSerif, false, false},
                 {"sfbi", kSerif, true, true},   {"sfbl", kSerif, true, true},    {"sfbx", kSerif, true, false},
                 {"sfrb", kSerif, true, false},  {"sfsx", kSans, true, false},    {"sfso", kSans, true, true},
                 {"sfss", kSans, false, false},  {"sfsi", kSans, false, true},    {"sfti", kSerif, false, true},
                 {"sfsl", kSerif, false, true},  {"sftt", kFixed, false, false},  {"sfit", kFixed, false, true},
                 {"sfst", kFixed, false, true},  {"sfcc", kSerif, false, false},  {"sfrm", kSerif, false, false}};

// What stands behind the family's name.
constexpr std::string_view kStyles[] = {"bolditalic", "boldoblique", "italic", "oblique", "bold",         "regular",
                                        "roman",      "medium",      "book",   "light",   "semibold",     "demibold",
                                        "regu",       "medi",        "ital",   "obli",    "black",        "heavy",
                                        "psmt",       "mt",          "ps",     "normal",  "regularitalic"};

std::string Joined(std::string_view name) {
    std::string joined = base::ToLowerAscii(name);
    std::erase_if(joined, [](char c) { return c == ' ' || c == '-' || c == '_'; });
    return joined;
}

const std::unordered_map<std::string, std::string>& KnownFamilies() {
    static const auto known = [] {
        std::unordered_map<std::string, std::string> families;
        for (std::string_view rest = kFamilies; !rest.empty();) {
            const std::string_view family = rest.substr(0, rest.find(','));
            families.emplace(Joined(family), family);
            rest.remove_prefix(std::min(family.size() + 1, rest.size()));
        }
        for (const base::FontFile& font : base::ListSystemFonts()) families.emplace(Joined(font.family), font.family);
        return families;
    }();
    return known;
}

}  // namespace

FontFamilyLook FamilyOfFont(const PageFont& font) {
    const FontDescription& description = font.Description();
    FontFamilyLook look{{}, description.substituteStyle.bold, description.substituteStyle.italic, {}};
    std::string_view name = description.baseName;
    const std::string lower = Joined(name);
    // Some programs mark their plain fonts as bold. Even half-bold letters have thicker stems.
    constexpr double kThickestPlain = 0.103;
    if (look.isBold && !ContainsIgnoreCase(lower, {"bold", "black", "heavy", "demi"})) {
        const double stem = font.LookOfLetters().stem;
        look.isBold = stem == 0 || stem > kThickestPlain;
    }
    look.isBold |= lower.ends_with("medi") || lower.find("mediital") != std::string::npos ||
                   lower.find("semibold") != std::string::npos || lower.find("demi") != std::string::npos;
    look.isItalic |= lower.ends_with("ital") || lower.ends_with("obli");
    const auto found = [&](std::string_view family) {
        // DejaVu's condensed letters, which many invoices have, are as wide as those of Arial.
        if (family == kSans && !lower.starts_with("dejavu") && ContainsIgnoreCase(lower, {"condensed", "narrow"}))
            family = "Arial Narrow";
        look.family = base::DecodeUtf8(family);
        return look;
    };
    const auto& known = KnownFamilies();
    for (std::string_view family = name; !family.empty();) {
        if (const auto place = known.find(Joined(family)); place != known.end()) return found(place->second);
        // One ending after the other: "TimesNewRomanPS-BoldMT".
        const std::string rest = base::ToLowerAscii(family);
        const auto ending = std::ranges::find_if(kStyles, [&](auto style) { return rest.ends_with(style); });
        if (ending == std::end(kStyles)) break;
        family.remove_suffix(ending->size());
        while (!family.empty() && std::string_view("-, ").find(family.back()) != std::string_view::npos)
            family.remove_suffix(1);
        if (!family.empty()) name = family;
    }
    // Behind the first hyphen fonts name their looks, which may be others than those: "NotoSansCJKjp-Regular-VKana".
    const std::string_view first = std::string_view(description.baseName).substr(0, description.baseName.find('-'));
    if (const auto place = known.find(Joined(first)); place != known.end()) return found(place->second);
    for (const auto& row : kBeginnings) {
        if (lower.starts_with(row.start)) return found(row.family);
    }
    for (const auto& row : kTexFonts) {
        // Their sizes follow.
        if (!lower.starts_with(row.start) || lower.find_first_of("0123456789") == lower.npos) continue;
        look.isBold = row.isBold;
        look.isItalic = row.isItalic;
        return found(row.family);
    }
    look.standsFor = description.baseName;
    const PageFont::LetterLook& letters = font.LookOfLetters();
    look.isBold |= letters.isBold.value_or(false);
    if (letters.isFixedPitch) return found(kFixed);
    // Only who has the font can read its text.
    if (!name.empty() && !AreLatin(font)) return found(name);
    if (ContainsIgnoreCase(lower, {"script", "handwrit", "bradleyhand", "patrickhand", "brush", "chancery", "corsiva",
                                   "calligra", "caveat", "vibes", "pacifico"}))
        return found(kHand);
    if (letters.hasSerifs) return found(*letters.hasSerifs ? kSerif : kSans);
    return found(description.substituteStyle.family);
}

bool IsFixedWidth(std::u16string_view family) {
    constexpr std::u16string_view kNames[] = {u"Courier", u"Mono", u"Consol", u"Typewriter", u"Code", u"Terminal"};
    return std::ranges::any_of(kNames, [&](std::u16string_view name) { return family.find(name) != family.npos; });
}

char16_t MeaningOfSign(SignFont font, char16_t unit) {
    // Some programs give the signs of Wingdings and Dingbats as the letters that stand at their codes.
    constexpr char16_t kMiddleDot = 0xB7;
    const bool isWingding = font == SignFont::Wingdings, isDingbat = font == SignFont::Dingbats;
    // Others count them from "!" on.
    const bool isLetter =
        (isWingding || isDingbat) && unit > (isDingbat ? u'0' : u' ') && unit <= 0xFF && unit != kMiddleDot;
    if (!isLetter && (unit < 0xF020 || unit > 0xF0FF)) return unit;
    const auto code = static_cast<uint8_t>(unit);
    const char32_t meant = isWingding  ? WingdingToUnicode(code)
                           : isDingbat ? DingbatToUnicode(NamesOfEncoding(NamedEncoding::ZapfDingbats)[code])
                                       : GlyphNameToUnicode(NamesOfEncoding(NamedEncoding::Symbol)[code]);
    return meant > 0 && meant < 0x10000 ? static_cast<char16_t>(meant) : unit;
}

char16_t MeaningOfSign(const FontDescription& font, char16_t unit) {
    // What the font of LibreOffice's formulas has at the codes from kFirst on; 0 for none.
    constexpr char16_t kFirst = 0xE080;
    constexpr char16_t kFormulaSigns[] = {
        0x2030, 0x23DF, 0x23DE, u'+',  u'<',   u'>',   0x2264, 0x2265, 0,     0x2208, u'f',   0x2026, 0x2192, 0x221A,
        0x221A, 0x221A, 0x2016, 0x2C6, 0x2C7,  0x2D8,  0xB4,   u'`',   0x2DC, 0xAF,   0x2192, 0,      0,      0x20DB,
        0,      0,      u'(',   u')',  0x2221, 0x2259, 0,      0,      0,     0x237,  0x2032, u'|',   u'/',   u'\\',
        0x2751, u'|',   0x393,  0x394, 0x398,  0x39B,  0x39E,  0x3A0,  0x3A3, 0x3A5,  0x3A6,  0x3A8,  0x3A9,  0x3B1,
        0x3B2,  0x3B3,  0x3B4,  0x3B5, 0x3B6,  0x3B7,  0x3B8,  0x3B9,  0x3BA, 0x3BB,  0x3BC,  0x3BD,  0x3BE,  0x3BF,
        0x3C0,  0x3C1,  0x3C3,  0x3C4, 0x3C5,  0x3C6,  0x3C7,  0x3C8,  0x3C9, 0x3B5};
    static_assert(std::size(kFormulaSigns) == 0xE0D0 - kFirst);
    if (unit >= kFirst && unit < kFirst + std::size(kFormulaSigns)) {
        const char16_t meant = kFormulaSigns[unit - kFirst];
        return meant != 0 && font.baseName.find("OpenSymbol") != std::string::npos ? meant : unit;
    }
    // Some fonts without a known set of signs stand for two, with the same codes. These are arrows, marks of items,
    // boxes to tick, ticks and a smile in one, which word processors put there for what people type. In the other they
    // are hardly ever used.
    constexpr std::u16string_view kOfWingdings =
        u"\uF04A\uF0A7\uF0A8\uF0D8\uF0DF\uF0E0\uF0E7\uF0E8\uF0F3\uF0FB\uF0FC\uF0FD\uF0FE";
    const bool isWingding = font.signs == SignFont::None && kOfWingdings.find(unit) != kOfWingdings.npos;
    return MeaningOfSign(isWingding ? SignFont::Wingdings : font.signs, unit);
}

}  // namespace tavro
