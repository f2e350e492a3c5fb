#pragma once

#include "platform/ui/types.h"

UINT GetDoubleClickTime();  // milliseconds, as the desktop has it
DWORD GetMessageTime();     // when the user did what is being handled, in milliseconds, however long that has waited
// The press that is being handled is for what lies behind a child window, which hears of no further click.
void LetPressThrough(HWND window);
