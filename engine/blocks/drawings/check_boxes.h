#pragma once

#include <vector>

#include "engine/api/page_tables.h"
#include "engine/blocks/sheet/page_sheet.h"
#include "engine/content/reading/page_ink.h"

namespace tavro {

// A small square beside a text, to be ticked.
struct CheckBox {
    Rect box;
    bool isTicked = false, isFilled = false;
    bool isField = false;  // that is on: it may lie anywhere
};
// Whether a box stands right in front of a word, as a sign of its text.
bool IsInFrontOf(const Rect& box, const SheetWord& word);
// Whether a word is the tick in a box. Fields may lie on any letters.
bool IsTypedTick(const CheckBox& one, const SheetWord& word);
// Takes what is drawn in such a box, also where it reaches out of it, and tells whether somebody has ticked it.
// `hollow` are shapes that are no ticks, such as frames and shadows.
bool TakeTicks(const Rect& box, const std::vector<Rect>& hollow, std::vector<Rect>& shapes,
               std::vector<Rect>& comments);
// Boxes that are letters may be ticked with a pen.
void TickLetters(PageSheet& sheet, const std::vector<Rect>& hollow, std::vector<Rect>& shapes,
                 std::vector<Rect>& comments);
// Takes the lines and ticks of such boxes out of what is drawn, by the page or by comments. Squares that touch each
// other are for letters, or a table's cells. `ticks` are fields that are on: what the page draws there is their box.
std::vector<CheckBox> TakeCheckBoxes(PageSheet& sheet, const std::vector<Rect>& hollow, std::vector<Rect>& shapes,
                                     std::vector<Rect>& comments, std::vector<Rect>& drawnSquares,
                                     const std::vector<Rect>& ticks);
// Makes them signs of the text beside them, for spreadsheets. `sheet` has the words of the page, and `ticks` are as
// above, but in its user space.
void AddCheckBoxes(PageTextItems& items, PageSheet sheet, const PageInk& ink, const std::vector<Rect>& ticks);

}  // namespace tavro
