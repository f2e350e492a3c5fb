#pragma once

#include <vector>

#include "engine/blocks/pages/flow_blocks.h"

namespace tavro {

// Lines that are drawn across the text, and belong to no table, frame, footnote or word: below a heading they are that
// paragraph's, others get one of their own. On those of contracts people sign.
void AddDrawnLines(const PageSheet& sheet, double bodySize, std::vector<FlowBand>& bands);

}  // namespace tavro
