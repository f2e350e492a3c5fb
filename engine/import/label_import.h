#pragma once

#include "engine/import/opened_source.h"

namespace tavro {

// The file's page labels, as they would stand now had they come before pages were deleted, moved and inserted: a range
// keeps the pages that stayed in it, and takes in those that came between.
void ImportPageLabels(TTavroPdfDoc& doc, OpenedSource& source);

}  // namespace tavro
