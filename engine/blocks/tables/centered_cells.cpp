#include "engine/blocks/tables/centered_cells.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <optional>
#include <utility>

#include "engine/blocks/tables/cell_tables.h"

namespace tavro {
namespace {

// A line of a cell.
struct CellLine {
    Span sides;
    double y, size;
    WordIndices words;
    size_t column = 0;
};
// Lines that stand beside each other or between one another, or all those of a row.
struct Band {
    std::vector<CellLine> lines;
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
                i = end;
            }
        }
        return tables;
    }

  private:
    void AddLine(const SheetLine& line) {
        std::vector<CellLine>& cells = lines_.emplace_back();
        std::vector<size_t> starts{0};
        starts.insert(starts.end(), line.tabs.begin(), line.tabs.end());
        starts.push_back(line.words.size());
        for (size_t i = 1; i < starts.size(); ++i) {
            CellLine cell{{HUGE_VAL, -HUGE_VAL}, line.y, line.size, {}};
            for (size_t k = starts[i - 1]; k < starts[i]; ++k) {
                const SheetWord& word = sheet_.words[line.words[k]];
                cell.words.push_back(line.words[k]);
                cell.sides = {std::min<double>(cell.sides.left, word.left),
                              std::max<double>(cell.sides.right, word.right)};
            }
            cells.push_back(std::move(cell));
        }
    }

    // Whether a line stands beside the one above, and lower by less than a line.
    bool IsBetween(size_t line) const {
        constexpr double kMost = 0.8;  // of the size of letters
        const CellLine &above = lines_[line - 1].front(), &own = lines_[line].front();
        const double lower = own.y - above.y, size = std::min(own.size, above.size);
        return lower > kOnOneLine * size && lower < kMost * size && GapBetween(line - 1, line) > size;
    }
    double GapBetween(size_t one, size_t other) const {
        const auto &a = lines_[one], &b = lines_[other];
        return std::max(b.front().sides.left - a.back().sides.right, a.front().sides.left - b.back().sides.right);
    }

    // The lines around these two that leave the gap between them free.
    std::pair<size_t, size_t> Spread(size_t line) const {
        constexpr double kLeastGap = 0.5;  // of the size of letters
        const bool isLeft = lines_[line].front().sides.left < lines_[line - 1].front().sides.left;
        const auto &left = lines_[isLeft ? line : line - 1], &right = lines_[isLeft ? line - 1 : line];
        Span gap{left.back().sides.right, right.front().sides.left};
        const auto take = [&](size_t next, size_t from) {
            const double size = lines_[from].front().size;
            if (std::abs(lines_[next].front().y - lines_[from].front().y) > kToNextLine * size) return false;
            Span free = gap;
            for (const CellLine& cell : lines_[next]) {
                if (cell.sides.left < (gap.left + gap.right) / 2)
                    free.left = std::max(free.left, cell.sides.right);
                else
                    free.right = std::min(free.right, cell.sides.left);
            }
            if (free.right - free.left < kLeastGap * size) return false;
            gap = free;
            return true;
        };
        size_t first = line - 1, end = line + 1;
        while (end < lines_.size() && take(end, end - 1)) ++end;
        while (first > 0 && take(first - 1, first)) --first;
        return {first, end};
    }

    // Words that stand above one another are a column.
    std::vector<Span> ColumnsOf(size_t first, size_t end) const {
        std::vector<Span> sides, columns;
        for (size_t i = first; i < end; ++i) {
            for (const CellLine& cell : lines_[i]) sides.push_back(cell.sides);
        }
        std::ranges::sort(sides, {}, &Span::left);
        for (const Span& one : sides) {
            if (columns.empty() || one.left > columns.back().right)
                columns.push_back(one);
            else
                columns.back().right = std::max(columns.back().right, one.right);
        }
        return columns;
    }

    std::vector<Band> BandsOf(size_t first, size_t end, const std::vector<Span>& columns) const {
        constexpr double kHeight = 0.7, kBelow = 0.1;  // of letters
        std::vector<Band> bands;
        double bottom = -HUGE_VAL;
        for (size_t i = first; i < end; ++i) {
            const CellLine& line = lines_[i].front();
            if (line.y - kHeight * line.size > bottom) bands.emplace_back();
            bottom = line.y + kBelow * line.size;
            for (const CellLine& cell : lines_[i]) {
                const auto column =
                    std::ranges::find_if(columns, [&](const Span& one) { return cell.sides.left < one.right; });
                bands.back().lines.push_back(cell);
                bands.back().lines.back().column = static_cast<size_t>(column - columns.begin());
            }
        }
        return bands;
    }

    static size_t CountColumns(const Band& band) {
        std::vector<size_t> columns;
        for (const CellLine& line : band.lines) {
            if (std::ranges::count(columns, line.column) == 0) columns.push_back(line.column);
        }
        return columns.size();
    }
    // Whether lines are one row: the texts of all its columns have the same middle.
    static bool IsRow(const Band& band, size_t columns) {
        constexpr double kSame = 0.12;  // of the size of letters
        std::vector<double> middles;
        for (size_t column = 0; column < columns; ++column) {
            double top = HUGE_VAL, bottom = -HUGE_VAL;
            for (const CellLine& line : band.lines) {
                if (line.column != column) continue;
                top = std::min(top, line.y);
                bottom = std::max(bottom, line.y);
            }
            if (bottom >= top) middles.push_back((top + bottom) / 2);
        }
        const auto [least, most] = std::ranges::minmax(middles);
        return most - least < kSame * band.lines[0].size;
    }

    // A row ends as soon as its texts have the same middle.
    static std::vector<Band> JoinToMiddles(const std::vector<Band>& bands, size_t columns) {
        constexpr size_t kMost = 12;
        std::vector<Band> rows;
        for (size_t i = 0; i < bands.size(); ++i) {
            Band row = bands[i];
            size_t end = i + 1;
            while (!(CountColumns(row) > 1 && IsRow(row, columns)) && end < std::min(bands.size(), i + kMost))
                std::ranges::copy(bands[end++].lines, std::back_inserter(row.lines));
            if (CountColumns(row) > 1 && IsRow(row, columns)) {
                rows.push_back(std::move(row));
                i = end - 1;
            } else {
                rows.push_back(bands[i]);
            }
        }
        return rows;
    }

    std::optional<PlacedTable> TableOf(size_t first, size_t end) const {
        const std::vector<Span> columns = ColumnsOf(first, end);
        std::vector<Band> rows = JoinToMiddles(BandsOf(first, end, columns), columns.size());
        // Headings and other texts above and below
        while (!rows.empty() && CountColumns(rows.back()) < 2) rows.pop_back();
        rows.erase(rows.begin(), std::ranges::find_if(rows, [](const Band& row) { return CountColumns(row) > 1; }));
        const auto isWrong = [&](const Band& row) { return !IsRow(row, columns.size()); };
        if (rows.size() < 2 || std::ranges::any_of(rows, isWrong)) return {};
        return Make(rows);
    }

    PlacedTable Make(const std::vector<Band>& rows) const {
        CellGrid grid;
        for (const Band& row : rows) {
            for (const CellLine& line : row.lines) {
                grid.texts.resize(std::max(grid.texts.size(), line.column + 1), {HUGE_VAL, -HUGE_VAL});
                Span& text = grid.texts[line.column];
                text = {std::min(text.left, line.sides.left), std::max(text.right, line.sides.right)};
            }
        }
        grid.xs = EdgesOfColumns(grid.texts);
        for (size_t i = 0; i < rows.size(); ++i) {
            for (size_t column = 0; column < grid.texts.size(); ++column) {
                CellGrid::Cell& cell = grid.cells.emplace_back(CellGrid::Cell{i, column});
                for (const CellLine& line : rows[i].lines) {
                    if (line.column == column) std::ranges::copy(line.words, std::back_inserter(cell.words));
                }
            }
        }
        grid.ys = EdgesOfRows(sheet_, grid.cells);
        return TableOfCells(sheet_, grid, pitches_);
    }

    const PageSheet& sheet_;
    const LinePitches& pitches_;
    std::vector<std::vector<CellLine>> lines_;
};

}  // namespace

std::vector<PlacedTable> FindTablesOfCenteredCells(const PageSheet& sheet, const WordIndices& words,
                                                   const LinePitches& pitches) {
    return MiddleTableFinder(sheet, pitches).Find(words);
}

}  // namespace tavro
