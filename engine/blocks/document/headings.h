#pragma once

#include "engine/api/page_blocks.h"

namespace tavro {

// Short texts in larger or bolder letters than the rest are headings; those of one look have one level.
void FindHeadings(DocumentBlocks& document);

}  // namespace tavro
