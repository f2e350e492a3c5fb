#pragma once

#include <vector>

#include "engine/blocks/sheet/page_sheet.h"

namespace tavro {

// Lays what comments draw over a sheet, each by itself: whatever lies below, text stays text there. What stands on a
// picture belongs to that. Some of them are `covers`, which hide the words below, or `strokes` that are drawn by hand:
// several of these may be one thing.
void LayComments(PageSheet& sheet, const std::vector<Rect>& comments, const std::vector<Rect>& covers,
                 const std::vector<Rect>& strokes);

}  // namespace tavro
