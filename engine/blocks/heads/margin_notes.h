#pragma once

#include <vector>

#include "engine/blocks/paragraphs/paragraphs.h"

namespace tavro {

// Takes words out of the text that stand beside it, in the margin, and not in a column or a table.
void TakeMarginNotes(PageSheet& sheet);

// The paragraphs of margin notes, from the top.
std::vector<PlacedParagraph> MarginNotesOf(const PageSheet& sheet, const WordIndices& words,
                                           const LinePitches& pitches);

}  // namespace tavro
