#pragma once

#include "platform/ui/window.h"

namespace rireriredor {

constexpr int kHandCursor = 530, kTextCursor = 1759, kLinkCursor = 8592, kGrabCursor = 17595;
// The cursors of the annotation tools.
constexpr int kTypewriterCursor = 8469, kTextboxCursor = 8578, kHighlightCursor = 3580, kUnderlineCursor = 3585,
              kStrikeoutCursor = 3584, kSquigglyCursor = 3583, kReplaceTextCursor = 3582, kInsertTextCursor = 3581,
              kNoteCursor = 10264, kAttachmentCursor = 5948, kFrameCursor = 8583, kPencilCursor = 4945,
              kEraserCursor = 4947, kCrosshairCursor = 2325, kRotateCursor = 18161, kMoveCursor = 8584,
              kSizeWestEastCursor = 8590, kSizeNorthSouthCursor = 8589, kSizeNorthEastCursor = 8587,
              kSizeNorthWestCursor = 8588;
// One of the program's own cursors, or the system's (IDC_...) when it has none of that id.
HCURSOR LoadAppCursorOr(int id, int systemCursor);
HCURSOR GrabbingHandCursor();  // the closed hand; null when the desktop takes no such cursor

}  // namespace rireriredor
