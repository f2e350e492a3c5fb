#pragma once

#include <vector>

#include "engine/blocks/sheet/page_sheet.h"

namespace tavro {

// Lays the colours of a sheet that are behind no text, such as the bars of a plan, as pictures below its words.
// So are its codes.
void LayAreas(PageSheet& sheet, const std::vector<Rect>& codes);

// What lies on a sheet in front of colours: behind them nobody would see it.
bool IsOnColor(const PageSheet& sheet, const Rect& box);

}  // namespace tavro
