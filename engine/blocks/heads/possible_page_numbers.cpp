/*
 * Finds the numbers in a text that may be those of pages, in one walk from left to right. Runs of
 * letters are tried as Roman numbers and kept as the word before what follows; digits with their
 * joining signs are taken or dropped as one. Which numbers may count is settled after the walk,
 * when all letters are known.
 */
#include "engine/blocks/heads/possible_page_numbers.h"

#include <algorithm>
#include <string>
#include <utility>

#include "engine/blocks/sheet/sheet_lines.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

using base::IsDigit, base::IsLetter, base::IsLetterOrDigit;

constexpr int64_t kLargest = 32766;  // that word processors count to

// Looked up with a blank on both sides, so that "p" isn't found within "page". Entries have to be
// folded and one blank apart: two in a row would match the empty word, which stands before the
// first one of a text.
constexpr std::u16string_view kWordsForPages =
    u" page p pg seite s pagina p\u00E1gina p\u00E1g pag side sida sivu strona str strana oldal sayfa leht "
    u"\u7B2C \u0441\u0442\u0440 \u0441\u0442\u0440\u0430\u043D\u0438\u0446\u0430 \u03C3\u03B5\u03BB ";

// The usual spelling in small letters: 14 gives "x", then "iv". Comparing it with what was read
// keeps out others, such as "iiii".
std::u16string RomanNumber(int64_t value) {
    constexpr std::pair<int64_t, std::u16string_view> kParts[] = {
        {1000, u"m"}, {900, u"cm"}, {500, u"d"}, {400, u"cd"}, {100, u"c"}, {90, u"xc"}, {50, u"l"},
        {40, u"xl"},  {10, u"x"},   {9, u"ix"},  {5, u"v"},    {4, u"iv"},  {1, u"i"}};
    std::u16string text;
    for (const auto& [part, letters] : kParts) {
        for (; value >= part; value -= part) text += letters;
    }
    return text;
}

// "13 March 2026", "13. März", "March 13, 2026"
bool IsInDate(std::u16string_view text, size_t start, size_t end) {
    const auto isYear = [&](size_t at) {
        return at + 4 <= text.size() && std::ranges::all_of(text.substr(at, 4), IsDigit) &&
               (text[at] == u'1' || text[at] == u'2') && (at + 4 == text.size() || !IsLetterOrDigit(text[at + 4]));
    };
    constexpr std::u16string_view kBetween = u" .,";
    size_t at = text.find_first_not_of(kBetween, end);
    if (at == text.npos || at == end) return false;
    // In "March 13, 2026" the year follows at once. A number at the very start has no month before
    // it, so "13 2026" is no date.
    if (isYear(at)) return start > 0;
    while (at < text.size() && IsLetter(text[at])) ++at;
    at = text.find_first_not_of(kBetween, at);
    return at != text.npos && !IsLetter(text[at]) && isYear(at);
}

}  // namespace

// InsertNumbers looks for each number behind the one before, so they have to stay in the order of
// the text.
std::vector<PageNumber> PageNumbersIn(std::u16string_view text) {
    constexpr char16_t kLastOfAlphabets = 0x590;  // "第3页" has a number, "Name2" has none
    constexpr std::u16string_view kJoining = u".,:'/-\u2013";
    const auto isInWord = [&](size_t i) { return i < text.size() && text[i] < kLastOfAlphabets && IsLetter(text[i]); };
    std::vector<PageNumber> numbers;
    const auto isPage = [](std::u16string_view word) {
        return kWordsForPages.find(u' ' + base::Folded(word) + u' ') != kWordsForPages.npos;
    };
    std::u16string_view word;  // the last one
    for (size_t i = 0; i < text.size();) {
        if (!IsLetterOrDigit(text[i])) {
            ++i;
            continue;
        }
        const size_t start = i;
        if (!IsDigit(text[i])) {
            while (i < text.size() && IsLetter(text[i])) ++i;
            const std::u16string_view letters = text.substr(start, i - start);
            const int64_t value = RomanValue(letters);
            const bool isSmall = base::IsLowerCase(letters[0]);
            const bool isApart = (i == text.size() || !IsDigit(text[i])) && (start == 0 || !IsDigit(text[start - 1]));
            if (value > 0 && isApart && RomanNumber(value) == base::Folded(letters) &&
                std::ranges::all_of(letters, [&](char16_t unit) { return base::IsLowerCase(unit) == isSmall; }))
                numbers.push_back({start, letters.size(), value,
                                   isSmall ? NumberFormat::SmallRoman : NumberFormat::LargeRoman, isPage(word)});
            word = letters;
            continue;
        }
        // "1.0", "14,092.75" and "2026-03-13" are no page's; "3/12" and "2-15" may be.
        std::vector<PageNumber> parts;
        // At the start of the text the index wraps around, and isInWord finds it out of range.
        bool isOther = isInWord(start - 1), isWhole = true;
        while (true) {
            const size_t first = i;
            int64_t value = 0;
            // Stays at 32767 at most, so a long row of digits can't overflow and is still too
            // large.
            for (; i < text.size() && IsDigit(text[i]); ++i)
                value = std::min(10 * value + (text[i] - u'0'), kLargest + 1);
            isOther |= value > kLargest || (text[first] == u'0' && i > first + 1);
            parts.push_back({first, i - first, value});
            const bool goesOn = i + 1 < text.size() && kJoining.find(text[i]) != kJoining.npos && IsDigit(text[i + 1]);
            if (!goesOn) break;
            isWhole &= text[i] == u'/' || text[i] == u'-' || text[i] == u'\u2013';
            ++i;
        }
        // A word for pages outweighs a date, but not a third part, a dot or a touching letter.
        isOther |= isInWord(i) || parts.size() > 2 || !isWhole || (!isPage(word) && IsInDate(text, start, i));
        if (isOther) continue;
        for (PageNumber& part : parts) {
            part.isPlain = isPage(word);
            numbers.push_back(part);
        }
    }
    // "3 / 12" has no letters, so both may count. "xi" may when alone, but not in "Part xi", which
    // has 6 letters against its 2.
    const size_t letters = static_cast<size_t>(std::ranges::count_if(text, IsLetter));
    for (PageNumber& number : numbers)
        number.mayCount = number.isPlain |= letters == (number.format == NumberFormat::Digits ? 0 : number.length);
    return numbers;
}

}  // namespace tavro
