#pragma once

#include <cstdint>
#include <optional>

#include "app/shell/services/service.h"
#include "engine/api/save.h"

namespace rireriredor::protect {

// A password, a signature or a time stamp waits for the tab's next save. A plain copy of the tab would not have it.
inline Service<bool(int32_t tab)> IsProtectionPending;
// The passwords and rights that the tab's next save applies in place of those of its file. They hold until they change.
inline Service<std::optional<tavro::TProtection>(int32_t tab)> NewProtection;

}  // namespace rireriredor::protect
