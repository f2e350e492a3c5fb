#pragma once

#include "app/chrome/painter.h"
#include "app/rendering/document_view.h"

namespace rireriredor {

// Paints what lies in `update`, in client coordinates. Never renders a page: it shows what the page store has.
void PaintMainWindow(DeviceContext* dc, const RECT& update);

// The following functions are for every view of the active document, at its zoom and rotation and in the theme's
// colours.
COLORREF BehindPages();
bool ComposeView(DocumentView& view, int32_t scroll, ComposedFrame& frame, const RECT* dirty = nullptr);
void ShowFrame(const Painter& painter, POINT corner, const ComposedFrame& frame);

}  // namespace rireriredor
