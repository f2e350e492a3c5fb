#pragma once

#include <cstddef>
#include <span>
#include <string_view>
#include <vector>

#include "engine/api/page_tables.h"

// A number that is too long for its cell goes on on the next line: behind a minus, between thousands, within its
// decimals or in front of a closing bracket. There it looks like another number. This is the one place that tells.
namespace tavro {

// What stands together on a line of the page: a word, or all that a cell has there. Lines go down.
struct LineText {
    std::u16string_view text;
    double left, right, y, size;
    int32_t table = 0;    // parts of different ones have nothing to do with each other
    KnownCell cell = {};  // where lines or tags tell it
};

// Two parts that are one number.
struct BrokenNumber {
    size_t first, rest;
    bool hasBlank = false;  // between them
    bool isBelow = false;   // its row begins on the line of the rest
    bool isSure = true;     // else they may also be two numbers
};
// The broken numbers, from the bottom: a rest may have one itself, which then belongs to it already.
std::vector<BrokenNumber> FindBrokenNumbers(std::span<const LineText> parts);

// Makes one cell of each broken number, in the row of its label.
void JoinBrokenNumbers(std::vector<PageTextRow>& rows);

}  // namespace tavro
