#pragma once

#include <vector>

#include "engine/blocks/tables/table_proof.h"
#include "engine/blocks/tables/tables.h"

namespace tavro {

// Makes the rows and cells of a table that shows by nothing but the places of its words, and maybe by level
// lines.
PlacedTable PlainTableOf(const PageSheet& sheet, const TableLines& lines, const std::vector<Span>& columns,
                         const LinePitches& pitches);

}  // namespace tavro
