#pragma once

#include "platform/base/geometry.h"

// The panel that comes for a tool lies over the pages and leaves them where they are. What it covers comes into view
// only when the hand was there before it went for the tool.
namespace rireriredor {

void FollowPointer(POINT at);  // over the main window, with no button held
void OnPointerGone();          // also when it does something else now
// A panel has come, which took `covered` pixels from the right of the view.
void UncoverPointedPlace(int covered);
// If the panel lies over `x`, the pages give way by as much: what stood round that place is in view with it. Answers
// how far.
int Uncover(int x, int covered);

}  // namespace rireriredor
