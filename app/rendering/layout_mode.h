#pragma once

#include <cstdint>

namespace rireriredor {

enum class LayoutMode : int32_t {
    SinglePage = 0,
    Continuous = 1,
    ContinuousFacing = 2,
    ContinuousFacingCover = 3,  // the first page stands alone on the right
    Facing = 4,                 // one row at a time
    FacingCover = 5
};

}  // namespace rireriredor
