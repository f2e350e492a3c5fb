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
    std::vector<TextColumn> texts;  // between which those of a column run, where no lines tell the edges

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
CellText FillCell(TableCellBlock& cell, const PageSheet& sheet, const std::vector<SheetLine>& lines,
                  const TextColumn& sides, const LinePitches& pitches, const std::vector<PlacedTable>& tables = {});
// Sets the texts of each column as they stand on the page.
void AlignColumns(const TableBlock& table, const std::vector<CellText>& texts);
// What ends or has its middle at the place of its column's texts does so in cells that are wider than these. `xs` are
// the cells' edges.
void KeepEnds(const TableBlock& table, const std::vector<double>& xs, const std::vector<CellText>& texts);
// Where nothing shows how wide the last column is, it gets some more room: its lines may be wider in another font.
void WidenLastColumn(TableBlock& table, const std::vector<CellText>& texts);
std::vector<CellEnds> EndsOfCells(const TableBlock& table, const std::vector<CellText>& texts);
// Gives rows the height that they have on the page, and each text its place in there. `ys` are their edges.
void FitRows(TableBlock& table, const PageSheet& sheet, const std::vector<double>& ys,
             const std::vector<CellText>& texts);
// Where lines may be drawn between columns or rows that are told by their texts, from before the first to behind the
// last.
std::vector<TextColumn> BetweenColumns(const std::vector<TextColumn>& columns);
std::vector<TextColumn> BetweenRows(const TableBlock& table, const std::vector<double>& ys,
                                    const std::vector<CellText>& texts);
// Puts the lines of the page around the cells. An edge is anywhere between the two sides that it is given.
void SetLines(TableBlock& table, const PageSheet& sheet, const std::vector<TextColumn>& xs,
              const std::vector<TextColumn>& ys);
PlacedTable TableOfCells(const PageSheet& sheet, const CellGrid& grid, const LinePitches& pitches);
// Lines around a table without any become its own.
void PutInFrame(PlacedTable& table, const Rect& frame);
// A table that stands beside a text may have its title above its lines. Then that becomes a row of its own, or else it
// would stand in the middle of the text.
void AddTitleBesideText(PlacedTable& table, const PageSheet& sheet, const WordIndices& words,
                        const LinePitches& pitches);

// The edges of columns with such texts.
std::vector<double> EdgesOf(const std::vector<TextColumn>& columns);

}  // namespace tavro
