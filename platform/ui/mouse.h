#pragma once

#include "platform/ui/types.h"

UINT GetDoubleClickTime();  // milliseconds, as the desktop has it
