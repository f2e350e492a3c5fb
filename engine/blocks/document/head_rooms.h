#pragma once

#include "engine/blocks/margins/page_margins.h"

namespace tavro {

// Sets how far heads and feet keep the text away, where its pages leave more room than the section's margins do: that
// of a first page may begin higher than that of all others, below a head of their own.
// Returns how far the foot of the first page reaches up from the edge of the paper.
double SetHeadRooms(HeadsOfPages& heads, const DocumentMeasures& measures);

}  // namespace tavro
