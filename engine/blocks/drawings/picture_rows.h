#pragma once

#include <vector>

#include "engine/blocks/sheet/page_sheet.h"

namespace tavro {

// Photos below one another, each with a text beside it, as catalogues and lists of people have them: word processors
// keep such texts beside their pictures in the cells of a table. There may be several side by side.
std::vector<SheetCells> FindPictureRows(const PageSheet& sheet);

}  // namespace tavro
