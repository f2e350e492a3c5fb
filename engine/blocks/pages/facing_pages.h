#pragma once

#include <vector>

#include "engine/blocks/pages/flow_blocks.h"

namespace tavro {

// Pages that are bound or printed on both sides have their wider margin at the left and at the right by turns, and word
// processors change them on even pages. There all that stands between them is moved to the places that it would have on
// the other side. Returns how much further from the left edge it stood; 0 where that is no rule. Pages that are
// pictures have no such margins, and are none of these `areEven`.
double FaceMargins(std::vector<PageSheet>& sheets, std::vector<bool>& areEven);
// Moves what hangs on the paper, and not on the text: it knows its place there.
void MoveOnPaper(std::vector<FlowBand>& bands, double distance);

}  // namespace tavro
