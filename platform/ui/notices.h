#pragma once

#include "platform/ui/types.h"

// A message that a window paints without taking the focus, for screen readers. Null: it is gone.
void SetPaintedNotice(HWND window, LPCWSTR text);
