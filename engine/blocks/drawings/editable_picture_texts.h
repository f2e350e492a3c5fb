#pragma once

#include <vector>

#include "engine/blocks/paragraphs/paragraphs.h"

namespace tavro {

// Tells which pictures of a sheet have texts that people may want to change, as the boxes of a diagram do. A chart and
// a map stay whole, as does what holds other words than the sheet's `drawnWords`: these are `others`. Needs the lines
// that are drawn in the pictures, and what may be a frame there.
void FindDrawnTexts(PageSheet& sheet, const std::vector<Rect>& lines, const std::vector<Rect>& frames,
                    const std::vector<Rect>& others);

// Lays a page that is a picture as a whole: its texts stand on that and are its `drawnWords`. Those that can't stay in
// the picture, and are words of the sheet; `others` are boxes of what isn't only text.
void LayTexts(PageSheet& sheet, const std::vector<Rect>& lines, const std::vector<Rect>& others);

// The texts that stand in the pictures of a sheet.
std::vector<DrawnText> DrawnTextsOf(const PageSheet& sheet);
// The texts that stand in a picture and come below it, see SheetPicture::hasTextsBelow.
std::vector<PlacedParagraph> TextsBelow(const PageSheet& sheet, size_t picture);

}  // namespace tavro
