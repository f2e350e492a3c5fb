#pragma once

#include <utility>
#include <vector>

#include "engine/content/reading/blocks/paragraphs.h"

namespace tavro {

// What only the rest of a document tells of its blocks.

void FindBody(DocumentBlocks& document, const LinePitches& pitches);
void FindLooksOfHeadings(DocumentBlocks& document);

// Pages begin elsewhere as soon as somebody writes on. Then what was at the top of one needs the room that others of
// its kind have above them. `tops` are sections and their blocks.
void SetRoomOfTops(DocumentBlocks& document, std::vector<std::pair<size_t, size_t>> tops, double bodySize);

// One line doesn't tell whether its paragraph is justified; the others of the document do.
void SetAlignOfShortTexts(DocumentBlocks& document);

// A text may run the other way than its page, as one in Arabic does in a French letter.
void SetDirections(DocumentBlocks& document);

}  // namespace tavro
