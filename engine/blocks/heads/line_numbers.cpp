#include "engine/blocks/heads/line_numbers.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>

#include "engine/blocks/sheet/sheet_lines.h"
#include "engine/blocks/sheet/table_rules.h"
#include "engine/blocks/tables/cell_lines.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

struct Number {
    uint32_t word;
    int64_t value;
};
struct CountedLines {
    std::vector<Number> numbers;  // from the top
    int64_t step = 0;
    bool isAtStart = false;
};

// The page's own number may stand above or below them, and a few may be missing.
std::optional<CountedLines> CountingPart(const std::vector<Number>& numbers, size_t least, bool isAtStart) {
    for (const auto& [first, last] : {std::pair(0, 0), {1, 0}, {0, 1}, {1, 1}}) {
        if (numbers.size() < least + static_cast<size_t>(first + last)) return {};
        CountedLines counted{{numbers.begin() + first, numbers.end() - last}, 0, isAtStart};
        std::map<int64_t, ptrdiff_t> steps;
        for (size_t i = 1; i < counted.numbers.size(); ++i)
            ++steps[counted.numbers[i].value - counted.numbers[i - 1].value];
        if (steps.empty()) return counted;
        counted.step = steps.begin()->first;
        const bool isCounting = counted.step > 0 && std::ranges::all_of(steps, [&](const auto& step) {
                                    return step.first % counted.step == 0;
                                });
        if (isCounting && 10 * steps.begin()->second >= 9 * (std::ssize(counted.numbers) - 1)) return counted;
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

// Numbers on one side of all other text, from the top
std::vector<Number> NumbersBeside(const PageSheet& sheet, bool isAtStart) {
    constexpr double kGap = 4;  // points
    double left = HUGE_VAL, right = -HUGE_VAL;
    std::vector<Number> numbers;
    for (uint32_t i = 0; i < sheet.words.size(); ++i) {
        if (const std::optional<int64_t> value = ValueOf(sheet, i)) {
            numbers.emplace_back(i, *value);
            continue;
        }
        left = std::min<double>(left, sheet.words[i].left);
        right = std::max<double>(right, sheet.words[i].right);
    }
    std::erase_if(numbers, [&](const Number& number) {
        const SheetWord& word = sheet.words[number.word];
        return isAtStart ? word.right > left - kGap : word.left < right + kGap;
    });
    std::ranges::sort(numbers, {}, [&](const Number& number) { return sheet.words[number.word].y; });
    return numbers;
}

std::vector<bool> WordsOf(const PageSheet& sheet, const std::vector<Number>& numbers) {
    std::vector<bool> areNumbers(sheet.words.size());
    for (const Number& number : numbers) areNumbers[number.word] = true;
    return areNumbers;
}

struct Counted {
    std::vector<double> lines;  // where they stand, from the number before up to its own
    int64_t count = 0;          // how many these are by their numbers; 0 for the first one, as nobody knows
    double end = 0;             // where the number stands
};
std::vector<Counted> LinesOfNumbers(const PageSheet& sheet, const std::vector<Number>& numbers,
                                    const std::vector<SheetLine>& lines) {
    std::vector<Counted> all;
    double from = -HUGE_VAL;
    for (size_t i = 0; i < numbers.size(); ++i) {
        const SheetWord& word = sheet.words[numbers[i].word];
        const double to = word.y + 0.5 * word.size;
        Counted& own = all.emplace_back();
        own.end = word.y;
        if (i > 0) own.count = numbers[i].value - numbers[i - 1].value;
        for (const SheetLine& line : lines) {
            if (line.y > from && line.y < to) own.lines.push_back(line.y);
        }
        from = to;
    }
    return all;
}

// Whether most lines have no room for the next word. Those of lists and verses end anywhere, and rows have gaps.
bool IsRunningText(const PageSheet& sheet, const std::vector<SheetLine>& lines) {
    if (lines.empty()) return false;
    const auto hasNoGap = [](const SheetLine&, const SheetLine& next) { return next.tabs.empty(); };
    return 2 * CountGoingOn(sheet, lines, hasNoGap) > lines.size() - 1;
}

// Years in a chronicle, the rows of a table and the names of a list stand in front of their texts, too: only running
// text has its lines counted. Word processors count each of them, empty ones as well: where there are more between two
// numbers, these count something else.
bool IsCountedText(const PageSheet& sheet, const CountedLines& counted) {
    if (FindWordsInGrids(sheet)[counted.numbers[0].word]) return false;
    const std::vector<SheetLine> lines = LinesWithout(sheet, WordsOf(sheet, counted.numbers));
    if (!IsRunningText(sheet, lines)) return false;
    const std::vector<Counted> own = LinesOfNumbers(sheet, counted.numbers, lines);
    const auto fitting = std::count_if(own.begin() + 1, own.end(),
                                       [](const Counted& one) { return std::ssize(one.lines) <= one.count; });
    const auto full = std::count_if(own.begin() + 1, own.end(),
                                    [](const Counted& one) { return std::ssize(one.lines) == one.count; });
    return 10 * fitting >= 9 * (std::ssize(own) - 1) && 2 * full > std::ssize(own) - 1;
}

// The numbers that count lines on each side of the text: those on one of them may be the numbers of headings.
std::vector<CountedLines> FindOn(const PageSheet& sheet) {
    std::vector<CountedLines> sides;
    constexpr double kLeastHeight = 0.3;  // of the text
    constexpr size_t kLeast = 4;
    for (const bool isAtStart : {true, false}) {
        std::optional<CountedLines> found = CountingPart(NumbersBeside(sheet, isAtStart), kLeast, isAtStart);
        if (!found) continue;
        const auto [top, bottom] = std::ranges::minmax(sheet.words, {}, &SheetWord::y);
        const double height = sheet.words[found->numbers.back().word].y - sheet.words[found->numbers[0].word].y;
        if (height > kLeastHeight * (bottom.y - top.y) && IsCountedText(sheet, *found))
            sides.push_back(std::move(*found));
    }
    return sides;
}

// Where numbers count lines that nobody sees. Between the numbers of every fifth line these are the widest rooms.
std::vector<double> EmptyLinesOf(std::vector<Counted> numbers) {
    constexpr double kNear = 6;  // points
    std::vector<double> empty;
    for (size_t i = 0; i < numbers.size(); ++i) {
        auto& [lines, count, end] = numbers[i];
        if (lines.empty() || end - lines.back() > kNear) {
            lines.push_back(end);
            empty.push_back(end);
        }
        if (i == 0) continue;
        lines.insert(lines.begin(), numbers[i - 1].end);
        while (std::ssize(lines) <= count) {
            size_t widest = 1;
            for (size_t k = 2; k < lines.size(); ++k) {
                if (lines[k] - lines[k - 1] > lines[widest] - lines[widest - 1]) widest = k;
            }
            empty.push_back((lines[widest - 1] + lines[widest]) / 2);
            lines.insert(lines.begin() + static_cast<ptrdiff_t>(widest), empty.back());
        }
    }
    return empty;
}

}  // namespace

std::vector<NumberedLines> TakeLineNumbers(std::vector<PageSheet>& sheets, DocumentBlocks& document,
                                           WordLedger& ledger) {
    std::vector<NumberedLines> numbered(sheets.size());
    std::vector<std::vector<CountedLines>> pages;
    std::map<std::pair<int64_t, bool>, size_t> kinds;  // by their steps and sides
    size_t texts = 0;
    for (const PageSheet& sheet : sheets) {
        for (const CountedLines& side : pages.emplace_back(FindOn(sheet))) ++kinds[{side.step, side.isAtStart}];
        texts += !sheet.words.empty();
    }
    if (kinds.empty()) return numbered;
    const auto& [kind, count] = *std::ranges::max_element(kinds, {}, [](const auto& entry) { return entry.second; });
    const auto& [step, isAtStart] = kind;
    // Nobody gives a number to every fifth item.
    if (2 * count < texts || (count < 2 && step == 1)) return numbered;
    size_t anew = 0;
    for (const std::vector<CountedLines>& page : pages) {
        anew += std::ranges::any_of(page, [](const CountedLines& one) { return one.numbers[0].value <= one.step; });
    }
    const bool areCountedByPage = 2 * anew > count;
    std::vector<std::vector<Number>> counted;  // of each page
    int64_t next = step;
    for (size_t i = 0; i < sheets.size(); ++i) {
        std::vector<Number>& own = counted.emplace_back();
        if (areCountedByPage) next = step;
        // The chapters of a list of contents count themselves.
        const auto side = std::ranges::find_if(
            pages[i], [&](const CountedLines& one) { return std::pair(one.step, one.isAtStart) == kind; });
        if (side != pages[i].end()) {
            own = std::move(side->numbers);
            // Word processors would show other numbers.
            if (own[0].value != next) return numbered;
        } else {
            // A page with a few lines, or with other things, goes on where the one before has ended.
            std::optional<CountedLines> found = CountingPart(NumbersBeside(sheets[i], isAtStart), 1, isAtStart);
            if (!found || found->numbers[0].value != next || (found->step != step && found->step != 0)) continue;
            own = std::move(found->numbers);
        }
        next = own.back().value + step;
    }
    document.lineNumberStep = static_cast<int32_t>(std::min<int64_t>(step, 100));
    document.areLinesCountedByPage = areCountedByPage;
    for (size_t i = 0; i < sheets.size(); ++i) {
        if (counted[i].empty()) continue;
        for (const Number& number : counted[i]) ledger.Book(i, TextOfWord(sheets[i], number.word));
        const std::vector<bool> words = WordsOf(sheets[i], counted[i]);
        const std::vector<Counted> lines = LinesOfNumbers(sheets[i], counted[i], LinesWithout(sheets[i], words));
        numbered[i].empty = EmptyLinesOf(lines);
        for (const Counted& one : lines) numbered[i].numbers.push_back(one.end);
        TakeWords(sheets[i], words);
    }
    return numbered;
}

}  // namespace tavro
