#pragma once

#include <vector>

#include "engine/api/page_blocks.h"
#include "engine/document/document.h"

namespace tavro {

// The tags of a document, in the order of pages and marks. Empty for one that has no structure tree from a file.
std::vector<ContentTag> ReadStructureTags(const TTavroPdfDoc& doc);

}  // namespace tavro
