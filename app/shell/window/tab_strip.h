#pragma once

#include <cstdint>

#include "platform/ui/gdi.h"

// The strip of tabs, from two documents on.
namespace rireriredor {

constexpr int kTabStripHeight = 28;  // at 96 dpi

bool TabRect(int32_t tab, RECT& rect);            // false when it is not to be seen
int32_t TabHitTest(int x, int y, bool& onClose);  // -1 for none
void PaintTabStrip(HDC dc);

}  // namespace rireriredor
