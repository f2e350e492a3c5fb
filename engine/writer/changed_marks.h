#pragma once

#include "engine/document/document.h"
#include "engine/document/pages/page_choice.h"
#include "engine/document/structure.h"

namespace tavro {

// Marked content that shows other words or pictures than in the opened file, or none any more. What was moved to
// another page as it was counts as moved alone.
ChangedMarks FindChangedMarks(const TTavroPdfDoc& doc, const PageChoice& pages);

}  // namespace tavro
