#pragma once

#include <initializer_list>
#include <string_view>
#include <vector>

#include "engine/blocks/sheet/page_sheet.h"

namespace tavro {

// Whether most of the page is coloured, as a poster or the plan of a festival is: its words say little without that.
bool IsMostlyColoured(const PageSheet& sheet);

// The boxes of what is drawn on a page.
struct DrawnBoxes {
    std::vector<Rect> images = {}, shapes = {};
    std::vector<Rect> boxes = {};     // drawn like any polygon, and none of the shapes
    std::vector<Rect> formulas = {};  // that can only be shown
    std::vector<Rect> codes = {};     // some of the shapes
    std::vector<Rect> fields = {};    // of a form
    bool areWordsLight = false;       // most of them, and without grounds of their own
};
// Finds what of a sheet is picture and not text: photos, formulas, and drawings with the words in them. Takes those
// words, rules and areas out of the sheet. Frames and backgrounds of text are no pictures, and are left out; those of
// fields that are still empty are.
void FindPictures(PageSheet& sheet, const DrawnBoxes& drawn);

// The boxes of barcodes, with the digits between their bars, and with the frame around them. Takes the bars out of the
// sheet's rules and areas.
std::vector<Rect> TakeBarcodes(PageSheet& sheet);

// The boxes of codes that are made of squares, and of blocks of these. Takes what they are made of, and what is drawn
// on them, out of the sheet's rules and areas and out of all `marks`. The first of these are the dots of the page.
std::vector<Rect> TakeSquareCodes(PageSheet& sheet, std::initializer_list<std::vector<Rect>*> marks);

// Of boxes that are drawn like any polygon, those that may belong to a drawing: with a label at most, unlike the ground
// of a text and its empty lines, or the cells of a row.
std::vector<Rect> HollowBoxes(const PageSheet& sheet, const std::vector<Rect>& boxes);

// Frames around a drawing with its labels: these say little without it.
std::vector<Rect> BoxesOfDrawings(const PageSheet& sheet, const std::vector<Rect>& boxes,
                                  const std::vector<Rect>& shapes);

// Adds to what a picture shows words that can be read in it, for those who search or listen.
void AddWordsTo(std::u16string& shown, std::u16string_view words);

}  // namespace tavro
