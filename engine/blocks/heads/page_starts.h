#pragma once

#include <cstdint>
#include <vector>

#include "engine/blocks/heads/possible_heads.h"

namespace tavro {

// Where lines and colours begin on a page, but those above `top`: an empty frame may stand above the text.
double InkTopOf(const PageSheet& sheet, double top);

// Why each page begins as it does, by its words alone. `letters` is the size of most text. How much room the first
// blocks of a page would have needed on the one before, BlockJoiner finds out, and says so too (`Start`).
std::vector<PageStart> FindPageStarts(const std::vector<PageSheet>& sheets, const std::vector<PossibleHeads>& possible,
                                      double letters);

}  // namespace tavro
