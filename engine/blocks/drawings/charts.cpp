/*
 * Finds charts by the numbers that count along their axes, in two separate ways.
 * TakeLabelsOfCharts hands a page to a ChartReader, which looks for plots with grid lines, merges
 * them with the drawn groups, and then widens the box of each group that proves to be a chart:
 * first over the numbers and labels of its axes, then over titles and legend until nothing more is
 * added. HasAxis changes nothing: it tells from values and places whether given words form an
 * axis. Heights grow downwards, so what has the larger y stands lower.
 */
#include "engine/blocks/drawings/charts.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <iterator>
#include <optional>
#include <string_view>
#include <utility>

#include "engine/blocks/sheet/sheet_lines.h"
#include "platform/base/median.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/base/written_numbers.h"

namespace tavro {
namespace {

constexpr double kSmaller = 0.93, kOtherSize = 0.5;  // than the text of the page, and points
constexpr size_t kLeastNumbers = 3;
constexpr double kLeastSide = 40;
constexpr double kNear = 16;  // points, from a plot to its numbers and titles

// Borrows both pointers: the word belongs to the sheet and the frame to the caller's list, so
// neither may change while these are in use.
struct AxisNumber {
    const SheetWord* word;
    double value;
    const Rect* frame;  // the smallest one around it, or null

    // A number without a frame is never apart, nor is one whose frame also holds the middle of the
    // other, as the border around a whole chart does.
    bool IsApartFrom(const AxisNumber& other) const { return frame && !frame->Contains(MiddleOfWord(*other.word)); }
};

// Reads the digits with a full stop as decimal point first and with a comma only if that fails, so
// a text that allows both gets the first reading. A minus sign or brackets make the value
// negative: (12) counts as -12.
std::optional<double> ValueOf(std::u16string_view text) {
    const std::optional<base::WrittenNumber> number = base::ParseWrittenNumber(text);
    if (!number) return {};
    for (const char16_t point : {u'.', u','}) {
        const std::optional<base::DigitsReading> digits = base::ReadDigits(number->digits, point);
        if (!digits) continue;
        // The added 0 keeps the text a complete real number where there are no decimals: 12
        // becomes 12.0, and 12.5 becomes 12.50.
        const double value = base::ParseReal(digits->whole + '.' + digits->decimals + '0').value_or(0);
        return number->sign == base::WrittenNumber::Sign::Minus || number->isInBrackets ? -value : value;
    }
    return {};
}

// Whether some numbers stand in one line and count on by equal steps, equally far from each other.
bool CountOn(std::vector<AxisNumber> numbers, float SheetWord::*side, bool isLevel) {
    constexpr double kEven = 0.15;  // of the distance between two
    const auto along = [&](const AxisNumber& one) { return isLevel ? MiddleOfWord(*one.word).x : one.word->y; };
    for (const AxisNumber& first : numbers) {
        std::vector<AxisNumber> line;
        std::ranges::copy_if(numbers, std::back_inserter(line),
                             [&](const AxisNumber& one) { return AreAtOnePlace(one.word->*side, first.word->*side); });
        std::ranges::sort(line, {}, along);
        for (size_t i = 2; i < line.size(); ++i) {
            const double step = line[i].value - line[i - 1].value, before = line[i - 1].value - line[i - 2].value;
            const double gap = along(line[i]) - along(line[i - 1]), gapBefore = along(line[i - 1]) - along(line[i - 2]);
            const bool areApart = line[i].IsApartFrom(line[i - 1]) && line[i - 1].IsApartFrom(line[i]) &&
                                  line[i - 2].IsApartFrom(line[i]);
            // Equal values are no axis, so a step of 0 is refused. Two numbers at one place have a
            // gap of 0, which the strict comparison refuses as well.
            if (step != 0 && std::abs(step - before) < kEven * std::abs(step) &&
                std::abs(gap - gapBefore) < kEven * gap && !areApart)
                return true;
        }
    }
    return false;
}

class ChartReader {
  public:
    // Keeps references to the sheet and the lines, which must outlive the reader. The usual size
    // is a median weighted by the characters of each word, so that many short labels don't
    // outweigh the running text.
    ChartReader(const PageSheet& sheet, const std::vector<Rect>& lines) : sheet_(sheet), lines_(lines) {
        std::vector<base::WeightedValue> sizes;
        for (const SheetWord& word : sheet.words)
            sizes.push_back({word.size, static_cast<double>(word.end - word.start)});
        usual_ = base::MedianOf(std::move(sizes));
        for (uint32_t i = 0; i < sheet.words.size(); ++i) {
            const std::u16string_view text = TextOfWord(sheet, i);
            const SheetWord& word = sheet.words[i];
            // Looser than ValueOf: anything with a digit and no letter will do, such as 50%,
            // because only its place and size matter here.
            const bool isNumber =
                std::ranges::any_of(text, base::IsDigit) && std::ranges::none_of(text, base::IsLetter);
            if (isNumber) numbers_.push_back({BoxOfWord(word), word.size});
        }
    }

    void Read(std::vector<DrawnGroup>& groups) const {
        constexpr size_t kMostGroups = 300;
        if (groups.size() > kMostGroups) return;
        const std::vector<Rect> plots = PlotsWithGrid();
        // Plots join the groups before these are merged, so that a grid and the shapes drawn over
        // it end up as one group and get their labels together.
        for (const Rect& plot : plots) groups.push_back({plot, 0, 1});
        if (!plots.empty()) MergeOverlapping(groups);
        for (DrawnGroup& group : groups) {
            if (group.images > 0 || std::min(group.box.Width(), group.box.Height()) < kLeastSide) continue;
            // Where no grid shows what it is, small letters do.
            const auto isOver = [&](const Rect& plot) { return Overlap(plot, group.box); };
            // With usual letters of 10 points, a group without a grid needs axis numbers of at
            // most 9.3 points. One that overlaps a grid may have them in any size.
            const double most = std::ranges::any_of(plots, isOver) ? HUGE_VAL : kSmaller * usual_;
            const double size = TakeAxes(group.box, most);
            // Each title widens the box and may bring others into reach, so this repeats until a
            // pass adds nothing. It ends because the box only grows, and only over a limited
            // number of boxes.
            while (size > 0 && TakeTitles(groups, size, group.box)) {
            }
        }
    }

  private:
    struct Number {
        Rect box;
        double size;
    };

    // Lines that begin and end at the same places, half of which at least have a number at their end: those of a table
    // have their texts in between.
    std::vector<Rect> PlotsWithGrid() const {
        constexpr size_t kMostRules = 500;
        std::vector<Rect> plots, rules = sheet_.rules;
        if (rules.size() > kMostRules) return plots;
        while (!rules.empty()) {
            // A copy, since the erasing below moves the elements of the list. The rule always
            // matches itself, so each round takes out at least one and the loop ends.
            const Rect one = rules.front();
            const bool isLevel = IsLevel(one);
            const auto placeOf = [&](const Rect& box) { return isLevel ? MiddleOf(box).y : MiddleOf(box).x; };
            std::vector<Rect> grid;
            std::erase_if(rules, [&](const Rect& rule) {
                const double start = isLevel ? rule.x0 - one.x0 : rule.y0 - one.y0;
                const double end = isLevel ? rule.x1 - one.x1 : rule.y1 - one.y1;
                const bool isSame = std::max(std::abs(start), std::abs(end)) < kAtOnePlace;
                if (isSame) grid.push_back(rule);
                return isSame;
            });
            if (std::max(one.Width(), one.Height()) < kLeastSide) continue;
            std::ranges::sort(grid, {}, placeOf);
            // Lines drawn twice at one place count once, or they would distort the share of those
            // with numbers. This relies on the sorting before it.
            const auto again = std::ranges::unique(
                grid, [&](const Rect& a, const Rect& b) { return AreAtOnePlace(placeOf(a), placeOf(b)); });
            grid.erase(again.begin(), again.end());
            const auto hasNumber = [&](const Rect& rule) {
                return std::ranges::any_of(numbers_, [&](const Number& number) {
                    // Level lines look for their number to the left of their start, upright ones
                    // below their lower end. A gap down to -1 lets the two touch slightly.
                    const double gap = isLevel ? rule.x0 - number.box.x1 : number.box.y0 - rule.y1;
                    return gap > -1 && gap < kNear && std::abs(placeOf(number.box) - placeOf(rule)) < 2 * kAtOnePlace;
                });
            };
            const auto numbered = static_cast<size_t>(std::ranges::count_if(grid, hasNumber));
            // Of six lines three must have numbers, of seven already four. The plot then reaches
            // from the first line to the last, without the numbers.
            if (numbered >= kLeastNumbers && 2 * numbered >= grid.size())
                plots.push_back(grid.front().United(grid.back()));
        }
        return plots;
    }

    // Returns the size of their letters, or 0 if there are none.
    double TakeAxes(Rect& plot, double most) const {
        constexpr double kOver = 6;
        const Rect beside{plot.x0 - kNear, plot.y0 - kOver, plot.x0 + 1, plot.y1 + kOver};
        const Rect below{plot.x0 - kOver, plot.y1 - 1, plot.x1 + kOver, plot.y1 + kNear};
        Rect whole = plot;
        size_t numbers = 0, labels = 0;
        double size = 0;
        for (const Number& number : numbers_) {
            if (number.size > most || !beside.Contains({number.box.x1, MiddleOf(number.box).y})) continue;
            // The last number found sets the size that the words below must match to within half a
            // point. If there was none it stays 0, and the count at the end refuses the group.
            size = number.size;
            whole = whole.United(number.box);
            ++numbers;
        }
        for (const SheetWord& word : sheet_.words) {
            const Rect box = BoxOfWord(word);
            if (std::abs(word.size - size) > kOtherSize || !below.Contains({MiddleOf(box).x, box.y0})) continue;
            whole = whole.United(box);
            ++labels;
        }
        if (numbers < kLeastNumbers || labels < kLeastNumbers) return 0;
        plot = whole;
        return size;
    }

    // Adds the titles and the legend to a chart. Returns whether there were any that it didn't have yet.
    bool TakeTitles(const std::vector<DrawnGroup>& groups, double size, Rect& chart) const {
        constexpr double kFar = 36, kLetters = 0.95, kWidest = 0.5;
        const Rect before = chart;
        for (const DrawnGroup& group : groups) {  // a title that runs upwards
            const Point middle = MiddleOf(group.box);
            // With letters of 8 points, such a title is less than 16 wide and begins less than 24
            // points left of the chart.
            if (group.box.Width() < 2 * size && group.box.x0 > chart.x0 - kNear - size && middle.x < chart.x0 &&
                middle.y > chart.y0 && middle.y < chart.y1)
                chart = chart.United(group.box);
        }
        for (const Rect& line : lines_) {
            // Passes over lines with larger letters than the axes, those more than 36 points away,
            // and those wider than half the chart, which are more likely running text.
            if (line.Height() / kLetters > size + kOtherSize || !Overlap(chart, line, kFar) ||
                line.Width() > kWidest * chart.Width())
                continue;
            const double aside = std::abs(MiddleOf(line).x - MiddleOf(chart).x);
            // A title below must have its middle within a quarter of the chart's width from that
            // of the chart. Small letters are required here even if a grid let larger ones pass as
            // axis numbers; a line with a marker needs neither.
            const bool isTitle = size < kSmaller * usual_ && aside < kWidest * chart.Width() / 2 &&
                                 line.y0 > chart.y1 - 1 && line.y0 < chart.y1 + kNear;
            if (const Rect marker = MarkerOf(line, size, groups); !marker.IsEmpty()) {
                chart = chart.United(line).United(marker);
            } else if (isTitle) {
                chart = chart.United(line);
            }
        }
        return !(before == chart);
    }

    // The mark that is drawn in front of a line of a legend, or nothing. Some of these have become signs.
    Rect MarkerOf(const Rect& line, double size, const std::vector<DrawnGroup>& groups) const {
        constexpr double kLongest = 30;
        const Rect place{line.x0 - kLongest, line.y0, line.x0 + size, line.y1};
        const auto isMarker = [&](const Rect& mark) { return mark.Width() < kLongest && Overlap(place, mark); };
        const auto isSign = [&](const SheetWord& word) {
            return sheet_.text[word.start] == kBullet && place.Contains(MiddleOfWord(word));
        };
        const bool isThere = std::ranges::any_of(sheet_.words, isSign) || std::ranges::any_of(sheet_.rules, isMarker) ||
                             std::ranges::any_of(groups, isMarker, &DrawnGroup::box);
        return isThere ? place : Rect{};
    }

    const PageSheet& sheet_;
    const std::vector<Rect>& lines_;
    std::vector<Number> numbers_;
    double usual_ = 0;
};

}  // namespace

bool HasAxis(const PageSheet& sheet, const std::vector<const SheetWord*>& words, const std::vector<Rect>& frames) {
    constexpr size_t kMost = 1000;
    const auto frameOf = [&](const SheetWord& word) {
        const Rect* smallest = nullptr;
        // With too many frames to compare, all numbers count as unframed, and then frames can't
        // rule out an axis.
        if (frames.size() > kMostCompared) return smallest;
        for (const Rect& frame : frames) {
            if (frame.Contains(MiddleOfWord(word)) && (!smallest || AreaOf(frame) < AreaOf(*smallest)))
                smallest = &frame;
        }
        return smallest;
    };
    std::vector<AxisNumber> numbers;
    for (const SheetWord* word : words) {
        if (const std::optional<double> value = ValueOf(TextOfWord(sheet, *word)))
            numbers.push_back({word, *value, nullptr});
    }
    if (numbers.size() < kLeastNumbers || words.size() > kMost) return false;
    for (AxisNumber& number : numbers) number.frame = frameOf(*number.word);
    // For a row, no other word may stand above the number and share some of its width; what is
    // below doesn't matter. For a column, no other word may stand at its height. Words are told
    // apart by address, so the number must be the very object in the list.
    const auto isAlone = [&](const SheetWord& number, bool isLevel) {
        return std::ranges::none_of(words, [&](const SheetWord* other) {
            if (other == &number) return false;
            const float below = number.y - other->y;
            return isLevel ? below > number.size / 2 && other->left < number.right && other->right > number.left
                           : std::abs(below) < number.size / 2;
        });
    };
    // A row shares its y. A column shares its left or its right edge: 5, 10 and 100 set flush
    // right have only the latter in common.
    for (const auto& [side, isLevel] :
         {std::pair{&SheetWord::y, true}, {&SheetWord::left, false}, {&SheetWord::right, false}}) {
        std::vector<AxisNumber> alone;
        std::ranges::copy_if(numbers, std::back_inserter(alone),
                             [&](const AxisNumber& one) { return isAlone(*one.word, isLevel); });
        if (CountOn(std::move(alone), side, isLevel)) return true;
    }
    return false;
}

void TakeLabelsOfCharts(const PageSheet& sheet, const std::vector<Rect>& lines, std::vector<DrawnGroup>& groups) {
    // A page without words has no usual size of letters and no labels to take.
    if (!sheet.words.empty()) ChartReader(sheet, lines).Read(groups);
}

}  // namespace tavro
