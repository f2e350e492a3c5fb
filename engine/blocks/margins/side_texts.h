#pragma once

#include <vector>

#include "engine/blocks/paragraphs/paragraphs.h"

namespace tavro {

// Finds texts that somebody has put beside others, as the sender of a letter stands beside its address and its heading:
// their lines have heights of their own. They count as what is in a margin. A document has them on its first page, as
// letters have, or it has none.
void FindSideTexts(std::vector<PageSheet>& sheets);

// One such text. All its paragraphs stand in one frame, at its place on the paper; there may be a line
// around it (`frames`).
std::vector<PlacedParagraph> SideTextOf(const PageSheet& sheet, const WordIndices& words, const LinePitches& pitches,
                                        const std::vector<Rect>& frames);

}  // namespace tavro
