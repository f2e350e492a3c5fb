#pragma once

#include <vector>

#include "engine/blocks/sheet/page_sheet.h"

namespace tavro {

// A small square beside a text, to be ticked.
struct CheckBox {
    Rect box;
    bool isTicked = false, isFilled = false;
    bool isField = false;  // that is on: it may lie anywhere
};
// Takes what is drawn in such a box, also where it reaches out of it, and tells whether somebody has ticked it.
// `hollow` are shapes that are no ticks, such as frames and shadows.
bool TakeTicks(const Rect& box, const std::vector<Rect>& hollow, std::vector<Rect>& shapes,
               std::vector<Rect>& comments);
// Takes the lines and ticks of such boxes out of what is drawn, by the page or by comments. Squares that touch each
// other are for letters, or a table's cells. `ticks` are fields that are on: what the page draws there is their box.
std::vector<CheckBox> TakeCheckBoxes(PageSheet& sheet, const std::vector<Rect>& hollow, std::vector<Rect>& shapes,
                                     std::vector<Rect>& comments, std::vector<Rect>& drawnSquares,
                                     const std::vector<Rect>& ticks);

}  // namespace tavro
