#pragma once

#include <cstdint>
#include <optional>
#include <vector>

namespace tavro {

// A glyph on a line, or a blank that the gap between two stands for. The letters of a ligature keep their order
// whichever way the line reads.
struct LinePiece {
    float start = 0, end = 0;  // along the line, on the page
    float em = 0;
    char16_t first = u' ';  // its first unit as it is read
    int32_t run = -1;
    int32_t unit = 0, count = 1;  // in the text of that run
    bool readsLeft = false;
    bool isJoined = false;    // no gap in front of it is a blank
    bool endsColumn = false;  // a blank that is much wider than those between words

    float Middle() const { return (start + end) / 2; }
};
using TextLine = std::vector<LinePiece>;

// Puts blanks where a reader sees the end of a word.
void InsertBlanks(TextLine& line);
// Finds the blanks that keep the columns of a table apart.
void FindColumns(TextLine& line);
// An accent that stands over a letter goes behind it, as a combining mark, and so does the stroke through a sign.
void CombineAccents(TextLine& line);

// Sorts a line from left to right, marks beside the letters that they stand on.
void SortByPlace(TextLine& line);
// Puts a line that goes from left to right into the order in which it is read. `readsLeft` says which way the line as a
// whole goes; else that is guessed, and `pageReadsLeft` tells how most of the text around it does. Direction marks have
// then done their work, and go.
void OrderForReading(TextLine& line, std::optional<bool> readsLeft = {}, std::optional<bool> pageReadsLeft = {});

}  // namespace tavro
