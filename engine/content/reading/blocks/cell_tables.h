#pragma once

#include <vector>

#include "engine/content/reading/blocks/tables.h"

namespace tavro {

// Cells whose words are known.
struct CellGrid {
    std::vector<double> xs, ys;  // the edges of columns and rows
    struct Cell {
        size_t row, column, rows = 1, columns = 1;
        WordIndices words = {};
    };
    std::vector<Cell> cells;
    std::vector<TextColumn> texts;  // between which those of a column run, where no lines tell the edges
};
void FillCell(TableCellBlock& cell, const PageSheet& sheet, const std::vector<SheetLine>& lines,
              const TextColumn& sides, const LinePitches& pitches);
PlacedTable TableOfCells(const PageSheet& sheet, const CellGrid& grid, const LinePitches& pitches);

// How the texts of a column are set, and the edges of columns with such texts.
ParagraphBlock::Align AlignOfColumn(const std::vector<TextColumn>& texts);
void SetAlign(TableBlock& table, size_t column, ParagraphBlock::Align align);
std::vector<double> EdgesOf(const std::vector<TextColumn>& columns);

}  // namespace tavro
