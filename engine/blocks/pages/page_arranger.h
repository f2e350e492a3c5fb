#pragma once

#include <vector>

#include "engine/blocks/margins/page_margins.h"
#include "engine/blocks/pages/flow_blocks.h"

namespace tavro {

constexpr double kEdgeOfPicturePage = 24;  // its margins

// The blocks of a page in their order. `before` are the columns with which the page before ended: their text may end in
// the first one. `waitingMarks` are those whose footnotes may stand on this page, if it may have any.
std::vector<FlowBand> ArrangePage(const PageSheet& sheet, const DocumentMeasures& measures,
                                  const std::vector<Span>& before = {},
                                  const std::vector<std::u16string>& waitingMarks = {}, bool mayHaveNotes = true);
// Arranges a page line by line, without tables, columns and notes, which may err.
std::vector<FlowBand> ArrangePageAsText(const PageSheet& sheet, const DocumentMeasures& measures);

}  // namespace tavro
