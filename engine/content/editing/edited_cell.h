#pragma once

#include <span>
#include <vector>

#include "engine/content/reading/table_cells.h"

namespace tavro {

// A part of a line, on the page.
struct LinePart {
    double start, end;
    bool Contains(double place) const { return place >= start && place <= end; }
};

// Where a point of a run stands along a line, as the run `line` is written.
double PlaceAlong(const TextRun& line, const TextRun& run, double along);

// What keeps its place when a text becomes longer or shorter.
enum class KeptEdge { Left, Middle, Right };

// The cell of a table in which a text stands, or what stands together of other text, along the line.
struct EditedCell {
    LinePart extent;
    std::vector<LinePart> others;  // what else stands on that line, from left to right
    KeptEdge kept = KeptEdge::Left;
    bool isLeader = false;  // no cell, but dots that lead to one
};
// Around a place of the flow that is no blank which was put in.
EditedCell CellAround(const PageText& page, const TextFlow& flow, std::span<const TextCell> cells, size_t place);

}  // namespace tavro
