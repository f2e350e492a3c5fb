#pragma once

#include "app/rendering/document_view.h"
#include "platform/ui/gdi.h"

namespace rireriredor {

// What lies in `update`, in client coordinates. Never renders a page: it shows what the page store has.
void PaintMainWindow(HDC dc, const RECT& update);

// For every view of the active document, at its zoom and rotation and in the theme's colours.
COLORREF BehindPages();
bool ComposeView(DocumentView& view, int32_t scroll, ComposedFrame& frame, const RECT* dirty = nullptr);
void ShowFrame(HDC dc, POINT corner, const ComposedFrame& frame);

}  // namespace rireriredor
