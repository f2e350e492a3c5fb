#pragma once

#include <cstdint>

namespace rireriredor::tools {

// Hands the embedded file to the program that the desktop has for it, when the user trusts the document.
void OpenAttachment(int32_t annotation);
// The one under a point of the client area, or else the one that is selected. Whether there is one.
bool OpenAttachmentAt(int x, int y);

}  // namespace rireriredor::tools
