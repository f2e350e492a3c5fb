#pragma once

#include "engine/document/document.h"

namespace tavro {

// Whether the imported structure tree describes this page. Keys of other pages and of their annotations would lead to
// elements that belong to something else.
bool IsInStructure(const TTavroPdfDoc& doc, const TTavroPdfPage& page);

// Takes out of the imported structure tree what stood on pages that are gone, and annotations that are gone. Elements
// hold text of their own, which must not outlive its page. The writer calls it before it looks at the tree.
void PruneStructure(TTavroPdfDoc& doc);

}  // namespace tavro
