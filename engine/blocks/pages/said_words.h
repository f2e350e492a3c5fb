#pragma once

#include <vector>

#include "engine/blocks/pages/flow_blocks.h"

namespace tavro {

// Whether the blocks of a page have all its words, and each once.
bool SaysAll(const std::vector<FlowBand>& bands, const PageSheet& sheet);

}  // namespace tavro
