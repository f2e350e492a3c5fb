/*
 * Judges the lines of cells by their words and places: whether one goes on in the next, where wide
 * gaps part its texts, and whether numbers stand in a list. Nothing is kept between calls.
 * IsNumber keeps numbers from being taken for running text or labels, GapsIn narrows down what
 * GapsBetweenTexts finds, and EndsWithNumber is the first condition of both tests for lists.
 */
#include "engine/blocks/tables/cell_lines.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "engine/blocks/paragraphs/column_lines.h"
#include "engine/content/reading/amounts.h"
#include "platform/base/text.h"

namespace tavro {
// Needs at least one word, as the last blank is taken off again. Besides amounts, whatever has a
// digit and no letter counts, such as "3 - 4".
bool IsNumber(const PageSheet& sheet, const WordIndices& words) {
    std::u16string text;
    for (const uint32_t word : words) text += std::u16string(TextOfWord(sheet, word)) + u' ';
    text.pop_back();
    return IsAmount(text) || (std::ranges::any_of(text, base::IsDigit) && std::ranges::none_of(text, base::IsLetter));
}

bool GoesOnBelow(const PageSheet& sheet, const WordIndices& above, const WordIndices& line, double widest) {
    // Comes before the test for numbers, which would part a date whose halves are both numbers.
    if (IsDateWith(TextOfWord(sheet, above.back()), TextOfWord(sheet, line[0]))) return true;
    if (IsNumber(sheet, above) && IsNumber(sheet, line)) return false;
    Span first = kNowhere, before = kNowhere;
    for (const uint32_t i : line) {
        const SheetWord& word = sheet.words[i];
        // A word may be in several pieces: those up to the next blank had to fit above together.
        if (i != line[0] && word.followsBlank) break;
        first = first.United({word.left, word.right});
    }
    for (const uint32_t i : above) before = before.United({sheet.words[i].left, sheet.words[i].right});
    // With 80 points above, a blank of 3 and a first word of 20, 103 is more than a `widest` of
    // 100: the line goes on. A word of 12 makes 95 and would have had room.
    return before.Width() + kUsualBlank * sheet.words[line[0]].size + first.Width() > widest;
}

bool AreLinesOfLabels(const PageSheet& sheet, const std::vector<std::vector<WordIndices>>& cells) {
    constexpr size_t kMostLines = 6;
    return !cells.empty() && cells[0].size() > 1 && cells[0].size() <= kMostLines &&
           std::ranges::all_of(cells, [&](const std::vector<WordIndices>& lines) {
               return lines.size() == cells[0].size() &&
                      std::ranges::none_of(lines, [&](const WordIndices& line) { return IsNumber(sheet, line); });
           });
}

std::vector<size_t> GapsBetweenTexts(const PageSheet& sheet, const SheetLine& line) {
    constexpr size_t kLongestLabel = 3;  // words, as a date has
    std::vector<size_t> gaps = line.tabs;
    if (gaps.empty() || gaps[0] > kLongestLabel) return gaps;
    const auto isLabel = [&](size_t place) {
        const std::u16string_view text = TextOfWord(sheet, line.words[place]);
        return !HasCents(text) && (std::ranges::none_of(text, base::IsLetter) || IsLabel(text));
    };
    const auto places = std::views::iota(size_t{0}, gaps[0]);
    // If "7" stands in front of the first gap, tabs of {1, 4} become {4}. An amount with cents
    // keeps its gap.
    if (std::ranges::all_of(places, isLabel)) gaps.erase(gaps.begin());
    return gaps;
}

std::vector<Span> GapsIn(const PageSheet& sheet, const SheetLine& line) {
    constexpr double kWider = 2;
    const std::vector<size_t> places = GapsBetweenTexts(sheet, line);
    std::vector<Span> gaps;
    double blank = 0;
    for (size_t i = 1; i < line.words.size(); ++i) {
        const Span own{WordAt(sheet, line, i - 1).right, WordAt(sheet, line, i).left};
        // A gap behind a label is in `line.tabs` but not in `places`. It mustn't count as a blank
        // either, or it would hide the other gaps.
        if (std::ranges::count(places, i) > 0)
            gaps.push_back(own);
        else if (std::ranges::count(line.tabs, i) == 0)
            blank = std::max(blank, own.Width());
    }
    // With blanks of up to 4 points, a gap of 8 goes and one of 9 stays.
    std::erase_if(gaps, [&](const Span& gap) { return gap.Width() <= kWider * blank; });
    return gaps;
}

bool EndsWithNumber(const PageSheet& sheet, const WordIndices& words) {
    return !words.empty() && base::IsDigit(TextOfWord(sheet, words.back()).back());
}

// Holds for no lines at all, too. Each right end is compared with the first line's.
bool AreListed(const PageSheet& sheet, std::span<const SheetLine> lines) {
    return std::ranges::all_of(lines, [&](const SheetLine& line) {
        return EndsWithNumber(sheet, line.words) && AreAtOnePlace(line.right, lines[0].right);
    });
}

bool IsWithinList(const PageSheet& sheet, const SheetLine& line, std::span<const SheetLine> lines) {
    constexpr double kFarthest = 6;  // of the size of letters
    // A distance of 0 is left out, or the line would be its own neighbour.
    const auto isNear = [&](double distance) { return distance > 0 && distance < kFarthest * line.size; };
    const auto isListed = [&](const SheetLine& other) {
        return AreAtOnePlace(other.right, line.right) && EndsWithNumber(sheet, other.words);
    };
    if (!EndsWithNumber(sheet, line.words)) return false;
    // The first and the last one have others on one side alone, whose numbers look like theirs.
    const auto isAlike = [&](const SheetLine& other) {
        // "12" is like "47", but not like "7".
        const auto haveOneSort = [](char16_t a, char16_t b) {
            return a == b || (base::IsDigit(a) && base::IsDigit(b));
        };
        return isNear(std::abs(other.y - line.y)) && isListed(other) &&
               std::ranges::equal(LastWord(sheet, line), LastWord(sheet, other), haveOneSort);
    };
    // Two alike lines will do on either side. Between one above and one below, the numbers may
    // differ in length, as 9 does between 8 and 10.
    return std::ranges::count_if(lines, isAlike) > 1 ||
           (std::ranges::any_of(lines, [&](const auto& one) { return isNear(line.y - one.y) && isListed(one); }) &&
            std::ranges::any_of(lines, [&](const auto& one) { return isNear(one.y - line.y) && isListed(one); }));
}

}  // namespace tavro
