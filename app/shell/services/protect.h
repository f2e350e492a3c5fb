#pragma once

#include <cstdint>

#include "app/shell/services/service.h"

namespace rireriredor::protect {

// A password, a signature or a time stamp waits for the tab's next save. A plain copy of the tab would not have it.
inline Service<bool(int32_t tab)> IsProtectionPending;

}  // namespace rireriredor::protect
