#pragma once

#include "engine/api/page_blocks.h"

namespace tavro {

// Tells which items belong to one list, and how deep they stand in others.
void CountLists(DocumentBlocks& document);

}  // namespace tavro
