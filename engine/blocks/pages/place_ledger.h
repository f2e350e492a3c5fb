#pragma once

#include <cstddef>
#include <set>
#include <utility>
#include <vector>

#include "engine/blocks/pages/flow_blocks.h"

namespace tavro {

// What of a page goes out line by line.
struct PartsByLine {
    bool isPage = false;                               // all of it, and nothing is known of its tables
    bool hasAmountsApart = false;                      // from the texts in front of them
    std::set<size_t> bands = {};                       // as one column each
    std::set<std::pair<size_t, size_t>> columns = {};  // by their bands

    bool IsEmpty() const { return !isPage && bands.empty() && columns.empty(); }
    void Add(const PartsByLine& other);
    void Remove(const PartsByLine& other);
};

// Proves that what stood together on a page stands together in its blocks. That columns, tables and rows are guessed
// can't be helped, and a row with the price of another one looks like all others. So this holds the finished blocks
// against the places where their words stood: what was on one line belongs to one row or one text; a row of several
// lines has one text in each cell; texts have no gaps; and lists of numbers are no columns of a page. It names the
// parts where that isn't so, and these go out line by line: cut, but with nothing wrong in them.
//
// What must always hold: it knows nothing of the guesses, and is asked behind the last one. A guess that errs is put
// right there, or its part goes out plainer; no condition is added here for its sake.
PartsByLine FindMisplaced(const PageSheet& sheet, const std::vector<FlowBand>& bands);

}  // namespace tavro
