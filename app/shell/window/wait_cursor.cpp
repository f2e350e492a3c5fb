/*
 * Shows the waiting pointer on construction and puts the earlier one back on destruction.
 */
#include "app/shell/window/wait_cursor.h"

#include "app/chrome/cursors.h"
#include "platform/ui/window.h"

namespace rireriredor {

WaitCursor::WaitCursor() : before_(SetCursor(CursorPicture(Cursor::Wait))) {}

WaitCursor::~WaitCursor() {
    SetCursor(before_);
}

}  // namespace rireriredor
