#include "engine/content/reading/blocks/line_numbers.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>
#include <optional>

#include "engine/content/reading/blocks/sheet_lines.h"
#include "engine/content/reading/blocks/table_rules.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

struct CountedLines {
    WordIndices words;  // the numbers, from the top
    int64_t first = 0, step = 0;
    bool isAtStart = false;
};

using Number = std::pair<uint32_t, int64_t>;  // a word and its value

// The page's own number may stand above or below them.
std::vector<Number> CountingPart(const std::vector<Number>& numbers, size_t least) {
    for (const auto& [first, last] : {std::pair(0, 0), {1, 0}, {0, 1}, {1, 1}}) {
        const std::vector<Number> part(numbers.begin() + first, numbers.end() - last);
        if (part.size() < least) return {};
        const int64_t step = part[1].second - part[0].second;
        bool isCounting = step > 0;
        for (size_t i = 1; i < part.size(); ++i) isCounting &= part[i].second - part[i - 1].second == step;
        if (isCounting) return part;
    }
    return {};
}

std::optional<int64_t> ValueOf(const PageSheet& sheet, uint32_t word) {
    constexpr size_t kLongest = 5;
    const std::u16string_view text = TextOfWord(sheet, word);
    std::string digits;
    for (const char16_t unit : text) {
        if (!base::IsDigit(unit)) return {};
        digits += static_cast<char>(unit);
    }
    return text.empty() || text.size() > kLongest ? std::nullopt : base::ParseInteger(digits);
}

// The rows of a table and the names of a list may be counted, too. Cells stand apart, names are short, and items have a
// gap behind their marks alone. Word processors count each line: where there are others between two numbers, they would
// count to something else.
bool IsCountedText(const PageSheet& sheet, const CountedLines& counted) {
    const WordIndices& numbers = counted.words;
    const SheetWord& first = sheet.words[numbers[0]];
    for (const TableGrid& grid : FindGrids(sheet)) {
        if (grid.Box().Contains({first.left, first.y - 0.3 * first.size})) return false;
    }
    WordIndices others(sheet.words.size());
    std::iota(others.begin(), others.end(), 0u);
    std::erase_if(others, [&](uint32_t word) { return std::ranges::count(numbers, word) > 0; });
    if (others.empty()) return false;
    const std::vector<SheetLine> lines = LinesOfWords(sheet, std::move(others));
    const auto whole = std::ranges::count_if(lines, [](const SheetLine& line) {
        return std::ranges::all_of(line.tabs, [](size_t tab) { return tab < 2; });
    });
    constexpr ptrdiff_t kShort = 20;  // letters
    const auto isLong = [&](const SheetLine& line) {
        return std::ranges::count_if(TextOfLine(sheet, line), base::IsLetter) >= kShort;
    };
    if (4 * whole <= 3 * std::ssize(lines) || 2 * std::ranges::count_if(lines, isLong) <= std::ssize(lines))
        return false;
    size_t right = 0;
    for (size_t i = 1; i < numbers.size(); ++i) {
        const double half = 0.5 * first.size, from = sheet.words[numbers[i - 1]].y + half,
                     to = sheet.words[numbers[i]].y + half;
        right += std::ranges::count_if(lines, [&](const SheetLine& line) { return line.y > from && line.y < to; }) ==
                 counted.step;
    }
    return 10 * right >= 9 * (numbers.size() - 1);
}

// What counts on each side: one of them may be the numbers of headings.
std::vector<CountedLines> FindOn(const PageSheet& sheet) {
    std::vector<CountedLines> sides;
    constexpr double kGap = 4, kLeastHeight = 0.3;  // points, and of the text
    constexpr size_t kLeast = 4;
    double left = HUGE_VAL, right = -HUGE_VAL, top = HUGE_VAL, bottom = -HUGE_VAL;
    std::vector<Number> numbers;
    for (uint32_t i = 0; i < sheet.words.size(); ++i) {
        const SheetWord& word = sheet.words[i];
        if (const std::optional<int64_t> value = ValueOf(sheet, i)) {
            numbers.emplace_back(i, *value);
            continue;
        }
        left = std::min<double>(left, word.left);
        right = std::max<double>(right, word.right);
        top = std::min<double>(top, word.y);
        bottom = std::max<double>(bottom, word.y);
    }
    for (const bool isAtStart : {true, false}) {
        std::vector<Number> beside = numbers;
        std::erase_if(beside, [&](const Number& number) {
            const SheetWord& word = sheet.words[number.first];
            return isAtStart ? word.right > left - kGap : word.left < right + kGap;
        });
        if (beside.size() < kLeast) continue;
        std::ranges::sort(beside, {}, [&](const Number& number) { return sheet.words[number.first].y; });
        beside = CountingPart(beside, kLeast);
        if (beside.empty()) continue;
        CountedLines found{{}, beside[0].second, beside[1].second - beside[0].second, isAtStart};
        for (const Number& number : beside) found.words.push_back(number.first);
        const double height = sheet.words[beside.back().first].y - sheet.words[beside.front().first].y;
        if (height > kLeastHeight * (bottom - top) && IsCountedText(sheet, found)) sides.push_back(std::move(found));
    }
    return sides;
}

}  // namespace

void TakeLineNumbers(std::vector<PageSheet>& sheets, DocumentBlocks& document) {
    std::vector<std::vector<CountedLines>> pages;
    std::map<std::pair<int64_t, bool>, size_t> kinds;  // by their steps and sides
    size_t texts = 0;
    for (const PageSheet& sheet : sheets) {
        for (const CountedLines& side : pages.emplace_back(FindOn(sheet))) ++kinds[{side.step, side.isAtStart}];
        texts += !sheet.words.empty();
    }
    if (kinds.empty()) return;
    const auto& [kind, count] = *std::ranges::max_element(kinds, {}, [](const auto& entry) { return entry.second; });
    if (count < 2 || 2 * count < texts) return;
    size_t anew = 0;
    for (size_t i = 0; i < sheets.size(); ++i) {
        // The chapters of a list of contents count themselves.
        const auto side = std::ranges::find_if(
            pages[i], [&](const CountedLines& one) { return std::pair(one.step, one.isAtStart) == kind; });
        if (side == pages[i].end()) continue;
        anew += side->first <= side->step;
        std::vector<SheetWord> kept;
        for (uint32_t word = 0; word < sheets[i].words.size(); ++word) {
            if (!std::ranges::count(side->words, word)) kept.push_back(sheets[i].words[word]);
        }
        sheets[i].words = std::move(kept);
    }
    document.lineNumberStep = static_cast<int32_t>(std::min<int64_t>(kind.first, 100));
    document.areLinesCountedByPage = 2 * anew > count;
}

}  // namespace tavro
