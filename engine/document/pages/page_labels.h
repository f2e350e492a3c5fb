#pragma once

#include "engine/document/document.h"

namespace tavro {

// Page labels belong to ranges and not to pages: as pages come, go and move, the ranges of the opened file shrink and
// grow. They follow from the order of the pages alone, so the old order brings the old labels back.
void UpdatePageLabels(TTavroPdfDoc& doc);

}  // namespace tavro
