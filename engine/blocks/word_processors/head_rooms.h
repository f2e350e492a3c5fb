#pragma once

#include "engine/api/page_blocks.h"

namespace tavro {

// Sets how far heads and feet keep the text away, where its pages leave more room than the section's margins do: that
// of a first page may begin higher than that of all others, below a head of their own.
void SetHeadRooms(DocumentBlocks& document);
// How far the foot of a section's first page reaches up from the edge of the paper.
double HeightOfFirstFoot(const DocumentSection& section);

}  // namespace tavro
