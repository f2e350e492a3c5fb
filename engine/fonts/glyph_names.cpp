/*
 * Translates between glyph names and text in both directions. The list of names is parsed once, on
 * first use, into two maps whose views point into the list's own text. On the way to text, a
 * suffix is cut off, the rest is split at "_", and the parts are looked up or read as "uni" and
 * "u" codes. The way back asks the other map and builds such a code where that has no name.
 */
#include "engine/fonts/glyph_names.h"

#include <charconv>
#include <optional>
#include <unordered_map>

#include "engine/fonts/glyph_list.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

struct GlyphList {
    std::unordered_map<std::string_view, std::string_view> charactersOf;  // as they are written in the list
    std::unordered_map<char32_t, std::string_view> nameOf;
};

// Drops the one separator that it stops at; without any it takes all that is left, so loops over
// the text come to an end.
std::string_view TakeUpTo(std::string_view& text, std::string_view separators) {
    const size_t end = text.find_first_of(separators);
    const std::string_view part = text.substr(0, end);
    text.remove_prefix(end == std::string_view::npos ? text.size() : end + 1);
    return part;
}

// A whole number of hexadecimal digits that is a character.
std::optional<char32_t> ParseCharacter(std::string_view digits) {
    uint32_t value = 0;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), value, 16);
    const bool isSurrogate = value >= 0xD800 && value <= 0xDFFF;
    // Digits must fill the whole part, so a sequence such as "0041+0042" is refused here.
    if (error != std::errc() || end != digits.data() + digits.size() || isSurrogate) return std::nullopt;
    return value > 0 && value <= 0x10FFFF ? std::optional<char32_t>(value) : std::nullopt;
}

const GlyphList& List() {
    static const GlyphList list = [] {
        GlyphList read;
        std::string_view rest = kGlyphList;
        while (!rest.empty()) {
            const std::string_view name = TakeUpTo(rest, " \n");
            if (name.empty()) continue;
            const std::string_view characters = TakeUpTo(rest, " \n");
            read.charactersOf.emplace(name, characters);
            // Sequences get no way back. Where names share a character, emplace keeps the one that
            // comes first in the list.
            if (const auto single = ParseCharacter(characters)) read.nameOf.emplace(*single, name);
        }
        return read;
    }();
    return list;
}

// A name without "_" and suffix.
std::u16string TextOfPart(std::string_view name) {
    std::u16string text;
    const auto& characters = List().charactersOf;
    if (const auto found = characters.find(name); found != characters.end()) {
        for (std::string_view rest = found->second; !rest.empty();) {
            base::AppendCodePoint(text, *ParseCharacter(TakeUpTo(rest, "+")));
        }
        return text;
    }
    // Groups of four digits after "uni" make the length 3 more than a multiple of 4: "uni00410042"
    // has 11 and gives "AB". One bad group empties the whole part.
    if (name.starts_with("uni") && name.size() >= 7 && name.size() % 4 == 3) {
        for (size_t i = 3; i < name.size(); i += 4) {
            const auto character = ParseCharacter(name.substr(i, 4));
            if (!character) return {};
            base::AppendCodePoint(text, *character);
        }
    } else if (name.starts_with('u') && name.size() >= 5 && name.size() <= 7) {
        if (const auto character = ParseCharacter(name.substr(1))) base::AppendCodePoint(text, *character);
    }
    return text;
}

}  // namespace

std::u16string GlyphNameToText(std::string_view name) {
    // The search starts at 1, so that the dot in front of ".notdef" doesn't leave an empty name.
    if (const size_t dot = name.find('.', 1); dot != std::string_view::npos) name = name.substr(0, dot);
    std::u16string text;
    while (!name.empty()) text += TextOfPart(TakeUpTo(name, "_"));
    return text;
}

// 0 unless the name stands for exactly one character: "f_i" gives two, hence 0.
uint32_t GlyphNameToUnicode(std::string_view name) {
    const std::u16string text = GlyphNameToText(name);
    size_t position = 0;
    const uint32_t first = text.empty() ? 0 : base::NextCodePoint(text, position);
    return position == text.size() ? first : 0;
}

std::string UnicodeToGlyphName(char32_t character) {
    const auto& names = List().nameOf;
    if (const auto found = names.find(character); found != names.end()) return std::string(found->second);
    char digits[8];
    char* const end = std::to_chars(digits, digits + sizeof digits, static_cast<uint32_t>(character), 16).ptr;
    std::string name(digits, end);
    for (char& c : name) c = c >= 'a' ? static_cast<char>(c - 32) : c;
    // U+001E becomes "uni001E" and U+1F600 "u1F600"; padding is for codes of at most four digits,
    // so the count of zeros can't go below 0.
    return character > 0xFFFF ? "u" + name : "uni" + std::string(4 - name.size(), '0') + name;
}

}  // namespace tavro
