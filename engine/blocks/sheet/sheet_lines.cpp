#include "engine/blocks/sheet/sheet_lines.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/blocks/sheet/line_break_marks.h"
#include "engine/content/reading/amounts.h"
#include "engine/content/reading/characters.h"
#include "engine/fonts/font_family.h"
#include "platform/base/median.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/base/written_numbers.h"

namespace tavro {
namespace {

using base::IsDigit, base::IsLetter, base::IsLowerCase;

constexpr char16_t kWideForms = 0xFF01, kIdeographicComma = 0x3001;
constexpr std::u16string_view kHyphens = u"-\u00AD\u2010", kDashes = u"\u2013\u2014/";

// Signs that stand in front of items: arrows, blocks, shapes, ticks and the like, and some of those for text.
bool IsBullet(char16_t sign) {
    constexpr std::u16string_view kOthers =
        u"\u2022\u2023\u2043\u203A\u203B\u2013\u2014\u2212-*\u00B7\u2219\u30FB\uFF65";
    const auto isWithin = [&](char16_t first, char16_t last) { return sign >= first && sign <= last; };
    return isWithin(0x2190, 0x21FF) || isWithin(0x2580, 0x2775) || isWithin(0x2794, 0x27BF) ||
           isWithin(0x2B00, 0x2BFF) || kOthers.find(sign) != kOthers.npos;
}

// The values of "\u4E8C" and "\u5341\u4E8C", as Chinese and Japanese write 2 and 12; 0 for others.
int32_t ValueOfIdeographs(std::u16string_view number) {
    constexpr std::u16string_view kDigits = u"\u4E00\u4E8C\u4E09\u56DB\u4E94\u516D\u4E03\u516B\u4E5D";
    constexpr char16_t kTen = 0x5341;
    const size_t ten = number.find(kTen);
    const auto digit = [&](std::u16string_view part, int32_t none) {
        if (part.empty()) return none;
        const size_t place = kDigits.find(part[0]);
        return part.size() > 1 || place == kDigits.npos ? -1000 : static_cast<int32_t>(place) + 1;
    };
    const int32_t value =
        ten == number.npos ? digit(number, 0) : 10 * digit(number.substr(0, ten), 1) + digit(number.substr(ten + 1), 0);
    return std::max(value, 0);
}

// A short word with a figure, as "D5."
bool IsShortNumber(std::u16string_view word) {
    constexpr size_t kLongest = 4;
    return word.size() <= kLongest && std::ranges::any_of(word, IsDigit);
}

// Whether nothing but several blanks stand in front of a word.
bool IsBehindBlanks(const PageSheet& sheet, uint32_t index) {
    constexpr double kHair = 0.1;  // of the size of letters
    if (index == 0 || sheet.words[index].blanks < 2) return false;
    const SheetWord &before = sheet.words[index - 1], &word = sheet.words[index];
    return std::abs(word.y - before.y) < kHair * word.size &&
           std::abs(word.left - before.right - word.blankWidth) < kHair * word.size;
}

// Some type several blanks in front of each sentence, and justified lines stretch them.
bool AreBlanksOfSentence(const PageSheet& sheet, uint32_t before, uint32_t index) {
    constexpr double kWidest = 1.5, kMostStretch = 1.6;  // the first of the size of letters
    constexpr std::u16string_view kOpening = u"\"'(\u201C\u201E\u2018\u00AB";
    constexpr std::u16string_view kNoStops = u":)";  // as in the head of a table: "Length (min.)"
    const SheetWord& word = sheet.words[index];
    const std::u16string_view last = TextOfWord(sheet, before), next = TextOfWord(sheet, index);
    return index == before + 1 && word.blanks > 1 && word.blankWidth < kWidest * word.size &&
           word.left - sheet.words[before].right < kMostStretch * word.blankWidth && EndsSentence(last) &&
           last.size() > 1 && kNoStops.find(last.back()) == kNoStops.npos && !IsLabel(last) && !IsShortNumber(last) &&
           (IsLetter(next[0]) || kOpening.find(next[0]) != kOpening.npos);
}

// Whether a text is printed over another one. Signs of formulas and accents do no more than touch.
bool LieOverEachOther(const PageSheet& sheet, const WordIndices& fromLeft) {
    constexpr double kOverlap = 1;  // of the size of letters
    double reach = -HUGE_VAL;
    return std::ranges::any_of(fromLeft, [&](uint32_t i) {
        const SheetWord& word = sheet.words[i];
        if (word.picture >= 0) return false;
        const double shared = std::min<double>(reach, word.right) - word.left;
        reach = std::max<double>(reach, word.right);
        return shared > kOverlap * word.size;
    });
}

// Whether words are a scale, as the days over a plan: they stand in equal steps, or are numbers that count up by one,
// as columns of two digits may be wider.
bool AreScale(const PageSheet& sheet, std::span<const uint32_t> words) {
    constexpr size_t kLeast = 5;
    constexpr double kApart = 0.65, kNumbersApart = 0.3, kSame = 0.05;  // of the size of letters
    if (words.size() < kLeast) return false;
    double narrowest = HUGE_VAL;  // of the gaps, without their blanks
    for (size_t i = 1; i < words.size() && narrowest > kNumbersApart; ++i) {
        const SheetWord& word = sheet.words[words[i]];
        const double gap = word.left - sheet.words[words[i - 1]].right - word.blankWidth;
        narrowest = std::min(narrowest, gap / word.size);
    }
    if (narrowest <= kNumbersApart) return false;
    const auto places = std::views::iota(size_t{0}, words.size());
    const auto number = base::ParseInteger(base::EncodeUtf8(TextOfWord(sheet, words[0])));
    const auto countsUp = [&](size_t i) {
        return TextOfWord(sheet, words[i]) == base::IntToWide(*number + static_cast<int64_t>(i));
    };
    if (number && std::ranges::all_of(places, countsUp)) return true;
    // A word may be spaced out, the boxes of a form have one letter each, and single dots lead to a number.
    const auto isLetter = [&](uint32_t word) { return TextOfWord(sheet, word).size() == 1; };
    if (narrowest <= kApart || std::ranges::all_of(words, isLetter)) return false;
    // `side` is 0 for their left sides and 1 for their right ones.
    const auto areEven = [&](double side) {
        const auto placeOf = [&](uint32_t i) { return std::lerp(sheet.words[i].left, sheet.words[i].right, side); };
        const double first = placeOf(words.front()), last = placeOf(words.back());
        return std::ranges::all_of(places, [&](size_t i) {
            const double part = static_cast<double>(i) / static_cast<double>(words.size() - 1);
            return std::abs(placeOf(words[i]) - std::lerp(first, last, part)) < kSame * sheet.words[words[i]].size;
        });
    };
    return areEven(0) || areEven(0.5) || areEven(1);
}

// Which gaps part columns of numbers, by the word behind them. Narrow columns have no wider gap anywhere. Two numbers
// such as "57.6" are never words of a text side by side, but typed output has its own blanks. Whole numbers are columns
// where they end the line and all stand apart, as "12 500" is one. The first may be that of a heading: "3   2025 in
// numbers".
std::vector<bool> GapsOfNumbers(const PageSheet& sheet, const WordIndices& words) {
    constexpr double kBlank = 0.5, kWholeBlank = 0.7;  // the widest ones, of the size of letters
    std::vector<bool> found(words.size()), areWhole(words.size());
    bool areApart = IsAmount(TextOfWord(sheet, words.back()));
    for (size_t i = 1; i < words.size(); ++i) {
        const std::u16string_view last = TextOfWord(sheet, words[i - 1]), next = TextOfWord(sheet, words[i]);
        if (!IsAmount(last) || !IsAmount(next) || IsFixedWidth(LookOfWord(sheet, words[i]).font)) continue;
        const SheetWord& word = sheet.words[words[i]];
        const double gap = (word.left - sheet.words[words[i - 1]].right) / word.size;
        const auto hasDecimals = [](std::u16string_view text) { return text.find_first_of(u".,") != text.npos; };
        found[i] = hasDecimals(last) && hasDecimals(next) && gap > kBlank;
        areWhole[i] = !found[i] && i > 1;
        areApart &= !areWhole[i] || gap > kWholeBlank;
    }
    for (size_t i = 1; i < words.size() && areApart; ++i) found[i] = found[i] || areWhole[i];
    return found;
}

// Puts words of a line in their order, and finds its wide gaps.
void Finish(const PageSheet& sheet, SheetLine& line) {
    const std::vector<SheetWord>& words = sheet.words;
    std::ranges::sort(line.words, {}, [&](uint32_t i) { return words[i].left; });
    line.left = words[line.words[0]].left;
    // Of two texts one follows the other, as they are written.
    if (LieOverEachOther(sheet, line.words)) std::ranges::sort(line.words);
    std::vector<double> gaps{0};
    std::vector<base::WeightedValue> sizes;
    double reach = words[line.words[0]].right;
    for (size_t i = 0; i < line.words.size(); ++i) {
        const SheetWord& word = words[line.words[i]];
        if (i > 0) gaps.push_back(word.left - reach);
        reach = std::max<double>(reach, word.right);
        sizes.push_back({word.size, static_cast<double>(word.end - word.start)});
    }
    line.right = reach;
    line.size = base::MedianOf(std::move(sizes));
    // Justified words stand far apart, but all alike. Where they don't, none has so much room before it as a cell. Of
    // several blanks each one counts.
    constexpr double kWide = 0.9, kAlone = 1.2, kTimesUsual = 2.2, kWidest = 4, kSame = 0.1;
    const std::vector<bool> areNumbersApart = GapsOfNumbers(sheet, line.words);
    std::vector<double> all, others;  // the latter without those between columns of numbers
    for (size_t i = 1; i < gaps.size(); ++i) {
        all.push_back(gaps[i] / std::max(words[line.words[i]].blanks, 1));
        if (!areNumbersApart[i]) others.push_back(all.back());
    }
    const size_t middle = others.size() / 3;
    double most = HUGE_VAL;  // text sizes
    bool isJustified = false, isStretched = false;
    if (!all.empty()) {
        const auto [narrowest, widest] = std::ranges::minmax(all);
        const bool areAlike = widest - narrowest <= kSame * line.size;
        // Ideographs are set so far apart to make labels equally long. Numbers and a line to write on have their
        // places.
        const auto isInText = [&](uint32_t word) {
            const char16_t first = TextOfWord(sheet, word)[0];
            return words[word].blanks == 1 && first != u'_' && !base::IsDigit(first) && !IsIdeographic(first);
        };
        isJustified = areAlike && widest < kWidest * line.size && all.size() > 1 &&
                      std::all_of(line.words.begin() + 1, line.words.end(), isInText);
        const auto isText = [&](uint32_t word) { return IsLetter(TextOfWord(sheet, word)[0]); };
        isStretched = areAlike && std::ranges::count_if(line.words, isText) > 1;
        if (!areAlike) most = kWidest;
    }
    if (!others.empty()) std::ranges::nth_element(others, others.begin() + static_cast<ptrdiff_t>(middle));
    // A label may stand in front of a scale.
    const bool isScale = AreScale(sheet, line.words) || AreScale(sheet, std::span(line.words).subspan(1));
    for (size_t i = 1; i < gaps.size() && !isJustified; ++i) {
        // A label may be larger than its numbers.
        const double size =
            others.size() < all.size() ? std::max<double>(line.size, words[line.words[i]].size) : line.size;
        const double least =
            others.size() < 3 ? kAlone * size : std::clamp(kTimesUsual * others[middle], kWide * size, most * size);
        const bool isWide = gaps[i] > least && !AreBlanksOfSentence(sheet, line.words[i - 1], line.words[i]);
        // "L - 1" may be set far apart.
        const bool isNil = IsNil(TextOfWord(sheet, line.words[i - 1])) || IsNil(TextOfWord(sheet, line.words[i]));
        const bool areNumbers = !isStretched && !isNil && areNumbersApart[i];
        if (isScale || isWide || areNumbers) line.tabs.push_back(i);
    }
    // Words that run the other way stand in the order of the text between two gaps.
    const bool isMixed = sheet.isMirrored || std::ranges::any_of(line.words, [&](uint32_t word) {
                             return std::ranges::any_of(TextOfWord(sheet, word), IsRightToLeft);
                         });
    if (!isMixed) return;
    size_t start = 0;
    for (const std::span<const uint32_t> part : PartsOfLine(line)) {
        std::ranges::sort(std::span(line.words).subspan(start, part.size()));
        start += part.size();
    }
}

}  // namespace

SheetLine LineOfWords(const PageSheet& sheet, WordIndices words) {
    SheetLine line;
    line.words = std::move(words);
    line.y = sheet.words[line.words[0]].y;
    Finish(sheet, line);
    for (const uint32_t word : line.words) {
        if (std::abs(sheet.words[word].size - line.size) < 0.1) line.y = sheet.words[word].y;
        if (const SheetPicture* picture = PictureOf(sheet, sheet.words[word]))
            line.pictureTop = std::min(line.pictureTop, picture->box.y0);
    }
    return line;
}

std::vector<SheetLine> LinesOfWords(const PageSheet& sheet, WordIndices indices) {
    std::ranges::stable_sort(indices, {}, [&](uint32_t i) { return sheet.words[i].y; });
    std::vector<SheetLine> lines;
    for (size_t from = 0, to = 0; from < indices.size(); from = to) {
        const SheetWord& first = sheet.words[indices[from]];
        for (to = from + 1; to < indices.size() && AreOnOneLine(sheet.words[indices[to]], first);) ++to;
        // Of a line below large letters only some words may stand under them.
        const auto isLevelWithNext = [&] { return AreLevel(sheet.words[indices[to - 1]], sheet.words[indices[to]]); };
        if (to < indices.size() && IsUnder(sheet.words[indices[to]], first))
            while (to > from + 1 && isLevelWithNext()) --to;
        lines.push_back(LineOfWords(sheet, WordIndices(indices.begin() + static_cast<ptrdiff_t>(from),
                                                       indices.begin() + static_cast<ptrdiff_t>(to))));
    }
    return lines;
}

const BlockLook& LookAt(const PageSheet& sheet, uint32_t unit) {
    const auto next = std::ranges::upper_bound(sheet.lookStarts, unit, {}, &SheetLook::start);
    return sheet.looks[std::prev(next)->look];
}

const BlockLook& LookOfWord(const PageSheet& sheet, uint32_t word) {
    return LookAt(sheet, sheet.words[word].start);
}

std::u16string TextOfLine(const PageSheet& sheet, const SheetLine& line) {
    std::u16string text;
    for (size_t i = 0; i < line.words.size(); ++i) {
        if (i > 0) text += std::ranges::count(line.tabs, i) ? u'\t' : u' ';
        text += TextOfWord(sheet, line.words[i]);
    }
    return text;
}

std::vector<std::span<const uint32_t>> PartsOfLine(const SheetLine& line) {
    std::vector<std::span<const uint32_t>> parts;
    const std::span<const uint32_t> words = line.words;
    size_t from = 0;
    for (const size_t tab : line.tabs) {
        parts.push_back(words.subspan(from, tab - from));
        from = tab;
    }
    parts.push_back(words.subspan(from));
    return parts;
}

Leader LeaderOf(const PageSheet& sheet, const SheetLine& line) {
    constexpr size_t kLeastDots = 4, kLongestNumber = 12;
    const auto isDots = [&](size_t i) { return std::ranges::all_of(TextOfWord(sheet, line.words[i]), IsDot); };
    size_t end = line.words.size();
    while (end > 0 && !isDots(end - 1)) --end;
    if (end == 0) return {};
    WordIndices number(line.words.begin() + static_cast<ptrdiff_t>(end), line.words.end());
    // Several amounts apart from each other are in the columns of a table.
    const auto isAmount = [&](uint32_t word) {
        const std::u16string_view text = TextOfWord(sheet, word);
        return IsAmount(text) || base::IsCurrency(text);
    };
    if (!line.tabs.empty() && line.tabs.back() > end && std::ranges::all_of(number, isAmount)) return {};
    const auto isTooLong = [&] {
        size_t length = 0;
        for (const uint32_t word : number) length += TextOfWord(sheet, word).size();
        return length > kLongestNumber;
    };
    // What was typed on the dots is no part of the number.
    const bool isNoted = isTooLong();
    const SheetWord& last = WordAt(sheet, line, end - 1);
    const auto isOnDots = [&](uint32_t word) {
        const double middle = MiddleOfWord(sheet.words[word]).x;
        return middle > last.left && middle < last.right;
    };
    if (isNoted) std::erase_if(number, isOnDots);
    // Dots in front of a quotation mark are those of a sentence.
    const auto isNumber = [&](uint32_t word) {
        return std::ranges::any_of(TextOfWord(sheet, word), isNoted ? IsDigit : base::IsLetterOrDigit);
    };
    if (isTooLong() || std::ranges::none_of(number, isNumber)) return {};
    size_t first = end, dots = 0;
    while (first > 0 && isDots(first - 1)) dots += TextOfWord(sheet, line.words[--first]).size();
    // With several answers it is a sentence or a form.
    if (isNoted && std::ranges::any_of(std::views::iota(size_t{0}, first), isDots)) return {};
    // Some are drawn as single dots with gaps between them.
    const bool isLeader = dots >= kLeastDots || (end - first > 1 && dots == end - first);
    return isLeader ? Leader{first, end} : Leader{};
}

bool IsTypedRule(const PageSheet& sheet, const SheetLine& line) {
    constexpr size_t kLeast = 12;
    const std::u16string_view text = FirstWord(sheet, line);
    return line.words.size() == 1 && text.size() >= kLeast && !base::IsLetterOrDigit(text[0]) &&
           text.find_first_not_of(text[0]) == text.npos;
}

bool IsToWriteOn(const PageSheet& sheet, const SheetLine& line) {
    const char16_t sign = FirstWord(sheet, line)[0];
    return (sign == u'_' || IsDot(sign)) && IsTypedRule(sheet, line);
}

bool AreBlanksTyped(const PageSheet& sheet, uint32_t index) {
    return IsBehindBlanks(sheet, index) && IsFixedWidth(LookOfWord(sheet, index - 1).font) &&
           IsFixedWidth(LookOfWord(sheet, index).font);
}

bool IsWordDivided(const PageSheet& sheet, const SheetLine& line, const SheetLine* next) {
    const std::u16string_view text = LastWord(sheet, line);
    return text.size() > 2 && kHyphens.find(text.back()) != kHyphens.npos && IsLetter(text[text.size() - 2]) &&
           (!next || IsLowerCase(FirstWord(sheet, *next)[0]));
}

bool IsWholeBold(const PageSheet& sheet, const SheetLine& line) {
    return std::ranges::all_of(line.words, [&](uint32_t word) { return LookOfWord(sheet, word).isBold; });
}

double RightOfText(const PageSheet& sheet, const SheetLine& line) {
    constexpr std::u16string_view kHanging = u"\u3001\u3002\uFF0C\uFF0E";
    // Pictures may end a line, as a row of boxes to write in does.
    const auto isPicture = [&](uint32_t word) { return sheet.words[word].picture >= 0; };
    if (isPicture(line.words.back())) {
        const auto text = std::find_if_not(line.words.rbegin(), line.words.rend(), isPicture);
        return text == line.words.rend() ? line.right : sheet.words[*text].right;
    }
    const std::u16string_view last = LastWord(sheet, line);
    return kHanging.find(last.back()) == kHanging.npos ? line.right : std::max(line.right - line.size, line.left);
}

namespace {

bool IsWide(char16_t unit) {
    return unit == kIdeographicComma || (unit >= kWideForms && unit < kWideForms + 0x5E);
}
// Chinese and Japanese write letters, digits and brackets as wide as their own signs.
std::u16string Narrowed(std::u16string_view text) {
    std::u16string narrow(text);
    for (char16_t& unit : narrow) {
        if (unit == kIdeographicComma) unit = u'.';
        if (IsWide(unit)) unit = static_cast<char16_t>(unit - kWideForms + u'!');
    }
    return narrow;
}

}  // namespace

size_t MarkLengthOf(std::u16string_view word) {
    constexpr std::u16string_view kEnds = u".)\u3001\uFF0E\uFF09";
    constexpr size_t kLongest = 6;
    if (word.size() < 2) return 0;
    const bool isSign = IsIdeographic(word[1]) && !base::IsLetterOrDigit(word[0]) && ParseListMark(word.substr(0, 1));
    const size_t end = isSign ? 0 : word.find_first_of(kEnds);
    if (end >= std::min(word.size() - 1, kLongest) || !ParseListMark(word.substr(0, end + 1))) return 0;
    const char16_t next = word[end + 1];
    if (IsDigit(next) && IsDigit(word[0])) return 0;  // "1.1"
    return base::IsLetterOrDigit(next) || IsIdeographic(next) ? end + 1 : 0;
}

int64_t RomanValue(std::u16string_view text) {
    constexpr std::pair<char16_t, int64_t> kDigits[] = {{u'i', 1},   {u'v', 5},   {u'x', 10},  {u'l', 50},
                                                        {u'c', 100}, {u'd', 500}, {u'm', 1000}};
    int64_t value = 0, last = 0;
    for (size_t i = text.size(); i-- > 0;) {
        const auto digit = std::ranges::find(kDigits, base::FoldCase(text[i]), &std::pair<char16_t, int64_t>::first);
        if (digit == std::end(kDigits)) return 0;
        value += digit->second < last ? -digit->second : digit->second;
        last = std::max(last, digit->second);
    }
    return value;
}

std::optional<ListMark> ParseListMark(std::u16string_view word) {
    constexpr size_t kLongest = 6;
    if (word.size() == 1 && IsBullet(word[0])) return ListMark{};
    constexpr char16_t kCircledOne = 0x2460, kCircledTwenty = 0x2473;
    if (word.size() == 1 && word[0] >= kCircledOne && word[0] <= kCircledTwenty)
        return ListMark{ListMark::Kind::Circled, word[0] - kCircledOne + 1};
    if (word.size() < 2 || word.size() > kLongest) return {};
    const bool isWide = IsWide(word.back());
    const std::u16string narrow = Narrowed(word);
    word = narrow;
    if (word.front() == u'(' && word.back() == u')') word.remove_prefix(1);
    if (word.back() != u'.' && word.back() != u')') return {};
    word.remove_suffix(1);
    if (word.empty()) return {};
    if (std::ranges::all_of(word, IsDigit) && word.size() <= 3) {
        ListMark mark{isWide ? ListMark::Kind::WideNumber : ListMark::Kind::Number, 0};
        for (const char16_t digit : word) mark.value = mark.value * 10 + digit - u'0';
        return mark;
    }
    if (const int32_t value = ValueOfIdeographs(word); value > 0) return ListMark{ListMark::Kind::Ideograph, value};
    if (word.find_first_not_of(u"ivxIVX") == word.npos && (word.size() > 1 || base::FoldCase(word[0]) == u'i'))
        return ListMark{ListMark::Kind::Roman, static_cast<int32_t>(RomanValue(word))};
    const char16_t letter = base::FoldCase(word[0]);
    if (word.size() == 1 && letter >= u'a' && letter <= u'z')
        return ListMark{ListMark::Kind::Letter, letter - u'a' + 1};
    return {};
}

bool IsWebAddress(std::u16string_view word) {
    return word.find(u"://") != word.npos || word.starts_with(u"www.");
}

bool IsLabel(std::u16string_view text) {
    constexpr size_t kLongest = 8;
    if (text == u"o" || ParseListMark(text)) return true;
    if (text.empty() || text.size() > kLongest) return false;
    const size_t word = text.find(u' ');
    if (word != text.npos) {
        const bool isShort = text[word - 1] == u'.' || !base::IsLetterOrDigit(text[word - 1]);
        return isShort && std::ranges::all_of(text.substr(word + 1), IsDigit);
    }
    return text.find(u'.') != text.npos && IsDigit(text.front()) &&
           std::ranges::all_of(text, [](char16_t unit) { return unit == u'.' || IsDigit(unit); });
}

void PieceWriter::AddText(char16_t unit) {
    endsWithBlank_ = false;
    if (pieces_.empty()) return;
    if (!pieces_.back().IsText()) pieces_.push_back({u"", pieces_.back().look});
    pieces_.back().text += unit;
}

void PieceWriter::AddWord(uint32_t index, size_t blanks) {
    const SheetWord& word = sheet_.words[index];
    // Among Arabic letters "3 001" is one number by this blank alone.
    constexpr char16_t kNoBreakSpace = 0x00A0;
    const bool isInNumber = sheet_.isMirrored && blanks == 1 && word.start > 1 &&
                            sheet_.text[word.start - 1] == kNoBreakSpace && IsDigit(sheet_.text[word.start - 2]) &&
                            IsDigit(sheet_.text[word.start]);
    const char16_t blank = isInNumber ? kNoBreakSpace : u' ';
    for (uint32_t unit = word.start; unit < word.end;) {
        const auto next = std::ranges::upper_bound(sheet_.lookStarts, unit, {}, &SheetLook::start);
        const uint32_t end = next == sheet_.lookStarts.end() ? word.end : std::min(next->start, word.end);
        const BlockLook& look = sheet_.looks[std::prev(next)->look];
        const bool isSame = !pieces_.empty() && pieces_.back().look == look && pieces_.back().IsText();
        if (blanks > 0 && !pieces_.empty()) {
            // They have the look that both words have, or the plainer one.
            const BlockLook& last = pieces_.back().look;
            const bool isMarked = last.isBold || last.isItalic || last.isUnderlined || last.highlight >= 0 ||
                                  !last.link.empty() || last.linkedPage || last.isRaised || last.isLowered ||
                                  !pieces_.back().IsText();
            if (isSame || !isMarked) {
                pieces_.back().text.append(blanks, blank);
            } else {
                pieces_.push_back({std::u16string(blanks, blank), look});
            }
            blanks = 0;
        }
        if (const SheetPicture* picture = PictureOf(sheet_, word)) {
            const Rect& box = picture->box;
            const double scale = picture->formula ? 1 : std::min((word.right - word.left) / box.Width(), 1.0);
            pieces_.push_back({.text = std::u16string(TextOfWord(sheet_, index)),
                               .look = look,
                               .picture = {{.page = sheet_.page,
                                            .picture = word.picture,
                                            .width = scale * box.Width(),
                                            .height = scale * box.Height(),
                                            .mark = word.mark},
                                           scale * (box.y1 - word.y),
                                           picture->formula}});
            return;
        }
        if (pieces_.empty() || !(pieces_.back().look == look) || !pieces_.back().IsText())
            pieces_.push_back({u"", look});
        pieces_.back().text.append(sheet_.text, unit, end - unit);
        std::erase(pieces_.back().text, kNoLetter);
        unit = end;
    }
}

namespace {

// Takes the end of a line off a text so that the next one can follow. Whether a blank comes between.
bool JoinsWithBlank(std::vector<BlockPiece>& pieces, std::u16string_view next) {
    constexpr std::u16string_view kAnd[] = {u"und", u"oder",  u"bzw.", u"and", u"or", u"et",  u"ou",
                                            u"bis", u"sowie", u"to",   u"y",   u"и",  u"или", u"και"};
    if (pieces.empty() || next.empty() || pieces.back().text.empty()) return false;
    std::u16string& text = pieces.back().text;
    const char16_t last = text.back();
    if (IsBlank(last) || IsLineBreakInWord(last)) return false;
    // The letter before a hyphen may stand in the piece before.
    char16_t before = u'\0';
    if (text.size() > 1) {
        before = text[text.size() - 2];
    } else if (pieces.size() > 1 && !pieces[pieces.size() - 2].text.empty()) {
        before = pieces[pieces.size() - 2].text.back();
    }
    if (kHyphens.find(last) != kHyphens.npos && IsLetter(before)) {
        const std::u16string_view word = next.substr(0, next.find_first_of(u" \t"));
        if (last != kSoftHyphen && std::ranges::count(kAnd, word)) return true;
        // Abbreviations are not divided, nor do the parts of a word have letters of two scripts.
        constexpr char16_t kLastLatin = 0x24F;
        const bool mayDivide =
            IsLowerCase(before) && IsLowerCase(next[0]) && (before > kLastLatin) == (next[0] > kLastLatin);
        text.back() = !mayDivide ? u'-' : last == kSoftHyphen ? kSoftHyphen : kLineHyphen;
        return false;
    }
    if (kHyphens.find(last) != kHyphens.npos && IsDigit(before)) return false;
    if (kDashes.find(last) != kDashes.npos && before && !IsBlank(before)) return false;
    return !IsIdeographic(last) && !IsIdeographic(next[0]);
}

}  // namespace

bool PieceWriter::KeepsBlanks(const SheetLine& line, size_t word) const {
    return keepsBlanks_ && word > 0 && line.words[word] == line.words[word - 1] + 1 &&
           AreBlanksTyped(sheet_, line.words[word]);
}

void PieceWriter::AddLine(const SheetLine& line, size_t first) {
    size_t blanks = !pieces_.empty() && first < line.words.size() &&
                    (endsWithBlank_ || JoinsWithBlank(pieces_, TextOfWord(sheet_, line.words[first])));
    for (size_t i = first; i < line.words.size(); ++i) {
        const SheetWord& word = sheet_.words[line.words[i]];
        if (i > first) {
            const SheetWord& before = sheet_.words[line.words[i - 1]];
            const bool isNext = line.words[i] == line.words[i - 1] + 1;
            const double gap = kWordGap * line.size;
            // Another text may lie over this one.
            const bool goesBack = isNext
                                      ? before.left - word.left > line.size && std::abs(before.left - word.right) > gap
                                      : before.left > word.right;
            blanks = goesBack || (isNext ? word.followsBlank : word.left - before.right > gap);
            const std::u16string_view last = TextOfWord(sheet_, line.words[i - 1]),
                                      next = TextOfWord(sheet_, line.words[i]);
            // Between ideographs and other letters word processors leave some room by themselves.
            constexpr double kWidestRoom = 0.26;
            const bool areIdeographs = IsIdeographic(next[0]) && IsIdeographic(last.back());
            const bool isOne = IsIdeographic(next[0]) || IsIdeographic(last.back());
            const bool isBlankDrawn = word.blanks > 0 || (isNext && before.endsWithBlank);
            if (!isBlankDrawn && (areIdeographs || (isOne && word.left - before.right < kWidestRoom * line.size)))
                blanks = 0;
            const bool isSentence =
                isNext &&
                (word.blanks == 2 ? EndsSentence(last) : AreBlanksOfSentence(sheet_, line.words[i - 1], line.words[i]));
            if (isSentence) blanks = static_cast<size_t>(word.blanks);  // as many people write
            if (KeepsBlanks(line, i)) {
                blanks = static_cast<size_t>(word.blanks);
            } else if (std::ranges::count(line.tabs, i)) {
                AddText(u'\t');
                blanks = 0;
            } else if (isNext && IsBehindBlanks(sheet_, line.words[i])) {
                blanks = static_cast<size_t>(word.blanks);  // as between answers to choose from
            }
        }
        AddWord(line.words[i], blanks);
    }
    // Some programs draw one behind the hyphen of a divided word, too.
    endsWithBlank_ = sheet_.habits->areEndedWithoutBlank && !line.words.empty() &&
                     sheet_.words[line.words.back()].endsWithBlank &&
                     kHyphens.find(LastWord(sheet_, line).back()) == kHyphens.npos;
}

void JoinPieces(std::vector<BlockPiece>& pieces, std::vector<BlockPiece> next) {
    if (next.empty()) return;
    if (pieces.empty()) {
        pieces = std::move(next);
        return;
    }
    // The mark of a footnote is no place for a blank.
    if (JoinsWithBlank(pieces, next[0].text)) {
        if (next[0].IsText()) {
            next[0].text.insert(0, 1, u' ');
        } else {
            next.insert(next.begin(), {u" ", next[0].look});
        }
    }
    if (pieces.back().look == next[0].look && pieces.back().IsText() && next[0].IsText()) {
        pieces.back().text += next[0].text;
        next.erase(next.begin());
    }
    pieces.insert(pieces.end(), std::make_move_iterator(next.begin()), std::make_move_iterator(next.end()));
}

}  // namespace tavro
