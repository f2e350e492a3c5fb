#pragma once

#include <vector>

#include "engine/blocks/sheet/page_sheet.h"

namespace tavro {

// Lays what comments draw over a sheet, each by itself: whatever lies below, text stays text there. What stands on a
// picture belongs to that. Those of them that hide words are `covers`, and what is drawn by hand are
// `strokes`: of these, several may be one thing.
void LayComments(PageSheet& sheet, const std::vector<Rect>& comments, const std::vector<Rect>& covers,
                 const std::vector<Rect>& strokes);

}  // namespace tavro
