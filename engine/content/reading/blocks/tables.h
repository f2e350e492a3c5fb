#pragma once

#include <optional>
#include <vector>

#include "engine/content/reading/blocks/paragraphs.h"

namespace tavro {

// A row of a table that tags tell, with the first and the last tagged block of each of its cells.
struct TaggedRow {
    int32_t row;
    std::vector<int32_t> first, last;
};
struct PlacedTable {
    TableBlock block;
    Rect box;
    WordIndices words;                // that stand in it
    std::vector<TextColumn> columns;  // where their cells or texts lie
    int32_t tag = 0;                  // TaggedCell::table, when its cells come from tags
    std::vector<TaggedRow> tagRows = {};
};

// Tables whose cells stand between lines.
std::vector<PlacedTable> FindRuledTables(const PageSheet& sheet, const WordIndices& words, const LinePitches& pitches);
// Those that show by nothing but the places of their words, within one column of the page.
std::vector<PlacedTable> FindPlainTables(const PageSheet& sheet, const WordIndices& words, const TextColumn& column,
                                         const LinePitches& pitches);
// The one that stands between level lines, if all that is in this box belongs to it.
std::optional<PlacedTable> FindFramedTable(const PageSheet& sheet, const WordIndices& words, const Rect& box,
                                           const LinePitches& pitches);

// Whether the second one, at the top of the next page, goes on with the first. Then its rows go there.
bool JoinTables(PlacedTable& table, PlacedTable& next);

}  // namespace tavro
