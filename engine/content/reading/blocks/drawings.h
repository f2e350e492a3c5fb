#pragma once

#include <vector>

#include "engine/api/page_blocks.h"

namespace tavro {

// Finds what of a sheet is picture and not text: photos, formulas, and drawings with the words in them. Takes those
// words, rules and areas out of the sheet. Frames and backgrounds of text are no pictures, and are left out; those of
// fields that are still empty are.
void FindPictures(PageSheet& sheet, const std::vector<Rect>& images, const std::vector<Rect>& shapes,
                  const std::vector<Rect>& formulas, const std::vector<Rect>& fields);

}  // namespace tavro
