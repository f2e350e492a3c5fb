#pragma once

#include "platform/ui/types.h"

UINT GetDoubleClickTime();  // milliseconds, as the desktop has it
DWORD GetMessageTime();     // when the user did what is being handled, in milliseconds, however long that has waited
