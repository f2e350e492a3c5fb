#pragma once

#include "app/shell/services/service.h"
#include "platform/ui/gdi.h"

namespace rireriredor::reading_aids {

inline Service<void(int x, int y)> ShowViewContextMenu;  // a right click on the pages that nobody else has taken
inline Service<void(int x, int y)> OnRulerDown;          // the mouse hooks hear only of presses on the pages
// Colours a page that has just been painted there as the user wants pages: tinted, or inverted at night.
inline Service<void(HDC dc, const RECT& page)> TintPage;

}  // namespace rireriredor::reading_aids
