/*
 * Turns the glyph names of fonts into Unicode text. A name loses its suffix and is split at "_";
 * each part is looked up in the packed list, then read as hexadecimal behind "uni" or "u", then
 * tried as a formula sign, and the first form that matches decides. Lookups share one hash table,
 * built on first use and only read afterwards. A part that can't be resolved adds nothing, so
 * failure shows as empty text or 0.
 */
#include "engine/fonts/encoding/glyph_names.h"

#include <algorithm>
#include <charconv>
#include <iterator>
#include <optional>
#include <utility>

#include "engine/fonts/encoding/glyph_list.h"
#include "platform/base/text.h"
#include "platform/base/text_fields.h"

namespace tavro {
namespace {

// A whole number of hexadecimal digits that is a character.
std::optional<char32_t> ParseCharacter(std::string_view digits) {
    uint32_t value = 0;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), value, 16);
    const bool isSurrogate = value >= 0xD800 && value <= 0xDFFF;
    // from_chars stops quietly at the first bad digit, so "12G4" would pass as 0x12 without the
    // test of `end`. Empty and overflowing input set `error`.
    if (error != std::errc() || end != digits.data() + digits.size() || isSurrogate) return std::nullopt;
    return value > 0 && value <= 0x10FFFF ? std::optional<char32_t>(value) : std::nullopt;
}

// The word of the list that begins at `text`, which then stands behind it.
std::string_view TakeWord(const char*& text) {
    const char* const start = text;
    while (*text > ' ') ++text;
    const std::string_view word(start, text);
    // Steps over one separator but never over the final zero, so words must be parted by exactly
    // one character or names and values would get out of step.
    if (*text) ++text;
    return word;
}

template <class Visit>
void ForEachListedName(Visit&& visit) {
    for (const char* rest = kGlyphList + 1; *rest;) {
        // Taken in its own statement because the order in which arguments are evaluated isn't
        // fixed.
        const std::string_view name = TakeWord(rest);
        visit(name, TakeWord(rest));
    }
}

// Nearly every page needs it, so it is made without allocating: a hash table of places in the list.
class NameIndex {
  public:
    NameIndex() {
        ForEachListedName([this](std::string_view name, std::string_view) {
            size_t slot = FirstSlot(name);
            while (places_[slot]) slot = (slot + 1) % kSlots;
            // An offset is never 0, since the walk starts at the list's second character; so 0 can
            // mark a free slot.
            places_[slot] = static_cast<uint32_t>(name.data() - kGlyphList);
        });
    }
    // The characters of a glyph's name as they are written in the list; empty for an unknown name.
    std::string_view CharactersOf(std::string_view name) const {
        for (size_t slot = FirstSlot(name); places_[slot]; slot = (slot + 1) % kSlots) {
            const char* listed = kGlyphList + places_[slot];
            // The comparison moves `listed` past the name, so the second call reads its
            // characters.
            if (TakeWord(listed) == name) return TakeWord(listed);
        }
        return {};
    }

  private:
    // Must stay above the number of names: both probing loops end only at a free slot.
    static constexpr size_t kSlots = 8192;  // about twice as many as there are names
    static size_t FirstSlot(std::string_view name) { return std::hash<std::string_view>()(name) % kSlots; }

    uint32_t places_[kSlots] = {};
};

// Signs of formulas that the list doesn't have. Fonts of TeX name the size behind them: "summationdisplay",
// "parenleftBigg".
char16_t SignOfFormula(std::string_view name) {
    constexpr std::string_view kSizes[] = {"Bigg", "bigg", "Big", "big", "text", "display", "wider", "widest", "wide"};
    constexpr std::pair<std::string_view, char16_t> kSigns[] = {
        {"parenleft", u'('},         {"parenright", u')'},     {"bracketleft", u'['},    {"bracketright", u']'},
        {"braceleft", u'{'},         {"braceright", u'}'},     {"slash", u'/'},          {"backslash", u'\\'},
        {"floorleft", 0x230A},       {"floorright", 0x230B},   {"ceilingleft", 0x2308},  {"ceilingright", 0x2309},
        {"angbracketleft", 0x27E8},  {"summation", 0x2211},    {"product", 0x220F},      {"coproduct", 0x2210},
        {"angbracketright", 0x27E9}, {"integral", 0x222B},     {"contintegral", 0x222E}, {"union", 0x22C3},
        {"intersection", 0x22C2},    {"unionsq", 0x2A06},      {"unionmulti", 0x2A04},   {"logicaland", 0x22C0},
        {"logicalor", 0x22C1},       {"circledot", 0x2A00},    {"circleplus", 0x2A01},   {"circlemultiply", 0x2A02},
        {"radical", 0x221A},         {"hat", 0x2C6},           {"tilde", 0x2DC},         {"vextendsingle", u'|'},
        {"vextenddouble", 0x2016},   {"negationslash", 0x338}, {"lessmuch", 0x226A},     {"greatermuch", 0x226B},
        {"similarequal", 0x2243},    {"owner", 0x220B},        {"latticetop", 0x22A4}};
    // At most one size is taken off: "radicalBig" becomes "radical", which gives U+221A.
    for (const std::string_view size : kSizes) {
        if (!name.ends_with(size)) continue;
        name.remove_suffix(size.size());
        break;
    }
    const auto* const sign = std::ranges::find(kSigns, name, &std::pair<std::string_view, char16_t>::first);
    return sign == std::end(kSigns) ? u'\0' : sign->second;
}

// A name without "_" and suffix.
std::u16string TextOfPart(std::string_view name) {
    std::u16string text;
    static const NameIndex index;
    // Asked first, because "uacute" would otherwise be taken for "u" with digits and give nothing.
    // The characters are dereferenced unchecked, so those in the list must be valid.
    if (std::string_view listed = index.CharactersOf(name); !listed.empty()) {
        while (!listed.empty()) base::AppendCodePoint(text, *ParseCharacter(base::TakeUpTo(listed, "+")));
        return text;
    }
    // Groups of four digits: "uni00410042" has 11 characters, 11 % 4 is 3, and it gives "AB". One
    // bad group discards the whole part.
    if (name.starts_with("uni") && name.size() >= 7 && name.size() % 4 == 3) {
        for (size_t i = 3; i < name.size(); i += 4) {
            const auto character = ParseCharacter(name.substr(i, 4));
            if (!character) return {};
            base::AppendCodePoint(text, *character);
        }
    } else if (name.starts_with('u') && name.size() >= 5 && name.size() <= 7) {
        if (const auto character = ParseCharacter(name.substr(1))) base::AppendCodePoint(text, *character);
    } else if (const char16_t sign = SignOfFormula(name)) {
        text = sign;
    }
    return text;
}

}  // namespace

std::u16string GlyphNameToText(std::string_view name) {
    // The search starts at 1, so the leading dot of ".notdef" isn't taken for a suffix. The cut
    // comes before the split: "f_i.alt" gives "fi".
    if (const size_t dot = name.find('.', 1); dot != std::string_view::npos) name = name.substr(0, dot);
    std::u16string text;
    while (!name.empty()) text += TextOfPart(base::TakeUpTo(name, "_"));
    return text;
}

// Gives 0 unless the text is exactly one code point: "f_i" gives 0, while "u1F600" gives 0x1F600
// although it fills two UTF-16 units.
uint32_t GlyphNameToUnicode(std::string_view name) {
    const std::u16string text = GlyphNameToText(name);
    size_t position = 0;
    const uint32_t first = text.empty() ? 0 : base::NextCodePoint(text, position);
    return position == text.size() ? first : 0;
}

}  // namespace tavro
