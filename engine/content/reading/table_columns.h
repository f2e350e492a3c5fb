#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace tavro {

// What surely stands in one cell of a table, along its line.
struct CellSpan {
    double left, right;
    size_t row;  // from the top
    bool isNumber = false;
    bool isSum = false;   // a number with cents
    bool isApart = true;  // surely no part of the cell before it in the row; else the columns decide that
    int32_t column = 0;
};

// Finds the columns of one table: places that hold no two cells of a row. The spans come row by row, from left to
// right.
void AssignColumns(std::vector<CellSpan>& spans);

}  // namespace tavro
