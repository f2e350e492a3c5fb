#pragma once

#include <vector>

#include "engine/blocks/heads/line_numbers.h"
#include "engine/blocks/margins/page_margins.h"
#include "engine/blocks/pages/flow_blocks.h"

namespace tavro {

// Word processors shall count the lines that have been counted: empty ones, too, and no others where each has its
// number.
void CountLines(const NumberedLines& lines, bool isEachNumbered, const DocumentMeasures& measures,
                std::vector<FlowBand>& bands);

}  // namespace tavro
