#pragma once

#include <cstdint>
#include <vector>

#include "engine/blocks/heads/possible_heads.h"

namespace tavro {

// Why a page begins with something new. One that goes on is there because the page before was full: only there do texts
// and tables run on.
enum class PageStart : uint8_t {
    GoesOn,
    Heading,  // with one that may have come to the top of a page by chance
    Other,    // the first page, one on other paper or behind an empty one, a picture as a whole, and each of slides
    Title,    // of a chapter: no other line is as large, and pages begin with such
    Lowered,  // far below where the others do
    Room,     // what it begins with had room on the page before
};

// Where lines and colours begin on a page, but those above `top`: an empty frame may stand above the text.
double InkTopOf(const PageSheet& sheet, double top);

// Why each page begins as it does, by its words alone. `letters` is the size of most text. How much room the first
// blocks of a page would have needed on the one before, BlockJoiner finds out, and says so too (`Start`).
std::vector<PageStart> FindPageStarts(const std::vector<PageSheet>& sheets, const std::vector<PossibleHeads>& possible,
                                      double letters);

}  // namespace tavro
