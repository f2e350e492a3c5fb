#pragma once

#include <cstdint>
#include <vector>

#include "engine/document/document.h"

namespace tavro {

// The widgets of a page, from 0, as the keyboard reaches them (ISO 32000-2, 12.5.1): by rows or columns, in the order
// of the document's structure, or else as the page lists them.
std::vector<int32_t> WidgetsInTabOrder(TTavroPdfDoc& doc, int32_t pageIndex);

}  // namespace tavro
