#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "engine/api/page_tables.h"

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

// Whether columns begin or end where others do, so that one table goes on in the other. Among many columns some always
// fit those of another table.
bool GoOn(std::span<const Span> columns, std::span<const Span> next);

}  // namespace tavro
