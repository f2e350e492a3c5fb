#pragma once

#include <cstdint>

#include "app/shell/state.h"

namespace rireriredor {

// The link at a point of the window, null for none. Valid until the pointer is over another page.
const LinkSpot* LinkAt(int x, int y);
// The page that the link at a point leads to; 0 for none.
int32_t LinkTargetAt(int x, int y);

}  // namespace rireriredor
