#pragma once

#include <vector>

#include "engine/blocks/sheet/page_sheet.h"

namespace tavro {

// A small square beside a text, to be ticked.
struct CheckBox {
    Rect box;
    bool isTicked = false, isFilled = false;
};
// Takes the lines and ticks of such boxes out of what is drawn, by the page or by comments. Squares that touch each
// other are for letters, or a table's cells.
std::vector<CheckBox> TakeCheckBoxes(PageSheet& sheet, std::vector<Rect>& shapes, std::vector<Rect>& comments);

}  // namespace tavro
