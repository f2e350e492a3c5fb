#pragma once

#include <algorithm>
#include <vector>

#include "engine/blocks/tables/cell_aligns.h"
#include "engine/blocks/tables/tables.h"

namespace tavro {

// Cells whose words are known.
struct CellGrid {
    std::vector<double> xs, ys;  // the edges of columns and rows
    struct Cell {
        size_t row, column, rows = 1, columns = 1;
        WordIndices words = {};
        std::vector<CellGrid> inner = {};  // tables that stand in it, from the top, with words of their own
    };
    std::vector<Cell> cells;
    std::vector<Span> texts;  // between which those of a column run, where no lines tell the edges

    size_t CountTexts() const {
        return static_cast<size_t>(std::ranges::count_if(cells, [](const Cell& cell) { return !cell.words.empty(); }));
    }
};
// Where a word processor sets the text of a cell: from the first line's upper edge to the last one's lower edge.
struct CellText {
    size_t row = 0, cell = 0;  // by its place among those of the row
    double top = 0, bottom = 0;
    double letters = 0;  // the upper edge of those in the first line
    size_t lines = 0;
    LineStart start = {};
    LineEnd end = {};
    std::vector<CellParagraph> paragraphs = {};
};
// `tables` stand between the lines, from the top.
CellText FillCell(TableCellBlock& cell, const PageSheet& sheet, const std::vector<SheetLine>& lines, const Span& sides,
                  const LinePitches& pitches, const std::vector<PlacedTable>& tables = {});
// Aligns the texts that its cells have, and gives it the heights and lines that it has on the page. `xs` and `ys` are
// the edges of its columns and rows; `texts`, where no lines tell these, between which sides those of each column run.
void FinishTable(PlacedTable& table, const PageSheet& sheet, const std::vector<Span>& texts,
                 const std::vector<double>& xs, const std::vector<double>& ys, const std::vector<CellText>& placed);
PlacedTable TableOfCells(const PageSheet& sheet, const CellGrid& grid, const LinePitches& pitches);
// Lines around a table without any become its own.
void PutInFrame(PlacedTable& table, const Rect& frame);
// A table that stands beside a text may have its title above its lines. Then that becomes a row of its own, or else it
// would stand in the middle of the text.
void AddTitleBesideText(PlacedTable& table, const PageSheet& sheet, const WordIndices& words,
                        const LinePitches& pitches);

// The edges of columns with such texts.
std::vector<double> EdgesOf(const std::vector<Span>& columns);

}  // namespace tavro
