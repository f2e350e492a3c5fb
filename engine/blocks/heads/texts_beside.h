#pragma once

#include <vector>

#include "engine/blocks/paragraphs/paragraphs.h"

namespace tavro {

// Takes words out of the text that stand beside it, in the margin, and not in a column or a table.
void TakeMarginNotes(PageSheet& sheet);

// The paragraphs of margin notes, from the top.
std::vector<PlacedParagraph> MarginNotesOf(const PageSheet& sheet, const WordIndices& words);

// Takes texts out of the others that somebody has put beside them, as the sender of a letter stands beside its address
// and its heading: their lines have heights of their own. A document has them on its first page, as letters have, or it
// has none.
void TakeSideTexts(std::vector<PageSheet>& sheets);

// The paragraphs of one text beside others. All of them stand in one frame, at its place on the paper; there may be a
// line around it (`frames`).
std::vector<PlacedParagraph> SideTextOf(const PageSheet& sheet, const WordIndices& words,
                                        const std::vector<Rect>& frames);

}  // namespace tavro
