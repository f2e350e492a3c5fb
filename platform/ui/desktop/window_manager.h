#pragma once

namespace desktop {

// Whether somebody else gives windows their places. So it is on all desktops, and not on a bare X server.
bool HasWindowManager();

}  // namespace desktop
