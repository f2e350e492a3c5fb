#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "engine/blocks/paragraphs/paragraphs.h"

// What only the whole document tells of its blocks, in the order in which it is found.
namespace tavro {

// Takes out the hyphens that have been proved to divide a word. All others stay. Broken words become whole.
void SettleDividedWords(DocumentBlocks& document);

void FindBody(DocumentBlocks& document, const LinePitches& pitches);

// Short texts in larger or bolder letters than the rest are headings; those of one look have one level.
void FindHeadings(DocumentBlocks& document);
void FindLooksOfHeadings(DocumentBlocks& document);

// One or two lines don't tell whether their paragraph is justified; the long ones of the document do.
void SetAlignOfShortTexts(DocumentBlocks& document);

// A text may run the other way than its page, as one in Arabic does in a French letter.
void SetDirections(DocumentBlocks& document);

// Tells which items belong to one list, and how deep they stand in others.
void CountLists(DocumentBlocks& document);

// Links name a point of a page. Once the document is laid out anew they lead to the block that stood there, and
// comments hang on what stood beside them. Each has the number of its page.
void LinkPlaces(DocumentBlocks& document, std::vector<std::pair<int32_t, SheetComment>> comments);

}  // namespace tavro
