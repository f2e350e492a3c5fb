#pragma once

#include <cstddef>
#include <span>
#include <string_view>
#include <vector>

#include "engine/api/page_tables.h"

// A number that is too long for its cell goes on on the next line, where it looks like another number. This is the one
// place that tells. Distances and widths prove nothing: a table that fits its content has no room in either case.
namespace tavro {

// What stands together on a line of the page: a word, or all that a cell has there. Lines go down.
struct LineText {
    std::u16string_view text;
    double left, right, y, size;
    int32_t table = 0;    // parts of different ones have nothing to do with each other
    KnownCell cell = {};  // where lines or tags tell it
};

// Two parts that are one number, or may be.
struct BrokenNumber {
    size_t first, rest;
    bool hasBlank = false;  // between them
    bool isSure = true;     // else they are a text: "65" above "585,00", or "12.50" above "a month"
};
// The broken numbers, from the bottom: a rest may have one itself, which then belongs to it already.
std::vector<BrokenNumber> FindBrokenNumbers(std::span<const LineText> parts);

// Makes one cell of each broken number, in the row of its label. A text keeps its lines apart where these have labels
// of their own.
void JoinBrokenNumbers(std::vector<PageTextRow>& rows);

// What may be a number that goes on on the next page stays text on both.
void FindNumbersOverBreak(std::vector<PageTextRow>& rows, std::vector<PageTextRow>& next);

}  // namespace tavro
