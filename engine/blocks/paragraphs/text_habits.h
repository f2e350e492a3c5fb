#pragma once

#include <vector>

#include "engine/blocks/sheet/page_sheet.h"

namespace tavro {

// Tells the sheets of a document how all its texts are written.
void FindTextHabits(std::vector<PageSheet>& sheets);

}  // namespace tavro
