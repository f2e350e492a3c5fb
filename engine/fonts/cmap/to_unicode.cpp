#include "engine/fonts/cmap/to_unicode.h"

#include <algorithm>

#include "engine/data/predefined_cmaps.h"
#include "engine/fonts/cmap/cmap_text.h"
#include "engine/fonts/encoding/glyph_names.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// A font has at most 65,536 codes, and a range may be written again and again.
constexpr size_t kMaxEntries = 1 << 20, kMaxUnits = 4 << 20;

// Besides UTF-16 in brackets, writers give the character's number or the name of its glyph.
bool TakeTarget(CMapSection& section, std::u16string& text) {
    if (section.TakeText(text)) return true;
    if (uint32_t character = 0; section.TakeNumber(character)) {
        if (character <= 0x10FFFF) base::AppendCodePoint(text, character);
        return true;
    }
    std::string_view name;
    if (!section.TakeName(name)) return false;
    text = GlyphNameToText(name);
    return true;
}

// Some writers tell all the blanks or hyphens that a glyph may stand for. It is one of them.
std::u16string_view OneOfAlike(std::u16string_view text) {
    for (const std::u16string_view alike : {u" \t\r\n\u00A0", u"-\u00AD\u2010\u2011"}) {
        const bool differ = text.find_first_not_of(text.substr(0, 1)) != text.npos;  // "--" may be a glyph
        if (differ && text.find_first_not_of(alike) == text.npos) return alike.substr(0, 1);
    }
    return text;
}

}  // namespace

bool ToUnicodeMap::IsFull() const {
    return entries_.size() >= kMaxEntries || texts_.size() >= kMaxUnits;
}

void ToUnicodeMap::Add(uint32_t code, std::u16string_view text) {
    if (IsFull()) return;
    text = OneOfAlike(text);
    entries_.push_back({code, static_cast<uint32_t>(texts_.size()), static_cast<uint32_t>(text.size())});
    texts_ += text;
    // Some give the blank between two words as a tab, and the one that ends a paragraph as a line feed.
    const auto isBlank = [](char16_t unit) { return unit == u'\t' || unit == u'\n'; };
    std::replace_if(texts_.end() - static_cast<ptrdiff_t>(text.size()), texts_.end(), isBlank, u' ');
}

void ToUnicodeMap::AddRange(uint32_t low, uint32_t high, std::u16string text) {
    if (high < low || high - low >= 0x10000 || text.empty()) return;
    for (uint32_t step = 0; step <= high - low && !IsFull(); ++step, ++text.back()) {
        Add(low + step, text);
    }
}

// Of several entries for one code the last one counts.
void ToUnicodeMap::Sort() {
    std::stable_sort(entries_.begin(), entries_.end(), [](auto& a, auto& b) { return a.code < b.code; });
    const auto kept =
        std::unique(entries_.rbegin(), entries_.rend(), [](auto& a, auto& b) { return a.code == b.code; });
    entries_.erase(entries_.begin(), kept.base());
    entries_.shrink_to_fit();
}

// Collections tell shapes of one character apart by a variation selector. In text it would only hide the character from
// a search.
void ToUnicodeMap::DropVariationSelectors() {
    for (Entry& entry : entries_) {
        const std::u16string_view text = TextOf(entry);
        const bool isShort = text.size() > 1 && text.back() >= 0xFE00 && text.back() <= 0xFE0F;
        const bool isLong = text.size() > 2 && text[text.size() - 2] == 0xDB40 && text.back() >= 0xDD00;
        entry.length -= isLong ? 2 : isShort ? 1 : 0;
    }
}

std::u16string_view ToUnicodeMap::Text(uint32_t code) const {
    const auto found = std::lower_bound(entries_.begin(), entries_.end(), code,
                                        [](const Entry& entry, uint32_t value) { return entry.code < value; });
    return found != entries_.end() && found->code == code ? TextOf(*found) : std::u16string_view();
}

int32_t ToUnicodeMap::Lookup(uint32_t code) const {
    const std::u16string_view text = Text(code);
    size_t position = 0;
    return text.empty() ? -1 : static_cast<int32_t>(base::NextCodePoint(text, position));
}

std::vector<uint32_t> ToUnicodeMap::CodesOf(std::u16string_view text) const {
    std::vector<uint32_t> codes;
    for (const Entry& entry : entries_) {
        if (TextOf(entry) == text) codes.push_back(entry.code);
    }
    return codes;
}

void ToUnicodeMap::Replace(uint32_t code, std::u16string_view text) {
    const auto found = std::ranges::lower_bound(entries_, code, {}, &Entry::code);
    if (text.empty() || found == entries_.end() || found->code != code) return;
    *found = {code, static_cast<uint32_t>(texts_.size()), static_cast<uint32_t>(text.size())};
    texts_ += text;
}

void ToUnicodeMap::ParseBfSections(std::string_view text, const std::string& kind) {
    uint32_t low = 0, high = 0;
    int ignored = 0;
    std::u16string target;
    ForEachCMapSection(text, kind + "char", [&](CMapSection& section) {
        while (section.TakeHex(low, ignored) && TakeTarget(section, target)) Add(low, target);
    });
    ForEachCMapSection(text, kind + "range", [&](CMapSection& section) {
        while (section.TakeHex(low, ignored) && section.TakeHex(high, ignored)) {
            if (section.Take('[')) {
                for (uint32_t code = low; TakeTarget(section, target); ++code) Add(code, target);
                section.Take(']');
            } else if (TakeTarget(section, target)) {
                AddRange(low, high, target);
            } else {
                break;
            }
        }
    });
}

ToUnicodeMap ParseToUnicodeText(std::string_view text) {
    ToUnicodeMap map;
    // Some writers use the sections of an encoding here.
    map.ParseBfSections(text, "cid");
    map.ParseBfSections(text, "bf");
    map.Sort();
    return map;
}

std::shared_ptr<const ToUnicodeMap> LoadToUnicodeCMap(std::string_view ordering) {
    static SharedByName<ToUnicodeMap> loaded;
    return loaded.Get(ordering, [&]() -> std::shared_ptr<const ToUnicodeMap> {
        const std::string_view text = LoadPredefinedCMapText("Adobe-" + std::string(ordering) + "-UCS2");
        if (text.empty()) return nullptr;
        auto map = std::make_shared<ToUnicodeMap>(ParseToUnicodeText(text));
        map->DropVariationSelectors();
        return map;
    });
}

}  // namespace tavro
