#pragma once

#include <vector>

#include "engine/blocks/tables/cell_tables.h"

namespace tavro {

// Adds the tables that the tags of the words tell, unless their cells stand elsewhere on the page than the tags say.
// One with lines around its cells stays as these tell it, if both tell as many.
void AddTaggedTables(const PageSheet& sheet, const WordIndices& words, std::vector<CellGrid>& tables);

}  // namespace tavro
