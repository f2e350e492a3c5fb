#pragma once

#include <cstdint>
#include <vector>

#include "engine/blocks/heads/possible_heads.h"

namespace tavro {

// Where lines and colours begin on a page, but those above `top`: an empty frame may stand above the text.
double InkTopOf(const PageSheet& sheet, double top);

// For each page, by its words alone. `letters` is the size of most text. How much room its first paragraphs, rows and
// pictures would have needed on the page before, BlockJoiner knows, and says so too (`Start`).
std::vector<PageStart> FindPageStarts(const std::vector<PageSheet>& sheets, const std::vector<PossibleHeads>& possible,
                                      double letters);

}  // namespace tavro
