#pragma once

#include <cstdint>

#include "app/shell/state.h"

// Between pages and the view: pixels from the top left corner of the document area. Pages are in their user space,
// whatever crop box and rotation they have and however the view is turned.
namespace rireriredor {

bool PageRectInView(int32_t page, RECT& rect);
bool PageToView(const PageSpaceRect& area, RECT& rect);  // at least one pixel
bool ViewToPage(int32_t page, int x, int y, PagePoint& point);
// The page at a point; 0 beside the pages.
int32_t PageAtPoint(int x, int y);
// The page at a point or else the one nearest to it.
int32_t PageNear(int x, int y);

}  // namespace rireriredor
