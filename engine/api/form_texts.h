#pragma once

#include <cstdint>

#include "engine/api/handles.h"

namespace tavro {

// Makes text at a point of a page its own that a form XObject shows there, as on pages that were imposed, so that it
// can be edited. The point is in the page's user space; the page has to be loaded anew after it. 0 when there is no
// such text, and where the page would look different.
int32_t pdfUnfoldFormAt(Handle document, int32_t page, double x, double y);

}  // namespace tavro
