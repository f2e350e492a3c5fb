#pragma once

#include <optional>
#include <vector>

#include "engine/content/reading/blocks/flow_blocks.h"

namespace tavro {

// Lines that are drawn across the text, and belong to no table, frame, footnote or word: below a heading they are that
// paragraph's, others get one of their own. On those of contracts people sign.
void AddDrawnLines(const PageSheet& sheet, double bodySize, std::vector<FlowBand>& bands);

// Likewise one that parts the last line of a head or the first one of a foot from the text, with its baseline at `y`.
// Those of `running` may be further away.
std::optional<DrawnLine> FindLineBelow(const PageSheet& sheet, const std::vector<Rect>& running, double y, double size);
std::optional<DrawnLine> FindLineAbove(const PageSheet& sheet, const std::vector<Rect>& running, double y, double size);

}  // namespace tavro
