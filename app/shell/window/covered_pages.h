#pragma once

#include "platform/base/geometry.h"

// The panel that comes for a tool lies over the pages and leaves them where they are. What it covers comes into view
// only when the hand was there before it went for the tool.
namespace rireriredor {

void FollowPointer(POINT at);  // over the main window, with no button held
void OnPointerGone();          // also when it does something else now
void UncoverPointedPlace();    // a panel has come

}  // namespace rireriredor
