#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "engine/api/page_blocks.h"

namespace tavro {

// Links name a point of a page. Once the document is laid out anew they lead to the block that stood there, and
// comments hang on what stood beside them. Each has the number of its page.
void LinkPlaces(DocumentBlocks& document, std::vector<std::pair<int32_t, SheetComment>> comments);

}  // namespace tavro
