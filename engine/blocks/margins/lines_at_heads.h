#pragma once

#include <optional>
#include <vector>

#include "engine/blocks/sheet/page_sheet.h"

namespace tavro {

// A drawn line that parts the last line of a head or the first one of a foot from the text, with its baseline at `y`.
// Those of `running` may be further away.
std::optional<DrawnLine> FindLineBelow(const PageSheet& sheet, const std::vector<Rect>& running, double y, double size);
std::optional<DrawnLine> FindLineAbove(const PageSheet& sheet, const std::vector<Rect>& running, double y, double size);

}  // namespace tavro
