/*
 * Finds a pattern in text after bringing both into one plain form. PrepareForSearch rewrites
 * characters, folds blanks and joins words that a line end splits; the constructor puts the
 * pattern through it too. Find takes text prepared that way, with its case untouched, and returns
 * a range in it, which the origins lead back to the source. A soft hyphen that stays in prepared
 * text is one that the pattern may have or lack.
 */
#include "engine/content/text_search.h"

#include <algorithm>

#include "platform/base/text.h"

namespace tavro {

namespace {

constexpr char16_t kSoftHyphen = 0x00AD;

struct Replacement {
    char16_t first, last;
    std::u16string_view text;
};
constexpr Replacement kReplacements[] = {
    {0x2010, 0x2015, u"-"},  {0x2018, 0x201B, u"'"},   {0x201C, 0x201F, u"\""},  {0x2032, 0x2032, u"'"},
    {0x2033, 0x2033, u"\""}, {0x2212, 0x2212, u"-"},   {0xFB00, 0xFB00, u"ff"},  {0xFB01, 0xFB01, u"fi"},
    {0xFB02, 0xFB02, u"fl"}, {0xFB03, 0xFB03, u"ffi"}, {0xFB04, 0xFB04, u"ffl"}, {0xFB05, 0xFB06, u"st"},
    {0x200B, 0x200F, u""},   {0x202A, 0x202E, u""},    {0x2060, 0x2064, u""},    {0xFEFF, 0xFEFF, u""},
};

// Null leaves the unit as it is, while a row with an empty text drops it. The table starts at
// 0x200B, so a row added below 0x2000 would not be reached.
const Replacement* ReplacementFor(char16_t unit) {
    if (unit < 0x2000) return nullptr;
    for (const Replacement& row : kReplacements) {
        if (unit >= row.first && unit <= row.last) return &row;
    }
    return nullptr;
}

bool IsBlank(char16_t unit) {
    return unit <= u' ' || unit == 0x00A0 || (unit >= 0x2000 && unit <= 0x200A) || unit == 0x2028 || unit == 0x2029 ||
           unit == 0x202F || unit == 0x205F || unit == 0x3000;
}

// Scripts that are written without spaces.
bool IsIdeographic(char16_t unit) {
    return (unit >= 0x2E80 && unit < 0xA4D0) || (unit >= 0xF900 && unit < 0xFB00) || (unit >= 0xFF00 && unit < 0xFFA0);
}

// With the soft hyphen as part of a word, a whole-word search for "exam" does not stop at the
// first half of a split "example". Ideographs do not count, as no blank sets their words apart.
bool IsWordUnit(char16_t unit) {
    return unit == kSoftHyphen || (base::IsLetterOrDigit(unit) && !IsIdeographic(unit));
}

// Folding leaves digits alone too, so they are ruled out by hand: a number range split behind its
// hyphen keeps it.
bool IsLowerCase(char16_t unit) {
    return base::IsLetterOrDigit(unit) && !(unit >= u'0' && unit <= u'9') && base::FoldCase(unit) == unit;
}

// Whether the text ends in a hyphen behind a letter.
bool EndsInHyphen(std::u16string_view text) {
    return text.size() >= 2 && text.back() == u'-' && IsWordUnit(text[text.size() - 2]);
}

}  // namespace

// Each unit of the result gets the index in `text` it came from: all letters of a ligature get the
// same one, and a space that of the first blank in its row. `origins` is appended to, so it must
// come in empty to line up with the result.
std::u16string PrepareForSearch(std::u16string_view text, std::vector<uint32_t>* origins) {
    std::u16string result;
    result.reserve(text.size());
    if (origins) origins->reserve(text.size());
    size_t at = 0;
    const auto add = [&](char16_t unit) {
        result += unit;
        if (origins) origins->push_back(static_cast<uint32_t>(at));
    };
    const auto dropLast = [&] {
        result.pop_back();
        if (origins) origins->pop_back();
    };

    while (at < text.size()) {
        const char16_t unit = text[at];
        if (IsBlank(unit)) {
            const size_t next = static_cast<size_t>(
                std::find_if_not(text.begin() + static_cast<ptrdiff_t>(at), text.end(), IsBlank) - text.begin());
            const bool endsLine = text.substr(at, next - at).find(u'\n') != std::u16string_view::npos;
            bool isSpace = true;
            if (endsLine && next < text.size() && !result.empty()) {
                // "exam-" before "ple" becomes one word with a soft hyphen, "Jean-" before "Paul"
                // keeps its hyphen without a space, and "a-" before a bracket keeps both hyphen
                // and space.
                if (EndsInHyphen(result)) {
                    isSpace = !IsWordUnit(text[next]);
                    if (IsLowerCase(text[next])) result.back() = kSoftHyphen;
                } else if (result.back() == kSoftHyphen ||
                           (IsIdeographic(result.back()) && IsIdeographic(text[next]))) {
                    isSpace = false;
                }
            }
            if (isSpace) add(u' ');
            at = next;
            continue;
        }
        if (const Replacement* row = ReplacementFor(unit)) {
            for (char16_t letter : row->text) add(letter);
        } else if (unit > 0xFF00 && unit < 0xFF5F) {
            // 0xFF21 becomes 0x41, the plain "A".
            add(static_cast<char16_t>(unit - 0xFEE0));  // full width
        } else {
            // Only at the end of a line does a soft hyphen show.
            if (!result.empty() && result.back() == kSoftHyphen && at > 0 && text[at - 1] == kSoftHyphen) dropLast();
            add(unit);
        }
        ++at;
    }
    return result;
}

SearchPattern::SearchPattern(std::u16string_view text, const SearchOptions& options)
    : options_(options), pattern_(PrepareForSearch(text)) {
    // MatchEnd skips soft hyphens in the text before it compares, so one left in the pattern could
    // never be met.
    std::erase(pattern_, kSoftHyphen);
    if (!options_.matchCase) std::transform(pattern_.begin(), pattern_.end(), pattern_.begin(), base::FoldCase);
}

// The end of a match that begins at `start`, or 0 for none; a pattern with letters cannot end at
// 0. Soft hyphens are passed over unless the pattern wants a hyphen, for which they then stand:
// both "wellknown" and "well-known" match a text that has a soft hyphen there.
size_t SearchPattern::MatchEnd(std::u16string_view prepared, size_t start) const {
    size_t at = start;
    for (char16_t wanted : pattern_) {
        while (at < prepared.size() && prepared[at] == kSoftHyphen && wanted != u'-') ++at;
        if (at == prepared.size()) return 0;
        const char16_t unit = options_.matchCase ? prepared[at] : base::FoldCase(prepared[at]);
        if (unit != wanted && unit != kSoftHyphen) return 0;
        ++at;
    }
    return at;
}

std::optional<SearchPattern::Match> SearchPattern::Find(std::u16string_view prepared, size_t from) const {
    if (pattern_.empty()) return {};
    for (size_t start = from; start < prepared.size(); ++start) {
        const char16_t unit = options_.matchCase ? prepared[start] : base::FoldCase(prepared[start]);
        if (unit != pattern_.front()) continue;
        const size_t end = MatchEnd(prepared, start);
        if (end == 0) continue;
        // The units on both sides decide, and the ends of the text count as word ends. A match
        // inside a word is passed over, and the search goes on one unit later.
        const bool inWord =
            (start > 0 && IsWordUnit(prepared[start - 1])) || (end < prepared.size() && IsWordUnit(prepared[end]));
        if (!options_.wholeWords || !inWord) return Match{start, end};
    }
    return {};
}

}  // namespace tavro
