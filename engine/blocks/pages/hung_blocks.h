#pragma once

#include <algorithm>
#include <iterator>
#include <vector>

#include "engine/blocks/margins/page_margins.h"
#include "engine/blocks/pages/flow_blocks.h"

namespace tavro {

// What stands behind a text or beside it hangs on that, and goes with it when somebody writes on. So do comments, and
// links lead there.

// Finds the box, of several in the order of reading, on which something hangs that stands at this point of their page:
// the first one that ends below and behind it, or else below it, or else the last one.
template <class Iterator, class Project>
Iterator FindBeside(Iterator first, Iterator end, Point point, Project boxOf) {
    constexpr double kOverlap = 1;
    const auto isAbove = [&](const auto& one) { return boxOf(one).y1 > point.y + kOverlap; };
    const auto isBeside = [&](const auto& one) { return isAbove(one) && boxOf(one).x1 > point.x + kOverlap; };
    Iterator found = std::find_if(first, end, isBeside);
    if (found == end) found = std::find_if(first, end, isAbove);
    return found == end && first != end ? std::prev(end) : found;
}

// Hangs one of the sheet's grounds, such as a watermark, on a text.
void HangGround(const PageSheet& sheet, int32_t index, std::vector<FlowBand>& bands);
// Hangs a picture on what stands beside it in its column. Texts begin at `pageTop`.
void HangBeside(FlowBlock block, FlowColumn& column, double pageTop);
// Hangs blocks on a text that have a place of their own on the paper or in the margin, and stay together.
void HangOnPage(std::vector<FlowBlock> hung, std::vector<FlowBand>& bands);
// A picture over all columns, at the top of a page or at its foot, parts no text: that goes on from page to page.
void HangAcross(const PageSheet& sheet, const DocumentMeasures& measures, std::vector<FlowBand>& bands);

}  // namespace tavro
