#pragma once

#include <cstdint>

namespace rireriredor {

// The page that the link at a point of the window leads to; 0 for none.
int32_t LinkTargetAt(int x, int y);

}  // namespace rireriredor
