#pragma once

#include "engine/api/page_blocks.h"

namespace tavro {

// What has come to the top of a column by itself does so again, and has the room above it that others of its kind have:
// pages begin elsewhere as soon as somebody writes on.
void SetColumnStarts(DocumentBlocks& document);

}  // namespace tavro
