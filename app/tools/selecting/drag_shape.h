#pragma once

#include <optional>

#include "app/annotwriters/records/shape.h"

namespace rireriredor::tools {

// What becomes of a shape when a handle (a HandleCode) that was taken at `anchor` is brought to `to`. Nothing when it
// would be too small. With `snap` a text box turns in steps.
std::optional<Created> DragShapeTo(Created shape, int handle, PdfPt anchor, PdfPt to, bool snap);

}  // namespace rireriredor::tools
