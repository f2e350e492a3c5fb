#pragma once

#include <cstdint>

#include "app/shell/state.h"

// Between pages and the view of the active document: pixels from the top left corner of the document area. False, and
// nothing is changed, without a document or beside its pages.
namespace rireriredor {

bool PageRectInView(int32_t page, RECT& rect);
bool PageToClientRect(int32_t page, const tavro::Rect& area, RECT& rect);  // at least one pixel
bool ViewToPage(int32_t page, int x, int y, PagePoint& point);
int32_t PageAtPoint(int x, int y);  // 0 beside the pages
int32_t PageNear(int x, int y);     // the page at a point or else the nearest one to be seen

}  // namespace rireriredor
