#pragma once

#include <cstdint>

#include "platform/ui/types.h"

namespace rireriredor {

// Called on the page store's threads: the page is shown when the message comes through, however many there are by then.
void QueueRenderedPage(int32_t page);
void OnPagesRendered();

}  // namespace rireriredor
