#pragma once

#include "platform/ui/types.h"

namespace rireriredor::pages {

HCURSOR ObjectEditCursor();  // a black arrow; the usual one where the desktop's cursors are too small for it

}  // namespace rireriredor::pages
