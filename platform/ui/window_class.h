#pragma once

#include "platform/ui/types.h"

// The name under which the window's class was registered, cut to the buffer; its length there.
int GetClassNameW(HWND window, LPWSTR buffer, int size);
