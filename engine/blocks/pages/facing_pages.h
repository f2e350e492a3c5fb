#pragma once

#include <vector>

#include "engine/blocks/pages/flow_blocks.h"

namespace tavro {

// Pages that are bound or printed on both sides have their wider margin at the left and at the right by turns. How much
// further from the left edge the text of even pages stands than that of odd ones; 0 where that is no rule.
double FindShiftOfEvenPages(const std::vector<PageSheet>& sheets, const std::vector<bool>& areEven);

// To the right. It then has the places that it would have on a page of the other side.
void MoveSheet(PageSheet& sheet, double distance);
// What hangs on the paper, and not on the text, knows its place there.
void MoveOnPaper(std::vector<FlowBand>& bands, double distance);

}  // namespace tavro
