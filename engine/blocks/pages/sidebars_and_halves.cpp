/*
 * Finds where a page falls into parts that are read one after the other, and deals out its words
 * and boxes to them. FindSidebar tries coloured areas first and then a single high line; HalvesOf
 * tries the middle of a wide sheet and cuts there with PartsAt. Words are passed as indices into
 * the sheet, which stays unchanged.
 */
#include "engine/blocks/pages/page_columns.h"

#include <algorithm>

#include "engine/blocks/sheet/table_rules.h"

namespace tavro {
namespace {

// Whether most lines before a place stand on one with a line behind it, as names do before what is filled in.
bool AreLabels(const PageSheet& sheet, const WordIndices& words, double x) {
    constexpr double kSameLine = 1.5;
    std::vector<double> before, behind;
    for (const uint32_t i : words) (sheet.words[i].left < x ? before : behind).push_back(sheet.words[i].y);
    SortPlaces(before, kSameLine);
    std::ranges::sort(behind);
    // The search gives the first place from y - 1.5 on, which must also be less than y + 1.5: for
    // 100, 101 counts and 102 doesn't. It needs behind to be sorted.
    const auto isBeside = [&](double y) {
        const auto found = std::ranges::lower_bound(behind, y - kSameLine);
        return found != behind.end() && *found < y + kSameLine;
    };
    return AreMostly(before, isBeside);
}

}  // namespace

double FindSidebar(const PageSheet& sheet, const WordIndices& words) {
    constexpr double kNarrowest = 0.15, kWidest = 0.45, kLeastHeight = 0.6, kEdge = 0.03;  // of the page
    constexpr std::ptrdiff_t kLeastWords = 10;
    const auto parts = [&](double x) {
        // The narrower side is measured, so the strip may be on either side: on a sheet 600 wide,
        // x must lie between 90 and 270 or between 330 and 510.
        const double width = std::min(x, sheet.width - x) / sheet.width;
        const auto count = [&](auto test) {
            return std::ranges::count_if(words, [&](uint32_t i) { return test(sheet.words[i]); });
        };
        const auto before = count([&](const SheetWord& word) { return word.right <= x; });
        const auto behind = count([&](const SheetWord& word) { return word.left >= x; });
        // A word that crosses x is in neither count, so the sum falls short and the place is
        // refused.
        return width > kNarrowest && width < kWidest && std::min(before, behind) >= kLeastWords &&
               before + behind == std::ssize(words);
    };
    for (const SheetArea& area : sheet.areas) {
        const bool isAtStart = area.box.x0 < kEdge * sheet.width;
        const bool isAtEnd = area.box.x1 > (1 - kEdge) * sheet.width;
        if (area.color == kWhite || isAtStart == isAtEnd || area.box.Height() < kLeastHeight * sheet.height) continue;
        const double x = isAtStart ? area.box.x1 : area.box.x0;
        if (parts(x)) return x;
    }
    const std::vector<double> lines = FindHighLines(sheet, kLeastHeight * sheet.height);
    return lines.size() == 1 && parts(lines[0]) && !AreLabels(sheet, words, lines[0]) ? lines[0] : 0;
}

std::vector<PagePart> PartsAt(const PageSheet& sheet, double x, const WordIndices& words,
                              const std::vector<Rect>& boxes) {
    std::vector<PagePart> parts{{{}, boxes}, {{}, boxes}};
    for (const uint32_t i : words) parts[sheet.words[i].left > x].words.push_back(i);
    // A box that starts before x is emptied in the second part and any other in the first, so its
    // index stays the same in both.
    for (size_t i = 0; i < boxes.size(); ++i) parts[boxes[i].x0 < x].boxes[i] = {};
    return parts;
}

std::vector<PagePart> HalvesOf(const PageSheet& sheet, const WordIndices& words, const std::vector<Rect>& boxes) {
    constexpr double kGap = 12;
    const double middle = sheet.width / 2;
    // What reaches into the 12 units on either side of the middle crosses: with the middle at 421,
    // a word from 400 to 410 does.
    const auto crosses = [&](double left, double right) { return left < middle + kGap && right > middle - kGap; };
    const bool isWhole =
        sheet.width < 1.25 * sheet.height ||
        std::ranges::any_of(words, [&](uint32_t i) { return crosses(sheet.words[i].left, sheet.words[i].right); }) ||
        std::ranges::any_of(boxes, [&](const Rect& box) {
            return crosses(box.x0, box.x1) && box.Height() > 0.1 * sheet.height;  // no bar over both
        });
    if (isWhole) return {{words, boxes}};
    std::vector<PagePart> halves = PartsAt(sheet, middle, words, boxes);
    constexpr size_t kLeastWords = 40;
    if (std::min(halves[0].words.size(), halves[1].words.size()) < kLeastWords) return {{words, boxes}};
    return halves;
}

}  // namespace tavro
