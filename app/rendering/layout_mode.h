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

constexpr bool HasTwoPagesInARow(LayoutMode mode) {
    return mode >= LayoutMode::ContinuousFacing;
}
constexpr bool HasCover(LayoutMode mode) {
    return mode == LayoutMode::ContinuousFacingCover || mode == LayoutMode::FacingCover;
}
constexpr bool ShowsOneSpread(LayoutMode mode) {  // one row of two pages at a time
    return mode == LayoutMode::Facing || mode == LayoutMode::FacingCover;
}
constexpr bool IsContinuous(LayoutMode mode) {
    return mode != LayoutMode::SinglePage && !ShowsOneSpread(mode);
}

}  // namespace rireriredor
