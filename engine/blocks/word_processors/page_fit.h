#pragma once

#include "engine/api/page_blocks.h"

namespace tavro {

// Keeps each page one page. Word processors make some blocks higher than they are on paper, and others stand in margins
// that most pages have. Where they take more than the room of the page, the widest distances between them give way, and
// pictures after that.
void FitPages(DocumentBlocks& document);

}  // namespace tavro
