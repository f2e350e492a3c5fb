#pragma once

#include <vector>

#include "engine/blocks/measures/document_measures.h"
#include "engine/blocks/pages/flow_blocks.h"

namespace tavro {

// What stands behind a text or beside it hangs on one, and goes with it when somebody writes on.

// On the text that stands on it, or else near it. What lies on the whole page hangs on its second text, as the first
// one may go on from the page before.
void HangGround(const PageSheet& sheet, int32_t index, std::vector<FlowBand>& bands);
// A picture, before the text that runs beside it. Texts begin at `pageTop`.
void HangBeside(FlowBlock block, FlowColumn& column, double pageTop);
// In front of the nearest text that can't go on from the page before.
void HangOnPaper(std::vector<PlacedParagraph> text, std::vector<FlowBand>& bands);
// A picture over all columns, at the top of a page or at its foot, parts no text: that goes on from page to page.
void HangAcross(const PageSheet& sheet, const DocumentMeasures& measures, std::vector<FlowBand>& bands);
// A note in the margin, on the text beside it. The first and the last text of a column may go on elsewhere, so that
// nothing comes between.
void HangNote(PlacedParagraph note, std::vector<FlowBand>& bands);

}  // namespace tavro
