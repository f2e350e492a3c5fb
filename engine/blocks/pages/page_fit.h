#pragma once

#include <vector>

#include "engine/blocks/margins/page_margins.h"
#include "engine/blocks/pages/flow_blocks.h"

namespace tavro {

// Keeps a page one page. Word processors make some blocks higher than they are on paper, and others stand in margins
// that most pages have. Where they take more than the room of the page, the widest distances between them give way, and
// pictures after that. `letters` is the size of most text; with `endsThere` its text doesn't go on on the next page.
// Returns the widest distance that may stay.
double FitIntoPage(std::vector<FlowBand>& bands, const PageBounds& room, double letters, bool endsThere);

}  // namespace tavro
