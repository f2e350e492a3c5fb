#pragma once

#include "app/shell/services/service.h"

namespace rireriredor::layout {

inline Service<void()> CloseSplit;  // before the shell changes the layout of the pages

}  // namespace rireriredor::layout
