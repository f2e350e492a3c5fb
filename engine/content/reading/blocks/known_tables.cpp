#include "engine/content/reading/blocks/known_tables.h"

#include <utility>

#include "engine/content/reading/blocks/ruled_tables.h"
#include "engine/content/reading/blocks/tagged_tables.h"

namespace tavro {

std::vector<KnownTable> FindKnownTables(const PageSheet& sheet, const WordIndices& words) {
    std::vector<KnownTable> tables;
    for (CellGrid& cells : FindRuledCells(sheet, words)) tables.push_back({.cells = std::move(cells)});
    AddTaggedTables(sheet, words, tables);
    return tables;
}

PlacedTable PlaceTable(const PageSheet& sheet, const KnownTable& table, const LinePitches& pitches) {
    PlacedTable placed = TableOfCells(sheet, table.cells, pitches);
    placed.tag = table.tag;
    placed.tagRows = table.tagRows;
    placed.block.headingRows = table.headingRows;
    return placed;
}

}  // namespace tavro
