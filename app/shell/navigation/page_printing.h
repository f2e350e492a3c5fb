#pragma once

#include "engine/api/handles.h"
#include "platform/ui/gdi.h"

namespace rireriredor {

// Draws a page, from 1, into the middle of what can be drawn on: of a printer, between StartPage and EndPage.
// `margins` are kept free on both sides, across and down. The resolution is that of the picture, 0 for the usual one.
bool PrintPage(tavro::Handle document, int32_t page, HDC dc, POINT margins = {}, int32_t dpi = 0);

}  // namespace rireriredor
