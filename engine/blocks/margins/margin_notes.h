#pragma once

#include <vector>

#include "engine/blocks/paragraphs/paragraphs.h"

namespace tavro {

// Tells which words stand beside the text, in the margin, and not in a column or a table.
void FindMarginNotes(PageSheet& sheet);

// Their paragraphs, from the top.
std::vector<PlacedParagraph> MarginNotesOf(const PageSheet& sheet, const WordIndices& words,
                                           const LinePitches& pitches);

}  // namespace tavro
