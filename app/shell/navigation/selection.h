#pragma once

#include <string>
#include <vector>

#include "app/rendering/page_text.h"

namespace rireriredor {

// With the hand a drag moves the pages; without it, it selects text.
bool IsHandMode();
void SetHandMode(bool hand);

bool HasTextSelection();
void BeginSelection(int x, int y);  // client coordinates
void MoveSelection(int x, int y);
void ClearSelection();
void SelectAll();  // of the page in view
// What is selected, in reading order: rectangles to paint, and the text with CR LF between the lines. `boxes` get one
// for each line of the text.
std::vector<SelectionRect> SelectionTextRects();
std::u16string ExtractSelection(std::vector<SelectionRect>* boxes = nullptr);
TextPiece SelectionOnPage(int32_t page);  // what of it stands there
void CopySelection();
bool CopyText(const std::u16string& text);  // to the clipboard

}  // namespace rireriredor
