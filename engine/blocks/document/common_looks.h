#pragma once

#include <vector>

#include "engine/blocks/paragraphs/paragraphs.h"

namespace tavro {

// What only the rest of a document tells of its blocks.

void FindBody(DocumentBlocks& document, const LinePitches& pitches);
void FindLooksOfHeadings(DocumentBlocks& document);

// A block at the top of a column.
struct TopBlock {
    size_t section, block;
    double least;  // the room above it with which it wouldn't have fitted into the column before
};
// Pages begin elsewhere as soon as somebody writes on. Then what was at the top of one needs the room that others of
// its kind have above them.
void SetRoomOfTops(DocumentBlocks& document, const std::vector<TopBlock>& tops, double bodySize);

// One or two lines don't tell whether their paragraph is justified; the long ones of the document do.
void SetAlignOfShortTexts(DocumentBlocks& document);

// A text may run the other way than its page, as one in Arabic does in a French letter.
void SetDirections(DocumentBlocks& document);

}  // namespace tavro
