/*
 * Splits a stretch of flowed text into rows of cells and writes them with the tabs that bring each
 * cell under its column. RowsOf cuts the flow and measures the cells, ColumnsOf merges their
 * extents into columns, and HoldApart checks whether those columns tell the cells of every row
 * apart. If they do not, CopyWithColumns falls back to one tab between neighbouring cells.
 */
#include "engine/content/table_copy.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <optional>
#include <vector>

#include "engine/content/characters.h"

namespace tavro {
namespace {

struct Extent {
    double start = HUGE_VAL, end = -HUGE_VAL;  // along the lines
};
struct Cell : Extent {
    std::u16string text;

    bool IsEmpty() const { return start > end; }
};
using Row = std::vector<Cell>;

std::vector<Row> RowsOf(const PageText& page, const TextFlow& flow, TextStretch stretch) {
    std::vector<Row> rows(1, Row(1));
    std::optional<Point> direction;
    for (size_t i = stretch.start; i < stretch.end; ++i) {
        const TextPlace& place = flow.places[i];
        if (flow.text[i] == u'\n') {
            rows.emplace_back(1);
            continue;
        }
        if (place.endsColumn) {
            rows.back().emplace_back();
            continue;
        }
        Cell& cell = rows.back().back();
        cell.text += flow.text[i];
        if (place.run < 0 || IsBlank(flow.text[i])) continue;
        const TextRun& run = page.Run(place.run);
        // Every letter is projected onto the direction of the first run, so that all extents
        // compare on one axis even where the text is turned on the page.
        if (!direction) direction = run.toPage.ApplyVector({1, 0});
        const CharExtent letter = CharOffsetInRun(run, static_cast<size_t>(place.unit));
        for (const double along : {letter.start, letter.end}) {
            const Point point = run.At(along, 0);
            const double at = direction->x * point.x + direction->y * point.y;
            cell.start = std::min(cell.start, at);
            cell.end = std::max(cell.end, at);
        }
    }
    return rows;
}

// What the cells cover of the rows that have several.
std::vector<Extent> ColumnsOf(const std::vector<Row>& rows) {
    std::vector<Extent> cells, columns;
    for (const Row& row : rows) {
        // A row of one cell, such as a title across the table, would bridge the gaps and merge the
        // columns.
        if (row.size() > 1) std::ranges::copy_if(row, std::back_inserter(cells), std::not_fn(&Cell::IsEmpty));
    }
    std::ranges::sort(cells, {}, &Extent::start);
    for (const Extent& cell : cells) {
        // Cells at 0 to 40, 30 to 60 and 80 to 100 give two columns, 0 to 60 and 80 to 100.
        if (columns.empty() || cell.start > columns.back().end) {
            columns.push_back(cell);
        } else {
            columns.back().end = std::max(columns.back().end, cell.end);
        }
    }
    return columns;
}

size_t ColumnOf(const Cell& cell, const std::vector<Extent>& columns) {
    const auto reaches = [&](const Extent& column) { return column.end >= cell.start; };
    return static_cast<size_t>(std::ranges::find_if(columns, reaches) - columns.begin());
}

// Whether no two cells of a row share a column, as headings may that reach over the next one.
bool HoldApart(const std::vector<Extent>& columns, const std::vector<Row>& rows) {
    return std::ranges::all_of(rows, [&](const Row& row) {
        const auto isInOrder = [&](const Cell& left, const Cell& right) {
            // An empty cell starts at HUGE_VAL and so counts as behind the last column. A row that
            // has one in front of another cell therefore fails the test.
            return ColumnOf(left, columns) >= ColumnOf(right, columns);
        };
        return std::ranges::adjacent_find(row, isInOrder) == row.end();
    });
}

}  // namespace

std::u16string CopyWithColumns(const PageText& page, const TextFlow& flow, TextStretch stretch) {
    const std::vector<Row> rows = RowsOf(page, flow, stretch);
    const std::vector<Extent> columns = ColumnsOf(rows);
    const bool isTable = HoldApart(columns, rows);
    std::u16string text;
    for (const Row& row : rows) {
        if (&row != &rows.front()) text += u'\n';
        size_t column = 0;
        for (const Cell& cell : row) {
            const bool isFirst = &cell == &row[0];
            // Cells in columns 0 and 3 of a table get three tabs between them. Elsewhere, and for
            // an empty cell, each cell is one further than the last. Either way own is not below
            // column, which the unsigned subtraction needs.
            const size_t own = isTable && !cell.IsEmpty() ? ColumnOf(cell, columns) : column + !isFirst;
            text.append(own - column, u'\t');
            column = own;
            // Behind a blank a spreadsheet takes a number for a text.
            const auto start = isFirst ? cell.text.begin() : std::ranges::find_if_not(cell.text, IsBlank);
            text.append(start, cell.text.end());
        }
    }
    return text;
}

}  // namespace tavro
