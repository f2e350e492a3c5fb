#pragma once

#include <vector>

#include "engine/blocks/margins/page_margins.h"
#include "engine/blocks/pages/flow_blocks.h"

namespace tavro {

// The blocks of a page in their order. `before` are the columns with which the page before ended: their text may end in
// the first one. `waitingMarks` are those whose footnotes may stand on this page, if it may have any.
// Parts in which words would lose their places go out line by line.
std::vector<FlowBand> ArrangePage(const PageSheet& sheet, const DocumentMeasures& measures,
                                  const std::vector<Span>& before = {},
                                  const std::vector<std::u16string>& waitingMarks = {}, bool mayHaveNotes = true);
// Arranges a page line by line: what has gaps is a table without lines, and each line a row. It has no other tables,
// nor columns and notes, which may err.
std::vector<FlowBand> ArrangePageByLine(const PageSheet& sheet, const DocumentMeasures& measures);

}  // namespace tavro
