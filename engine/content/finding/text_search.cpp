/*
 * Brings page text and search words to one plain spelling, then compares them unit by unit.
 * PrepareForSearch serves both sides. The pattern then loses its soft hyphens and, unless case
 * counts, is folded once in the constructor; the prepared text keeps its soft hyphens and capitals
 * and is folded only while it is compared. Matches are therefore indexes into the prepared text,
 * and `origins` leads from there back to the text that was given.
 */
#include "engine/content/finding/text_search.h"

#include <algorithm>

#include "engine/content/reading/characters.h"
#include "platform/base/text.h"

namespace tavro {

namespace {

constexpr char16_t kSoftHyphen = 0x00AD, kSharpS = 0x00DF, kDotlessI = 0x0131, kDotAbove = 0x0307;

// Both ends of the range are included, and an empty text drops the character.
struct Replacement {
    char16_t first, last;
    std::u16string_view text;
};
// Beyond what Unicode says that characters stand for. Vowel signs of Hebrew and Arabic, and the stroke that stretches
// Arabic words, are seldom typed.
constexpr Replacement kReplacements[] = {
    {0x03C2, 0x03C2, u"\u03C3"}, {0x0591, 0x05BD, u""},       {0x05BE, 0x05BE, u"-"}, {0x05BF, 0x05C2, u""},
    {0x05C7, 0x05C7, u""},       {0x0640, 0x0640, u""},       {0x064B, 0x0652, u""},  {0x0670, 0x0670, u""},
    {0x06A9, 0x06A9, u"\u0643"}, {0x06CC, 0x06CC, u"\u064A"}, {0x200B, 0x200F, u""},  {0x2010, 0x2015, u"-"},
    {0x2018, 0x201B, u"'"},      {0x201C, 0x201F, u"\""},     {0x202A, 0x202E, u""},  {0x2032, 0x2032, u"'"},
    {0x2033, 0x2033, u"\""},     {0x2044, 0x2044, u"/"},      {0x2060, 0x2069, u""},  {0x2212, 0x2212, u"-"},
    {0xFE00, 0xFE0F, u""},       {0xFEFF, 0xFEFF, u""},
};

// Appends what is searched for in place of a character.
void AppendPlain(char32_t character, std::u16string& text) {
    // The table goes before the decomposition, and parts of a decomposition come through here
    // again, so its rows hold for them too.
    for (const Replacement& row : kReplacements) {
        if (character >= row.first && character <= row.last) return void(text += row.text);
    }
    const std::u16string decomposed = Decomposition(character);
    std::u16string_view parts = decomposed;
    if (parts.starts_with(u' ') && IsRightToLeft(parts.back())) parts.remove_prefix(1);  // a vowel sign by itself
    // A decomposition that begins with a space is that of an accent standing by itself: U+00B4 is
    // a space and U+0301. Such a character stays as it is, or searches would find a space where
    // the page has none.
    if (parts.empty() || parts[0] == u' ') return base::AppendCodePoint(text, character);
    for (size_t at = 0; at < parts.size();) AppendPlain(base::NextCodePoint(parts, at), text);
}

bool IsAccent(char16_t unit) {
    return (unit >= 0x0300 && unit < 0x0370) || unit == 0x3099 || unit == 0x309A;
}

// Soft hyphens and accents count as inside a word, so neither ends one. Ideographs are left out
// because no spaces part their words; a search for whole words would otherwise reject nearly every
// match among them.
bool IsWordUnit(char16_t unit) {
    return unit == kSoftHyphen || IsAccent(unit) || (base::IsLetterOrDigit(unit) && !IsIdeographic(unit));
}

// A letter as it counts where capitals are small letters. The Turkish I and i are the same, with and without their
// dots.
char16_t WithoutCase(char16_t unit) {
    const char16_t small = base::FoldCase(unit);
    return small == kDotlessI ? u'i' : small;
}

// Whether the text ends in a hyphen behind a letter.
bool EndsInHyphen(std::u16string_view text) {
    return text.size() >= 2 && text.back() == u'-' && IsWordUnit(text[text.size() - 2]);
}

// Whether blanks stand for a space between the text before them and the unit behind them. A hyphen that divides a word
// becomes a soft one.
bool SeparatesWords(std::u16string& before, bool endsLine, char16_t next) {
    // `before` is prepared already, but `next` is still a unit of the source. That is why
    // fullwidth letters are looked for here: they will become Latin letters, which need their
    // space.
    if (before.empty() || next == 0) return true;
    const bool isWideLatin = next > 0xFF00 && next < 0xFF5F && base::IsLetterOrDigit(next);
    if (IsIdeographic(before.back()) || (IsIdeographic(next) && !isWideLatin)) return false;
    // `before` can end in a space already when a character that is dropped stood between two runs
    // of blanks.
    if (!endsLine) return before.back() != u' ';
    if (!EndsInHyphen(before)) return before.back() != kSoftHyphen && before.back() != u' ';
    // "exam-", line end, "ple" becomes "exam", a soft hyphen, "ple". Before a digit the hyphen is
    // kept, so "1990-", line end, "1995" becomes "1990-1995". Neither gets a space; a hyphen
    // before something like a bracket keeps both itself and the space.
    if (IsWordUnit(next) && (next < u'0' || next > u'9')) before.back() = kSoftHyphen;
    return !IsWordUnit(next);
}

}  // namespace

std::u16string PrepareForSearch(std::u16string_view text, std::vector<uint32_t>* origins) {
    std::u16string result;
    result.reserve(text.size());
    for (size_t at = 0; at < text.size();) {
        const auto origin = static_cast<uint32_t>(at);
        if (IsBlank(text[at])) {
            bool endsLine = false;
            for (; at < text.size() && IsBlank(text[at]); ++at) endsLine |= text[at] == u'\n';
            if (SeparatesWords(result, endsLine, at < text.size() ? text[at] : u'\0')) result += u' ';
        } else if (text[at] < 0x80) {
            result += text[at++];
        } else {
            AppendPlain(base::NextCodePoint(text, at), result);
        }
        // All units that came from one character get its index, and a dropped character adds none.
        // `origins` has to come in empty, since entries that it already has are not overwritten.
        if (origins) origins->resize(result.size(), origin);
    }
    return result;
}

SearchPattern::SearchPattern(std::u16string_view text, const SearchOptions& options)
    : options_(options), pattern_(PrepareForSearch(text)) {
    std::erase(pattern_, kSoftHyphen);
    if (options_.matchCase) return;
    std::u16string small;
    for (const char16_t unit : pattern_) {
        if (unit == kDotAbove && small.ends_with(u'i')) continue;
        const char16_t letter = WithoutCase(unit);
        small += letter == kSharpS ? std::u16string_view(u"ss") : std::u16string_view(&letter, 1);
    }
    pattern_ = small;
}

size_t SearchPattern::MatchEnd(std::u16string_view prepared, size_t start) const {
    size_t at = start;
    for (size_t i = 0; i < pattern_.size(); ++i) {
        // A soft hyphen in the text is passed over unless a hyphen is wanted, which it then
        // matches below. So both "coop" and "co-op" find "co", soft hyphen, "op".
        const char16_t wanted = pattern_[i];
        while (at < prepared.size() && prepared[at] == kSoftHyphen && wanted != u'-') ++at;
        if (at == prepared.size()) return 0;
        const char16_t unit = options_.matchCase ? prepared[at] : WithoutCase(prepared[at]);
        ++at;
        if (unit == kSharpS && !options_.matchCase) {
            // One sharp s in the text uses up two units of the pattern, hence the extra step of
            // `i`. A pattern that ends after the first s doesn't match half of the letter.
            if (pattern_.compare(i++, 2, u"ss") != 0) return 0;
        } else if (unit != wanted && unit != kSoftHyphen) {
            return 0;
        }
        if (unit == u'i' && !options_.matchCase && at < prepared.size() && prepared[at] == kDotAbove) ++at;
    }
    return at;
}

std::optional<SearchPattern::Match> SearchPattern::Find(std::u16string_view prepared, size_t from) const {
    if (pattern_.empty()) return {};
    for (size_t start = from; start < prepared.size(); ++start) {
        const char16_t unit = options_.matchCase ? prepared[start] : WithoutCase(prepared[start]);
        // A quick test that spares most calls of MatchEnd. It also keeps a match from beginning on
        // a soft hyphen, which MatchEnd would pass over and count in.
        if (unit != pattern_.front() && (unit != kSharpS || pattern_.front() != u's')) continue;
        const size_t end = MatchEnd(prepared, start);
        // An accent behind the match belongs to its last letter: "cafe" is not found in "café",
        // which is prepared as "cafe" and U+0301.
        if (end == 0 || (end < prepared.size() && IsAccent(prepared[end]))) continue;
        // An end of the match lies in a word when the units on both sides of it are word units, as
        // the t and s are when "cat" is found in "cats".
        const bool inWord = (start > 0 && IsWordUnit(prepared[start - 1]) && IsWordUnit(prepared[start])) ||
                            (end < prepared.size() && IsWordUnit(prepared[end]) && IsWordUnit(prepared[end - 1]));
        if (!options_.wholeWords || !inWord) return Match{start, end};
    }
    return {};
}

}  // namespace tavro
