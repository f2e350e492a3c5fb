#pragma once

#include "engine/api/handles.h"
#include "platform/ui/gdi.h"

namespace rireriredor {

// The resolution of pictures for paper: that of the printer, but no finer than this.
constexpr int32_t kFinestPrint = 600;

// Begins a sheet for a page. One that is wider than high is turned when the paper is not.
bool StartSheet(tavro::Handle document, int32_t page, HDC printer);

// Draws a page, from 1, into the middle of what can be drawn on: of a printer, between StartSheet and EndPage.
// `margins` are kept free on both sides, across and down. The resolution is that of the picture, 0 for the usual one.
bool PrintPage(tavro::Handle document, int32_t page, HDC dc, POINT margins = {}, int32_t dpi = 0);

}  // namespace rireriredor
