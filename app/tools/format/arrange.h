#pragma once

#include "app/tools/format/panel_state.h"

namespace rireriredor::tools {

// Puts the selected shape at a place of its page, or spreads the selected ones evenly, or gives them the size of the
// first. Each shape that changes is an undo step.
void ArrangeShapes(Arrangement arrangement);

}  // namespace rireriredor::tools
