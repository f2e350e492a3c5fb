#pragma once

#include <optional>

#include "app/chrome/cursors.h"
#include "platform/base/geometry.h"

namespace rireriredor::tools {

// The cursor for a point of the document area; nothing leaves the choice to the shell.
std::optional<Cursor> CursorAt(POINT at);

}  // namespace rireriredor::tools
