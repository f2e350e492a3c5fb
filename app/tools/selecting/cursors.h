#pragma once

namespace rireriredor::tools {

// For a point of the document area; false leaves the choice to the shell.
bool OnSetCursor(int x, int y);

}  // namespace rireriredor::tools
