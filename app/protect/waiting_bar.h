#pragma once

// Below the pages, for as long as a signature, a time stamp or a password waits for the active document's save: says
// so, and calls it off.
namespace rireriredor::protect {

void UpdateWaitingBar();  // something else waits, or in another tab
void PlaceWaitingBar();
void DestroyWaitingBar();

}  // namespace rireriredor::protect
