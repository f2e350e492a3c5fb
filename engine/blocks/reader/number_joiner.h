#pragma once

#include <cstdint>
#include <vector>

#include "engine/blocks/sheet/page_sheet.h"

namespace tavro {

// A number that was too long for its cell has its last digits on a line of their own, where they look like another one.
// They become one word again. `looks` are those of each unit of the sheet's text.
void MendBrokenNumbers(PageSheet& sheet, std::vector<uint32_t>& looks);

}  // namespace tavro
