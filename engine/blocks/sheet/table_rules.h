#pragma once

#include <functional>
#include <vector>

#include "engine/blocks/sheet/page_sheet.h"

namespace tavro {

// Level and upright lines that make cells.
struct TableGrid {
    std::vector<double> xs, ys;
    std::vector<Rect> levels, uprights;
    std::vector<double> undrawn;  // those of xs that only backgrounds tell, in some rows

    struct Cell {
        size_t row, column, rows = 1, columns = 1;
    };
    Rect Box() const { return {xs.front(), ys.front(), xs.back(), ys.back()}; }
    Rect BoxOf(const Cell& cell) const {
        return {xs[cell.column], ys[cell.row], xs[cell.column + cell.columns], ys[cell.row + cell.rows]};
    }
    std::vector<Cell> Cells() const;  // without those that a larger one covers
    bool HasUpright(size_t x, size_t row) const;
    bool HasLevel(size_t y, size_t column) const;
};
// Whether a grid has lines all around, but for a part of each side.
bool IsClosed(const TableGrid& grid, double mostOpen = 0);

// Each cell of a coloured row has a background of its own: where two of them meet, there is an edge, whether a line is
// drawn there or not.
struct GroundRow {
    std::vector<double> xs;  // the edges of its cells
    double top, bottom;
};
std::vector<GroundRow> RowsOfGrounds(std::vector<SheetArea> areas);  // from the top

// Grids of two columns or more. Frames with a single cell are none.
std::vector<TableGrid> FindGrids(const PageSheet& sheet);
// Which words stand within such a grid.
std::vector<bool> FindWordsInGrids(const PageSheet& sheet);
// Frames around text, with one column. What is as high as most of the page, or has a table in it, is none.
std::vector<TableGrid> FindFrames(const PageSheet& sheet);
// Boxes of drawn lines with no more lines across them, whatever else stands there.
std::vector<Rect> FindClosedBoxes(const PageSheet& sheet, size_t mostInside = 0);
// Boxes around most of a page, whatever stands in them.
std::vector<Rect> FindPageFrames(const PageSheet& sheet);
// Boxes in which something is to be written: one box, a row of them for letters, or a field that is not in a table.
std::vector<Rect> FindEmptyBoxes(const PageSheet& sheet, const std::vector<Rect>& fields);

// Boxes between level lines that begin and end at the same places: tables of papers have one above, one below and one
// under their headings.
std::vector<Rect> FindLevelFrames(const PageSheet& sheet);

// Level lines as they run across the page: many are drawn in pieces, or twice.
std::vector<Rect> FindLevelLines(const PageSheet& sheet);
// Whether a drawn line is thin and long enough to stand below a text or across it.
bool IsLevelLine(const Rect& rule);
// A drawn line as a paragraph has it, so far from its text.
DrawnLine LineAt(const PageSheet& sheet, const Rect& line, double distance);
// The color of more than half of the lines in a box, or -1 if they are black.
int64_t ColorOfLines(const PageSheet& sheet, const Rect& box);
// The color of more than half of some lines, or -1: `lengthOf` tells how long each of them is, and 0 for all others.
int64_t ColorOfLines(const PageSheet& sheet, const std::function<double(const Rect&)>& lengthOf);
// Where upright lines are drawn that are at least so high.
std::vector<double> FindHighLines(const PageSheet& sheet, double least);

}  // namespace tavro
