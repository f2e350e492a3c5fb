#pragma once

#include <optional>
#include <vector>

#include "engine/blocks/tables/cell_tables.h"

namespace tavro {

// Word processors let nothing stand beside a table but other cells of it. These get the text there, such as an address
// beside the number and the date of a bill; a text that runs on above or below stays one. `lines` are those of the
// table's column on the page.
std::optional<CellGrid> WithTextBeside(const PageSheet& sheet, const CellGrid& table,
                                       const std::vector<SheetLine>& lines);
// Two tables whose rows are side by side.
std::optional<CellGrid> JoinedBeside(const CellGrid& one, const CellGrid& other);

}  // namespace tavro
