#pragma once

#include <vector>

#include "engine/content/reading/blocks/tables.h"

namespace tavro {

// Adds the tables that the tags of the words tell, unless their cells stand elsewhere on the page than the tags say.
// One with lines around its cells stays as these tell it, if both tell as many.
void AddTaggedTables(const PageSheet& sheet, const WordIndices& words, const LinePitches& pitches,
                     std::vector<PlacedTable>& tables);

}  // namespace tavro
