/*
 * Turns the grids that FindGrids sees on a page into tables of cells with their words, splitting a
 * ruled row further where its texts line up as several rows. Each word first goes to the ruled
 * cell that holds its middle. The word lists of a row's cells then decide whether the row is
 * split, and only after that are the words dealt out to the final rows. Grids without texts are
 * left out of the result.
 */
#include "engine/content/reading/blocks/ruled_tables.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/content/reading/blocks/cell_tables.h"
#include "engine/content/reading/blocks/table_rules.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// Where rows begin that no line parts, by the first baselines of their texts: as on many invoices, where a column of
// numbers and another one of short texts tell them. Empty where there is one row.
std::vector<double> RowsWithoutLines(const PageSheet& sheet,
                                     const std::vector<std::pair<Rect, const WordIndices*>>& cells) {
    constexpr double kSameLine = 2, kShort = 0.8;  // points, and of a cell's width
    constexpr size_t kLeastRows = 3;
    std::vector<std::vector<double>> columns;
    bool hasNumbers = false;
    for (const auto& [box, words] : cells) {
        if (words->empty()) continue;
        const std::vector<SheetLine> lines = LinesOfWords(sheet, *words);
        // The column's own width is the measure: in a cell 100 points wide each line must stay
        // under 80, so running text that fills its cell does not count as a list of entries.
        const auto isShort = [&, width = box.Width()](const SheetLine& line) { return line.Width() < kShort * width; };
        if (lines.size() < kLeastRows || !std::ranges::all_of(lines, isShort)) continue;
        std::vector<double>& column = columns.emplace_back();
        for (const SheetLine& line : lines) column.push_back(line.y);
        // One column of numbers among those kept is enough. "12,50 EUR" passes with three letters,
        // "Item 4" fails with four.
        hasNumbers |= std::ranges::all_of(lines, [&](const SheetLine& line) {
            const std::u16string text = TextOfLine(sheet, line);
            return std::ranges::any_of(text, base::IsDigit) && std::ranges::count_if(text, base::IsLetter) < 4;
        });
    }
    // Columns of different lengths never match. 100, 120, 140 and 101, 121, 139 do, as each pair
    // is less than 2 points apart.
    const auto isSame = [&](const std::vector<double>& one, const std::vector<double>& other) {
        return std::ranges::equal(one, other, [&](double a, double b) { return std::abs(a - b) < kSameLine; });
    };
    for (size_t i = 0; hasNumbers && i < columns.size(); ++i) {
        for (size_t k = i + 1; k < columns.size(); ++k) {
            if (isSame(columns[i], columns[k])) return columns[i];
        }
    }
    return {};
}

CellGrid CellsOf(const PageSheet& sheet, const TableGrid& grid, const WordIndices& words) {
    const std::vector<TableGrid::Cell> cells = grid.Cells();
    const size_t rows = grid.ys.size() - 1, columns = grid.xs.size() - 1;
    std::vector<size_t> owners(rows * columns);  // the cell at each place
    std::vector<std::vector<size_t>> cellsOf(rows);
    std::vector<bool> areJoined(rows);  // with others, by cells that reach over them
    for (size_t i = 0; i < cells.size(); ++i) {
        cellsOf[cells[i].row].push_back(i);
        for (size_t row = cells[i].row; row < cells[i].row + cells[i].rows; ++row) {
            if (cells[i].rows > 1) areJoined[row] = true;
            std::fill_n(owners.begin() + static_cast<ptrdiff_t>(row * columns + cells[i].column), cells[i].columns, i);
        }
    }
    // For edges 10, 50, 90 a place of 50 gives 1. A place before 10 wraps round to a huge index
    // and one from 90 on gives 2, so the single check against the count of rows or columns rejects
    // both.
    const auto indexOf = [](const std::vector<double>& edges, double place) {
        return static_cast<size_t>(std::ranges::upper_bound(edges, place) - edges.begin()) - 1;
    };
    std::vector<WordIndices> inside(cells.size());
    for (const uint32_t i : words) {
        const Point middle = MiddleOfWord(sheet.words[i]);
        const size_t row = indexOf(grid.ys, middle.y), column = indexOf(grid.xs, middle.x);
        if (row < rows && column < columns) inside[owners[row * columns + column]].push_back(i);
    }
    const auto boxOf = [&](const TableGrid::Cell& cell) {
        return Rect{grid.xs[cell.column], grid.ys[cell.row], grid.xs[cell.column + cell.columns],
                    grid.ys[cell.row + cell.rows]};
    };

    CellGrid made{grid.xs, {}, {}, {}};
    // With three ruled rows, the middle one split in three, this ends as 0, 1, 4, 5. The last
    // entry lets a cell that reaches the bottom row look up its end.
    std::vector<size_t> firsts;  // of the rows between lines, among all
    for (size_t row = 0; row < rows; ++row) {
        firsts.push_back(made.ys.size());
        made.ys.push_back(grid.ys[row]);
        std::vector<std::pair<Rect, const WordIndices*>> own;
        // These point into the word lists, which must stay unmoved until the loop over the cells
        // below.
        for (const size_t i : cellsOf[row]) own.emplace_back(boxOf(cells[i]), &inside[i]);
        const std::vector<double> lines = areJoined[row] ? std::vector<double>() : RowsWithoutLines(sheet, own);
        // The first row starts at the ruled line, so only later ones add an edge. Baselines 100
        // and 120 give 102, just past the upper text.
        for (size_t i = 1; i < lines.size(); ++i) made.ys.push_back(lines[i] - 0.9 * (lines[i] - lines[i - 1]));
    }
    firsts.push_back(made.ys.size());
    made.ys.push_back(grid.ys.back());
    for (size_t i = 0; i < cells.size(); ++i) {
        const TableGrid::Cell& cell = cells[i];
        const size_t first = firsts[cell.row], end = firsts[cell.row + cell.rows];
        // Rows under such a cell were not split, so it keeps its span and all its words.
        if (cell.rows > 1) {
            made.cells.push_back({first, cell.column, end - first, cell.columns, std::move(inside[i])});
            continue;
        }
        const size_t next = made.cells.size();
        for (size_t row = first; row < end; ++row) made.cells.push_back({row, cell.column, 1, cell.columns, {}});
        for (const uint32_t word : inside[i]) {
            // A point a little above the baseline decides: at size 10, baseline 120 gives 117,
            // past the edge at 102, while 100 gives 97, before it. The clamp keeps the word within
            // the rows of its own cell.
            const size_t row =
                std::clamp(indexOf(made.ys, sheet.words[word].y - 0.3 * sheet.words[word].size), first, end - 1);
            made.cells[next + row - first].words.push_back(word);
        }
    }
    return made;
}

}  // namespace

std::vector<CellGrid> FindRuledCells(const PageSheet& sheet, const WordIndices& words) {
    std::vector<CellGrid> found;
    for (const TableGrid& grid : FindGrids(sheet)) {
        CellGrid cells = CellsOf(sheet, grid, words);
        if (cells.CountTexts() > 0) found.push_back(std::move(cells));
    }
    return found;
}

}  // namespace tavro
