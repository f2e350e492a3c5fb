#pragma once

#include <vector>

#include "engine/api/page_tables.h"

namespace tavro {

// In narrow columns some programs break a line behind a minus or in front of a closing bracket. This puts such numbers
// together, into the row of their label: the digits alone would have the other sign.
void JoinWrappedNumbers(std::vector<PageTextRow>& rows);

}  // namespace tavro
