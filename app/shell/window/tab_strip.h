#pragma once

#include <cstdint>

#include "platform/ui/gdi.h"

// The strip of tabs, from two documents on. Of more than fit it shows a part, which the wheel moves, and a button that
// lists them all.
namespace rireriredor {

constexpr int kTabStripHeight = 28;  // at 96 dpi

bool TabRect(int32_t tab, RECT& rect);            // false when it is not to be seen
int32_t TabHitTest(int x, int y, bool& onClose);  // -1 for none
void HoverTab(int32_t tab);                       // and shows its path
void BringActiveTabIntoStrip();                   // moves the strip no further than needed
bool ClickTabStrip(int x, int y);                 // true when something of the strip was there
bool TurnWheelOverTabs(int x, int y, int delta);
void PaintTabStrip(HDC dc);

}  // namespace rireriredor
