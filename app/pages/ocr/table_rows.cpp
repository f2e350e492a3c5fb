#include "app/pages/ocr/table_rows.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <numeric>
#include <optional>
#include <utility>

#include "engine/api/page_tables.h"
#include "platform/base/median.h"
#include "platform/base/text.h"

namespace rireriredor::pages {
namespace {

// "1.171,62", "(30 %)", "3,00 EUR".
bool AreFigures(const OcrLine& line) {
    constexpr ptrdiff_t kMostLetters = 3;
    ptrdiff_t figures = 0;
    for (const OcrWord& word : line.words) {
        const ptrdiff_t digits = std::ranges::count_if(word.text, base::IsDigit);
        if (std::ranges::count_if(word.text, base::IsLetterOrDigit) - digits > kMostLetters) return false;
        figures += digits > 0;
    }
    return 2 * figures > std::ssize(line.words);
}

// The lines of one turn in rows and columns, each as it is: the recogniser has joined what stands close together.
tavro::PageTextLayout Arranged(const std::vector<OcrLine>& lines, int32_t turn) {
    std::vector<base::WeightedValue> heights;
    for (const OcrLine& line : lines) heights.push_back({line.box.Height(), 1});
    const double height = base::MedianOf(std::move(heights));
    tavro::PageTextItems items;
    for (size_t i = 0; i < lines.size(); ++i) {
        const OcrLine& line = lines[i];
        if (line.words[0].turn != turn) continue;
        std::u16string text;
        for (const OcrWord& word : line.words) text += (text.empty() ? u"" : u" ") + word.text;
        // The boxes hug the letters, so their middles vary less than their ends.
        items.words.push_back({.left = line.box.x0,
                               .right = line.box.x1,
                               .y = -(line.box.y0 + line.box.y1) / 2,
                               .height = height,
                               .text = std::move(text),
                               .order = static_cast<int32_t>(i),
                               .opensCell = true});
    }
    return ArrangeTextItems(std::move(items));
}

// Finds what is one row: a label with the figures behind it, and numbers before it. Of text in columns each is read for
// itself, also where numbers count its lines.
class RowFinder {
  public:
    explicit RowFinder(const std::vector<OcrLine>& lines) : lines_(lines), rows_(lines.size()) {
        std::iota(rows_.begin(), rows_.end(), size_t{0});
    }

    void Find(const tavro::PageTextLayout& layout) {
        using Column = std::pair<int32_t, int32_t>;  // with its table
        std::map<Column, ptrdiff_t> figures;         // more of them than of texts
        for (const tavro::PageTextRow& row : layout.rows) {
            for (const tavro::PageTextCell& cell : row.cells) {
                figures[{row.table, cell.column}] += AreFigures(LineOf(cell)) ? 1 : -1;
            }
        }
        std::map<Column, std::vector<std::vector<size_t>>> found;  // by the column of their labels
        for (const tavro::PageTextRow& row : layout.rows) {
            std::vector<size_t> lines;
            std::optional<Column> label;
            bool hasFigures = false;
            const auto end = [&] {
                if (hasFigures) found[*label].push_back(lines);
                lines.clear();
                label.reset();
                hasFigures = false;
            };
            for (const tavro::PageTextCell& cell : row.cells) {
                const Column column{row.table, cell.column};
                const bool isFigure = figures[column] > 0;
                if (!isFigure && label) end();
                if (!isFigure && LineOf(cell).words.size() <= kLongestLabel) label = column;
                hasFigures |= isFigure && label;
                for (const int32_t line : cell.words) lines.push_back(static_cast<size_t>(line));
            }
            end();
        }
        for (const auto& [column, rows] : found) {
            if (rows.size() < kLeastRows) continue;
            for (const std::vector<size_t>& row : rows) {
                for (const size_t line : row) rows_[line] = *std::ranges::min_element(row);
            }
        }
    }

    // One line names the row of all.
    size_t RowOf(size_t line) const { return rows_[line]; }

  private:
    static constexpr size_t kLongestLabel = 8;  // words: text in columns has more
    static constexpr size_t kLeastRows = 3;     // figures stand beside a text by chance, too

    const OcrLine& LineOf(const tavro::PageTextCell& cell) const { return lines_[static_cast<size_t>(cell.words[0])]; }

    const std::vector<OcrLine>& lines_;
    std::vector<size_t> rows_;
};

}  // namespace

std::vector<OcrLine> JoinTableRows(std::vector<OcrLine> lines) {
    constexpr int32_t kTurns = 4;
    RowFinder table(lines);
    for (int32_t turn = 0; turn < kTurns; ++turn) table.Find(Arranged(lines, turn));
    std::vector<size_t> order(lines.size());
    std::iota(order.begin(), order.end(), size_t{0});
    std::ranges::stable_sort(order, {}, [&](size_t line) { return std::pair(table.RowOf(line), lines[line].box.x0); });
    std::vector<OcrLine> joined;
    size_t row = lines.size();
    for (const size_t line : order) {
        if (std::exchange(row, table.RowOf(line)) != table.RowOf(line)) joined.emplace_back();
        std::ranges::move(lines[line].words, std::back_inserter(joined.back().words));
    }
    return joined;
}

}  // namespace rireriredor::pages
