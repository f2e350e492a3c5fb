#pragma once

#include <optional>

#include "engine/fonts/page_font.h"

namespace tavro {

// What a font looks like, as its letters tell, where the file brings them along: many producers give fonts names and
// flags that say nothing, or something wrong.
struct LetterShapes {
    std::optional<bool> hasSerifs;
    std::optional<bool> isBold;
};
LetterShapes ShapesOf(const PageFont& font);

// How much a font must be scaled to make a letter as high as it would be in another one: by letters of the same kind
// that both have. 1 when there are none.
double ScaleToMatch(const PageFont& font, const SubstituteFont& other, char16_t letter);

}  // namespace tavro
