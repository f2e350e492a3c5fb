#pragma once

#include <algorithm>
#include <cmath>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/blocks/paragraphs/paragraphs.h"

namespace tavro {

// A row of a table that tags tell, with the first and the last tagged block of each of its cells.
struct TaggedRow {
    int32_t row;
    std::vector<int32_t> first, last;
};
// How a cell's text begins and ends: it may be one with that of the next page.
struct CellEnds {
    size_t row = 0;
    int32_t column = 0;
    LineStart start = {};
    LineEnd end = {};
};
struct CellGrid;
struct PlacedTable {
    TableBlock block;
    Rect box;
    WordIndices words;                          // that stand in it
    std::shared_ptr<const CellGrid> grid = {};  // of which it was made
    std::vector<Span> columns;                  // where their cells or texts lie
    std::vector<CellEnds> ends = {};            // of those with text, by rows
    int32_t tag = 0;                            // TaggedCell::table, when its cells come from tags
    std::vector<TaggedRow> tagRows = {};
};

// Those of some words that stand in a box.
inline WordIndices WordsWithin(const PageSheet& sheet, const WordIndices& words, const Rect& box) {
    WordIndices inside = words;
    std::erase_if(inside, [&](uint32_t i) { return !box.Contains(MiddleOfWord(sheet.words[i])); });
    return inside;
}

// Which of some columns' or rows' edges is the nearest to a place.
inline size_t NearestEdge(const std::vector<double>& edges, double place) {
    const auto nearest = std::ranges::min_element(edges, {}, [&](double edge) { return std::abs(edge - place); });
    return static_cast<size_t>(nearest - edges.begin());
}

}  // namespace tavro
