#pragma once

#include "platform/ui/gdi.h"

namespace rireriredor {

// What lies in `update`, in client coordinates. Never renders a page: it shows what the page store has.
void PaintMainWindow(HDC dc, const RECT& update);

}  // namespace rireriredor
