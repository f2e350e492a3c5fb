#include "engine/content/reading/characters.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/data/packed_data.h"
#include "platform/base/text.h"

namespace tavro {

namespace {

constexpr std::pair<std::string_view, BidiClass> kBidiClasses[] = {
    {"L", BidiClass::LeftToRight},      {"R", BidiClass::RightToLeft}, {"AL", BidiClass::RightToLeft},
    {"EN", BidiClass::Digit},           {"AN", BidiClass::Digit},      {"ES", BidiClass::NumberSeparator},
    {"CS", BidiClass::NumberSeparator}, {"ET", BidiClass::NumberSign}, {"NSM", BidiClass::Mark},
};

constexpr std::pair<char16_t, char16_t> kAccents[] = {
    {u'^', 0x302},  {u'`', 0x300},  {u'~', 0x303},  {0x0A8, 0x308}, {0x0AF, 0x304}, {0x0B4, 0x301},
    {0x0B8, 0x327}, {0x2C6, 0x302}, {0x2C7, 0x30C}, {0x2C9, 0x304}, {0x2CA, 0x301}, {0x2CB, 0x300},
    {0x2D8, 0x306}, {0x2D9, 0x307}, {0x2DA, 0x30A}, {0x2DB, 0x328}, {0x2DC, 0x303}, {0x2DD, 0x30B},
};

std::string_view NextField(std::string_view& text, char separator) {
    const std::string_view field = text.substr(0, text.find(separator));
    text.remove_prefix(std::min(field.size() + 1, text.size()));
    return field;
}

char32_t HexNumber(std::string_view text) {
    uint32_t value = 0;
    std::from_chars(text.data(), text.data() + text.size(), value, 16);
    return value;
}

bool IsCombiningMark(char16_t unit) {
    return unit >= 0x300 && unit < 0x370;
}

class CharacterData {
  public:
    static const CharacterData& Get() {
        static const CharacterData data(PackedFile("unicode/UnicodeData"));
        return data;
    }

    std::vector<BidiClass> classes = std::vector(0x20000, BidiClass::LeftToRight);
    std::unordered_map<char32_t, std::u16string> decompositions;
    std::unordered_map<std::u16string, char16_t> compositions;  // of a letter and a combining mark

  private:
    // A line is "code;name;category;combining class;bidi class;decomposition;...".
    explicit CharacterData(std::string_view lines) {
        while (!lines.empty()) {
            std::string_view line = NextField(lines, '\n');
            std::array<std::string_view, 6> fields;
            for (std::string_view& field : fields) field = NextField(line, ';');
            const char32_t character = HexNumber(fields[0]);
            const auto known = std::ranges::find(kBidiClasses, fields[4], [](const auto& row) { return row.first; });
            if (character < classes.size()) {
                classes[character] = known == std::end(kBidiClasses) ? BidiClass::Neutral : known->second;
            }
            const bool isCanonical = !fields[5].starts_with('<');
            while (!fields[5].empty()) {
                const char32_t part = HexNumber(NextField(fields[5], ' '));  // 0 for a tag such as "<compat>"
                if (part) base::AppendCodePoint(decompositions[character], part);
            }
            const auto parts = decompositions.find(character);
            if (isCanonical && parts != decompositions.end() && parts->second.size() == 2 &&
                IsCombiningMark(parts->second[1]) && character < 0x10000)
                compositions.emplace(parts->second, static_cast<char16_t>(character));
        }
        for (auto& [character, parts] : decompositions) parts = Expanded(parts);
    }

    std::u16string Expanded(std::u16string_view text) const {
        std::u16string result;
        for (size_t at = 0; at < text.size();) {
            const char32_t character = base::NextCodePoint(text, at);
            const auto parts = decompositions.find(character);
            if (parts == decompositions.end()) {
                base::AppendCodePoint(result, character);
            } else {
                result += Expanded(parts->second);
            }
        }
        return result;
    }
};

}  // namespace

BidiClass BidiClassOf(char32_t character) {
    const std::vector<BidiClass>& classes = CharacterData::Get().classes;
    return character < classes.size() ? classes[character] : BidiClass::LeftToRight;
}

std::u16string_view Decomposition(char32_t character) {
    if (character < 0xA0) return {};
    const auto& decompositions = CharacterData::Get().decompositions;
    const auto found = decompositions.find(character);
    return found == decompositions.end() ? std::u16string_view() : found->second;
}

std::u16string Composed(std::u16string_view text) {
    std::u16string result;
    for (const char16_t unit : text) {
        if (IsCombiningMark(unit) && !result.empty()) {
            const auto& compositions = CharacterData::Get().compositions;
            const auto found = compositions.find({result.back(), unit});
            if (found != compositions.end()) {
                result.back() = found->second;
                continue;
            }
        }
        result += unit;
    }
    return result;
}

void AppendPlain(std::u16string& text, char16_t unit) {
    const bool isForm = (unit >= 0xFB00 && unit < 0xFE00) || (unit >= 0xFE70 && unit < 0xFEFF);
    std::u16string_view letters = isForm ? Decomposition(unit) : u"";
    if (letters.empty()) {
        text += unit;
        return;
    }
    if (letters.size() > 1 && letters[0] == u' ') letters.remove_prefix(1);  // a mark that stands by itself
    text += letters;
}

char16_t CombiningAccent(char16_t unit) {
    if (unit > 0x2DD || (unit < 0xA8 && unit != u'^' && unit != u'`' && unit != u'~')) return 0;
    const auto found = std::ranges::find(kAccents, unit, [](const auto& row) { return row.first; });
    return found == std::end(kAccents) ? u'\0' : found->second;
}

}  // namespace tavro
