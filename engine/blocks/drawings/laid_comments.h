#pragma once

#include <vector>

#include "engine/blocks/sheet/page_sheet.h"

namespace tavro {

// Lays what comments draw over a sheet, each by itself: whatever lies below, text stays text there. What stands on a
// picture belongs to that. Those of them that are texts on a ground are `covers`.
void LayComments(PageSheet& sheet, const std::vector<Rect>& comments, const std::vector<Rect>& covers);

}  // namespace tavro
