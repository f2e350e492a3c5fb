#pragma once

#include <vector>

#include "engine/blocks/sheet/page_sheet.h"

namespace tavro {

// Plots between two axes that meet, together with what stands at their ticks or bars. As a table of these lines they
// would lose their points, and their numbers would stand elsewhere. Short ticks are `dots`, and some labels are
// `turned`.
std::vector<Rect> FindPlots(const PageSheet& sheet, const std::vector<Rect>& dots, const std::vector<Rect>& turned);

}  // namespace tavro
