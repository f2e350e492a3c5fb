#pragma once

#include <cstdint>

#include "engine/document/document.h"

namespace tavro {

// Takes out of a page, from 0, the text that is only there to be found, as programs lay it over or below the picture of
// a scan. Forms that show nothing else go with it. False when there is none.
bool DeleteInvisibleText(TTavroPdfDoc& doc, int32_t pageIndex);

}  // namespace tavro
