#pragma once

#include <vector>

#include "engine/blocks/sheet/page_sheet.h"

namespace tavro {

// A picture that is part of a text: an icon or a small formula in a line, a box to tick, or what stands in a table's
// cell.
struct InlinePicture {
    size_t picture = 0;  // by its place among those that were asked for
    size_t word = 0;     // before which it is read
    size_t like = 0;     // the word whose look it has
    double y = 0, size = 0;
    double right = 0;  // where it ends: one that sticks out of its cell becomes as wide as that
};
// Finds the pictures that are part of a text, in the order of their words.
std::vector<InlinePicture> FindInlinePictures(const PageSheet& sheet, const std::vector<Rect>& pictures);

}  // namespace tavro
