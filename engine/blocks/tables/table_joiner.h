#pragma once

#include <optional>

#include "engine/blocks/tables/placed_table.h"

namespace tavro {

// Where the second table, at the top of the next page or column, goes on with the first, its rows go there. Returns the
// headings that have come again, which stay out; nothing for another table, as on a page that `beginsAnew`, unless its
// tags say that it is the same.
std::optional<TableBlock> JoinTables(PlacedTable& table, PlacedTable& next, bool beginsAnew);

}  // namespace tavro
