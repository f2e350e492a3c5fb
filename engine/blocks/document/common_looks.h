#pragma once

#include <vector>

#include "engine/blocks/paragraphs/paragraphs.h"

namespace tavro {

// What only the rest of a document tells of its blocks.

void FindBody(DocumentBlocks& document, const LinePitches& pitches);
void FindLooksOfHeadings(DocumentBlocks& document);

// One or two lines don't tell whether their paragraph is justified; the long ones of the document do.
void SetAlignOfShortTexts(DocumentBlocks& document);

// A text may run the other way than its page, as one in Arabic does in a French letter.
void SetDirections(DocumentBlocks& document);

}  // namespace tavro
