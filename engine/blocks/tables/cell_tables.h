#pragma once

#include <algorithm>
#include <vector>

#include "engine/blocks/tables/cell_aligns.h"
#include "engine/blocks/tables/placed_table.h"

namespace tavro {

// The cells of a table, with the words that stand in each. Lines, tags or the places of words tell them; TableOfCells
// makes a table of any.
struct CellGrid {
    std::vector<double> xs = {}, ys = {};  // the edges of columns and rows
    struct Cell {
        size_t row, column, rows = 1, columns = 1;
        WordIndices words = {};
        std::vector<CellGrid> inner = {};  // tables that stand in it, from the top, with words of their own
    };
    std::vector<Cell> cells = {};
    // Where no lines tell the edges: between which sides the texts of each column run, and up to where they might.
    std::vector<Span> texts = {};
    std::vector<double> rooms = {};       // empty where they would go no further
    int32_t headingRows = 0;              // by its tags
    int32_t tag = 0;                      // TaggedCell::table, when its cells come from tags
    std::vector<TaggedRow> tagRows = {};  // when its cells come from tags

    Rect Box() const { return {xs.front(), ys.front(), xs.back(), ys.back()}; }
    Rect BoxOf(const Cell& cell) const {
        return {xs[cell.column], ys[cell.row], xs[cell.column + cell.columns], ys[cell.row + cell.rows]};
    }
    size_t CountTexts() const {
        return static_cast<size_t>(std::ranges::count_if(cells, [](const Cell& cell) { return !cell.words.empty(); }));
    }
};
// Makes the table of a grid: fills its cells, aligns their texts, and gives it the heights and lines that it has on the
// page.
PlacedTable TableOfCells(const PageSheet& sheet, const CellGrid& grid);

// Whether an area is the colour of a cell, and no bar that lies in it.
bool FillsCell(const Rect& cell, const Rect& area);
// The uppermost colour behind a cell, or -1. What lies there as a picture is none, unless it fills the cell.
int64_t ColorOfCell(const PageSheet& sheet, const Rect& cell);

// Lines around a table without any become its own.
void PutInFrame(PlacedTable& table, const Rect& frame);
// A table that stands beside a text may have its title above its lines. Then that becomes a row of its own, or else it
// would stand in the middle of the text.
void AddTitleBesideText(PlacedTable& table, const PageSheet& sheet, const WordIndices& words);

// How far the text of a cell stays from each of its sides, where nothing tells it.
constexpr double kCellMargin = 5.4;

// Adds an empty cell wherever there is none.
void FillGaps(CellGrid& grid);
// The edges of columns whose texts run between these sides.
std::vector<double> EdgesOfColumns(const std::vector<Span>& texts);
// The edges of rows that no lines tell, by the words of their cells.
std::vector<double> EdgesOfRows(const PageSheet& sheet, const std::vector<CellGrid::Cell>& cells);

}  // namespace tavro
