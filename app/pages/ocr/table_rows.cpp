#include "app/pages/ocr/table_rows.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <numeric>
#include <set>
#include <span>
#include <string_view>
#include <utility>

#include "platform/base/text.h"

namespace rireriredor::pages {
namespace {

constexpr size_t kNone = static_cast<size_t>(-1);

// "1.171,62", "(30 %)", "3,00 EUR".
bool AreFigures(const OcrLine& line) {
    constexpr ptrdiff_t kMostLetters = 3;
    ptrdiff_t figures = 0;
    for (const OcrWord& word : line.words) {
        const auto isDigit = [](char16_t unit) { return unit >= u'0' && unit <= u'9'; };
        const ptrdiff_t digits = std::ranges::count_if(word.text, isDigit);
        if (std::ranges::count_if(word.text, base::IsLetterOrDigit) - digits > kMostLetters) return false;
        figures += digits > 0;
    }
    return 2 * figures > std::ssize(line.words);
}

class TableFinder {
  public:
    explicit TableFinder(std::span<const OcrLine> lines) : lines_(lines), behind_(lines.size(), kNone) {
        for (const OcrLine& line : lines) figures_.push_back(AreFigures(line));
    }

    void Find() {
        constexpr size_t kLongestLabel = 8;  // words: text in columns has more
        for (size_t i = 0; i < lines_.size(); ++i) {
            const size_t left = figures_[i] ? Beside(i, true) : kNone;
            if (left != kNone && lines_[left].words.size() <= kLongestLabel) behind_[i] = left;
        }
        DropFewRows();
        while (AddHeadings()) {
        }
        AddFirstNumbers();
    }

    // One line names the row of all: what stands first before the figures.
    size_t RowOf(size_t line) const {
        while (behind_[line] != kNone) line = behind_[line];
        return line;
    }

  private:
    double MiddleOf(size_t line) const { return (lines_[line].box.y0 + lines_[line].box.y1) / 2; }
    double HeightOf(size_t line, size_t other) const {
        return std::max(lines_[line].box.Height(), lines_[other].box.Height());
    }
    bool ShareTurn(size_t line, size_t other) const {
        return lines_[line].words[0].turn == lines_[other].words[0].turn;
    }

    // The nearest line at the same height.
    size_t Beside(size_t line, bool left) const {
        constexpr double kSameRow = 0.5;  // of a line's height
        size_t nearest = kNone;
        double least = HUGE_VAL;
        for (size_t i = 0; i < lines_.size(); ++i) {
            const double gap = left ? lines_[line].box.x0 - lines_[i].box.x1 : lines_[i].box.x0 - lines_[line].box.x1;
            if (i == line || gap < 0 || gap >= least || !ShareTurn(i, line)) continue;
            if (std::abs(MiddleOf(i) - MiddleOf(line)) > kSameRow * HeightOf(i, line)) continue;
            least = gap;
            nearest = i;
        }
        return nearest;
    }

    size_t Below(size_t line) const {
        size_t nearest = kNone;
        for (size_t i = 0; i < lines_.size(); ++i) {
            const bool isBelow = MiddleOf(i) > MiddleOf(line) + HeightOf(i, line) / 2 && ShareTurn(i, line) &&
                                 lines_[i].box.x0 < lines_[line].box.x1 && lines_[i].box.x1 > lines_[line].box.x0;
            if (isBelow && (nearest == kNone || MiddleOf(i) < MiddleOf(nearest))) nearest = i;
        }
        return nearest;
    }

    // Figures stand beside a text by chance, too.
    void DropFewRows() {
        constexpr size_t kLeastRows = 3;
        std::map<std::string_view, std::set<size_t>> rows;  // with figures, by the block of their labels
        std::vector<size_t> row(lines_.size());
        for (size_t i = 0; i < lines_.size(); ++i) {
            row[i] = RowOf(i);
            if (row[i] != i) rows[lines_[row[i]].block].insert(row[i]);
        }
        for (size_t i = 0; i < lines_.size(); ++i) {
            if (row[i] != i && rows[lines_[row[i]].block].size() < kLeastRows) behind_[i] = kNone;
        }
    }

    // A heading stands over figures, and behind what stands over their labels.
    bool AddHeadings() {
        constexpr size_t kLongestHeading = 3;  // words
        bool hasAdded = false;
        for (size_t i = 0; i < lines_.size(); ++i) {
            if (behind_[i] != kNone || figures_[i] || lines_[i].words.size() > kLongestHeading) continue;
            const size_t left = Beside(i, true), below = left == kNone ? kNone : Below(i);
            if (below == kNone || behind_[below] == kNone) continue;
            if (lines_[RowOf(left)].block != lines_[RowOf(below)].block) continue;
            behind_[i] = left;
            hasAdded = true;
        }
        return hasAdded;
    }

    // Numbers in front of a text may count its lines; they belong to a table when there are figures behind it, too.
    void AddFirstNumbers() {
        const std::vector<size_t> before = behind_;
        for (size_t i = 0; i < lines_.size(); ++i) {
            if (!figures_[i] || before[i] != kNone) continue;
            size_t label = Beside(i, false);
            while (label != kNone && RowOf(label) == i) label = Beside(label, false);
            if (label != kNone && behind_[label] == kNone && std::ranges::count(before, label) > 0) behind_[i] = label;
        }
    }

    std::span<const OcrLine> lines_;
    std::vector<bool> figures_;
    std::vector<size_t> behind_;  // another line of the same row, but for one in each
};

}  // namespace

std::vector<OcrLine> JoinTableRows(std::vector<OcrLine> lines) {
    TableFinder table(lines);
    table.Find();
    std::vector<size_t> order(lines.size()), rows(lines.size());
    std::iota(order.begin(), order.end(), size_t{0});
    std::ranges::transform(order, rows.begin(), [&](size_t line) { return table.RowOf(line); });
    std::ranges::stable_sort(order, {}, [&](size_t line) { return std::pair(rows[line], lines[line].box.x0); });
    std::vector<OcrLine> joined;
    size_t row = kNone;
    for (const size_t line : order) {
        if (std::exchange(row, rows[line]) != rows[line]) joined.emplace_back();
        std::ranges::move(lines[line].words, std::back_inserter(joined.back().words));
    }
    return joined;
}

}  // namespace rireriredor::pages
