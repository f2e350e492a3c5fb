#pragma once

#include <optional>
#include <vector>

#include "engine/blocks/tables/placed_table.h"

namespace tavro {

// Tables that show by nothing but the places of their words, within one column of the page.
std::vector<PlacedTable> FindPlainTables(const PageSheet& sheet, const WordIndices& words, const Span& column);
// The table that all in this box belongs to.
std::optional<PlacedTable> FindFramedTable(const PageSheet& sheet, const WordIndices& words, const Rect& box);
// The tables between level lines of one length. Titles and notes may stand above and below them, but no text beside.
std::vector<PlacedTable> FindTablesBetweenLines(const PageSheet& sheet, const WordIndices& words, const Rect& box);

}  // namespace tavro
