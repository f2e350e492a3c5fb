#pragma once

#include <vector>

#include "engine/blocks/sheet/page_sheet.h"

namespace tavro {

// Forms may have nothing of the empty cells beside their labels but the lower sides, to write on. Finds the cells of
// such tables.
std::vector<SheetCells> FindLinedForms(const PageSheet& sheet);

}  // namespace tavro
