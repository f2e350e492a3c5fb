#pragma once

#include <vector>

#include "engine/blocks/tables/cell_tables.h"

namespace tavro {

// A table whose cells lines or tags tell.
struct KnownTable {
    CellGrid cells;
    int32_t headingRows = 0;              // by its tags
    int32_t tag = 0;                      // TaggedCell::table, when its cells come from tags
    std::vector<TaggedRow> tagRows = {};  // then
};

// Word processors, spreadsheets and the clipboard get the same cells: all ask here.
std::vector<KnownTable> FindKnownTables(const PageSheet& sheet, const WordIndices& words);

PlacedTable PlaceTable(const PageSheet& sheet, const KnownTable& table, const LinePitches& pitches);

}  // namespace tavro
