#pragma once

#include <vector>

#include "engine/blocks/pages/flow_blocks.h"

namespace tavro {

// Hangs what lies in a box over a page on what is there, so that it goes with that: on the text of a cell, or on the
// last block of its column that begins above it. Tells whether it does, or else the paper has to hold it.
bool HangOnWords(const PageSheet& sheet, const Rect& box, std::vector<FlowBand>& bands, BlockGround& hung);
// Whether a table shows an area as the colour of its cells. Who deletes a row of these would keep it.
bool IsOfCells(const PageSheet& sheet, const Rect& area, std::vector<FlowBand>& bands);

}  // namespace tavro
