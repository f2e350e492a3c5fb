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
    std::set<size_t> bands = {};                       // as one column each
    std::set<std::pair<size_t, size_t>> columns = {};  // by their bands

    bool IsEmpty() const { return !isPage && bands.empty() && columns.empty(); }
    void Add(const PartsByLine& other);
};

// Holds the blocks of a page against the places where their words stand on it, and knows nothing of the guesses that
// led there. What stands on one line belongs to one row or one text. A row of several lines has one text in each cell.
// Texts have no gaps, and lists of numbers are no columns of a page. Names the parts where that isn't so.
PartsByLine FindMisplaced(const PageSheet& sheet, const std::vector<FlowBand>& bands);

}  // namespace tavro
