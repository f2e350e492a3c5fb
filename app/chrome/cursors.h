#pragma once

#include "platform/ui/window.h"

namespace rireriredor {

constexpr int kHandCursor = 530, kTextCursor = 1759, kLinkCursor = 8592, kGrabCursor = 17595;
// One of the program's own cursors, or the system's (IDC_...) when it has none of that id.
HCURSOR LoadAppCursorOr(int id, int systemCursor);
HCURSOR GrabbingHandCursor();  // the closed hand; null when the desktop takes no such cursor

}  // namespace rireriredor
