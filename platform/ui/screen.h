#pragma once

namespace desktop {

int ScreenDpi();
// Tells every top-level window. 0 goes back to what the desktop says.
void SetScreenDpi(int dpi);
void WatchScreens();

}  // namespace desktop
