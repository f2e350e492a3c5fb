#pragma once

#include <cstdint>
#include <span>

#include "app/shell/services/service.h"

namespace rireriredor::split_view {

inline Service<void()> CloseSplit;  // before the shell changes the layout of the pages
inline Service<void(std::span<const int32_t> pages)> OnPagesRendered;  // the page store has new pictures of them

}  // namespace rireriredor::split_view
