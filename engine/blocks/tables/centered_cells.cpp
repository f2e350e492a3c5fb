/*
 * Finds tables by how their texts stand beside each other. Words become lines of cells; where a
 * line hangs beside the one above, lower by less than a line, the range of lines around the two is
 * split into columns and bands, and bands are joined until their columns have one middle. Y grows
 * downwards, and ranges leave out their end.
 */
#include "engine/blocks/tables/centered_cells.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <utility>

#include "engine/blocks/tables/cell_tables.h"

namespace tavro {
namespace {

// What a column has on some lines.
struct StackedText {
    Span sides = kNowhere, heights = kNowhere;  // the latter of its baselines
    WordIndices words = {};

    void Add(const StackedText& other) {
        sides = sides.United(other.sides);
        heights = heights.United(other.heights);
        words.insert(words.end(), other.words.begin(), other.words.end());
    }
};
struct CellsOfLine {
    double y, size;
    std::vector<StackedText> cells = {};
};
// Lines that stand beside each other or between one another, or all those of a row.
struct Band {
    double size;  // of its first letters
    std::map<size_t, StackedText> columns = {};

    // Whether they may be one row: the texts of all columns have the same middle.
    bool HasOneMiddle() const {
        // With letters of 10 the middles may differ by less than 1.2. Baselines at 100 and 112 in
        // one column and a single one at 106 in the next both have the middle 106.
        constexpr double kSame = 0.12;  // of the size of letters
        Span middles = kNowhere;
        for (const auto& [column, text] : columns)
            middles = middles.United({text.heights.Middle(), text.heights.Middle()});
        return middles.Width() < kSame * size;
    }
    // A single column agrees with itself, so a row needs a second one to compare.
    bool IsRow() const { return columns.size() > 1 && HasOneMiddle(); }
};

class MiddleTableFinder {
  public:
    MiddleTableFinder(const PageSheet& sheet, const LinePitches& pitches) : sheet_(sheet), pitches_(pitches) {}

    std::vector<PlacedTable> Find(const WordIndices& words) {
        std::vector<PlacedTable> tables;
        if (words.empty()) return tables;
        for (const SheetLine& line : LinesOfWords(sheet_, words)) AddLine(line);
        for (size_t i = 1; i < lines_.size(); ++i) {
            if (!IsBetween(i)) continue;
            const auto [first, end] = Spread(i);
            if (std::optional<PlacedTable> table = TableOf(first, end)) {
                tables.push_back(std::move(*table));
                // `end` is the first line behind the table and the loop steps once more, so the
                // next pair to test is `end` and the line below it. Without a table the search
                // goes on with the very next pair.
                i = end;
            }
        }
        return tables;
    }

  private:
    void AddLine(const SheetLine& line) {
        CellsOfLine& added = lines_.emplace_back(CellsOfLine{line.y, line.size});
        // Tabs are the places in a line where a further cell begins: five words with a tab at 2
        // give the bounds 0, 2 and 5, hence the words 0 to 1 and 2 to 4. A line without tabs is
        // one cell.
        std::vector<size_t> starts{0};
        starts.insert(starts.end(), line.tabs.begin(), line.tabs.end());
        starts.push_back(line.words.size());
        for (size_t i = 1; i < starts.size(); ++i) {
            StackedText& cell = added.cells.emplace_back();
            for (size_t k = starts[i - 1]; k < starts[i]; ++k) {
                const SheetWord& word = WordAt(sheet_, line, k);
                cell.Add({{word.left, word.right}, {line.y, line.y}, {line.words[k]}});
            }
        }
    }

    // Whether a line stands beside the one above, and lower by less than a line.
    bool IsBetween(size_t line) const {
        constexpr double kMost = 0.8;  // of the size of letters
        const CellsOfLine &above = lines_[line - 1], &own = lines_[line];
        const double lower = own.y - above.y, size = std::min(own.size, above.size);
        // Positive only if the two lines don't overlap sideways, whichever is on the left. With
        // letters of 10, a line from 200 to 260 beside one from 50 to 150 has a gap of 50, more
        // than the 10 it needs, and may be less than 8 lower.
        const double gap = std::max(own.cells.front().sides.left - above.cells.back().sides.right,
                                    above.cells.front().sides.left - own.cells.back().sides.right);
        return lower > kOnOneLine * size && lower < kMost * size && gap > size;
    }

    // The lines around these two that leave the gap between them free.
    std::pair<size_t, size_t> Spread(size_t line) const {
        constexpr double kLeastGap = 0.5;  // of the size of letters
        const bool isLeft = lines_[line].cells.front().sides.left < lines_[line - 1].cells.front().sides.left;
        const auto &left = lines_[isLeft ? line : line - 1].cells, &right = lines_[isLeft ? line - 1 : line].cells;
        Span gap{left.back().sides.right, right.front().sides.left};
        // Takes a line if it is near its neighbour and keeps the gap open; a refused line leaves
        // the gap as it was. In a gap from 150 to 200, a cell from 160 to 170 begins left of the
        // middle, 175, and leaves 170 to 200. One from 50 to 198 would leave 2, while letters of
        // 10 need 5.
        const auto take = [&](size_t next, size_t from) {
            const double size = lines_[from].size;
            if (std::abs(lines_[next].y - lines_[from].y) > kToNextLine * size) return false;
            Span free = gap;
            for (const StackedText& cell : lines_[next].cells) {
                if (cell.sides.left < (gap.left + gap.right) / 2)
                    free.left = std::max(free.left, cell.sides.right);
                else
                    free.right = std::min(free.right, cell.sides.left);
            }
            if (free.right - free.left < kLeastGap * size) return false;
            gap = free;
            return true;
        };
        // Both directions narrow the same gap, so lines taken below limit what may be taken above.
        size_t first = line - 1, end = line + 1;
        while (end < lines_.size() && take(end, end - 1)) ++end;
        while (first > 0 && take(first - 1, first)) --first;
        return {first, end};
    }

    // Words that stand above one another are a column.
    std::vector<Span> ColumnsOf(size_t first, size_t end) const {
        std::vector<Span> sides, columns;
        for (size_t i = first; i < end; ++i) {
            for (const StackedText& cell : lines_[i].cells) sides.push_back(cell.sides);
        }
        // In this order a text can only meet the last column so far. Sides of 50 to 150, 60 to 120
        // and 200 to 260 become the columns 50 to 150 and 200 to 260.
        std::ranges::sort(sides, {}, &Span::left);
        for (const Span& one : sides) {
            if (columns.empty() || one.left > columns.back().right) columns.push_back(one);
            columns.back() = columns.back().United(one);
        }
        return columns;
    }

    std::vector<Band> BandsOf(size_t first, size_t end, const std::vector<Span>& columns) const {
        constexpr double kHeight = 0.7, kBelow = 0.1;  // of letters
        std::vector<Band> bands;
        double bottom = -HUGE_VAL;
        for (size_t i = first; i < end; ++i) {
            const CellsOfLine& line = lines_[i];
            // With letters of 10, a line at 106 reaches up to 99, above the foot of the line at
            // 100, which is 101, so both share a band. The infinite start makes the first line
            // open one, which `bands.back()` needs.
            if (line.y - kHeight * line.size > bottom) bands.push_back({line.size});
            bottom = line.y + kBelow * line.size;
            for (const StackedText& cell : line.cells) {
                // The columns were made of these same texts and go from left to right, so the
                // first that ends behind a text's left side holds it.
                const auto column =
                    std::ranges::find_if(columns, [&](const Span& one) { return cell.sides.left < one.right; });
                bands.back().columns[static_cast<size_t>(column - columns.begin())].Add(cell);
            }
        }
        return bands;
    }

    // A row ends as soon as its texts have the same middle.
    static std::vector<Band> JoinToMiddles(const std::vector<Band>& bands) {
        constexpr size_t kMost = 12;
        std::vector<Band> rows;
        for (size_t i = 0; i < bands.size(); ++i) {
            Band row = bands[i];
            size_t end = i + 1;
            // Adds the bands below, up to twelve with the first, until the middles agree. If they
            // don't, the first band is kept alone and the next one starts a try of its own.
            while (!row.IsRow() && end < std::min(bands.size(), i + kMost)) {
                for (const auto& [column, text] : bands[end++].columns) row.columns[column].Add(text);
            }
            const bool isWhole = row.IsRow();
            rows.push_back(isWhole ? std::move(row) : bands[i]);
            if (isWhole) i = end - 1;
        }
        return rows;
    }

    std::optional<PlacedTable> TableOf(size_t first, size_t end) const {
        std::vector<Band> rows = JoinToMiddles(BandsOf(first, end, ColumnsOf(first, end)));
        // Headings and other texts above and below
        while (!rows.empty() && rows.back().columns.size() < 2) rows.pop_back();
        rows.erase(rows.begin(), std::ranges::find_if(rows, [](const Band& row) { return row.columns.size() > 1; }));
        // One row whose middles differ rejects the whole range, not just that row.
        if (rows.size() < 2 || !std::ranges::all_of(rows, &Band::HasOneMiddle)) return {};
        CellGrid grid;
        for (size_t i = 0; i < rows.size(); ++i) {
            for (const auto& [column, text] : rows[i].columns) {
                grid.texts.resize(std::max(grid.texts.size(), column + 1), kNowhere);
                grid.texts[column] = grid.texts[column].United(text.sides);
                grid.cells.push_back({i, column, 1, 1, text.words});
            }
        }
        grid.xs = EdgesOfColumns(grid.texts);
        grid.ys = EdgesOfRows(sheet_, grid.cells);
        FillGaps(grid);
        return TableOfCells(sheet_, grid, pitches_);
    }

    const PageSheet& sheet_;
    const LinePitches& pitches_;
    std::vector<CellsOfLine> lines_;
};

}  // namespace

std::vector<PlacedTable> FindTablesOfCenteredCells(const PageSheet& sheet, const WordIndices& words,
                                                   const LinePitches& pitches) {
    return MiddleTableFinder(sheet, pitches).Find(words);
}

}  // namespace tavro
