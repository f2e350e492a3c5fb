#pragma once

#include <cstdint>

namespace rireriredor::tools {

// The attachment under a point of the client area, or else the one that is selected; -1 for none.
int32_t AttachmentAt(int x, int y);
// Hands the embedded file to the program that the desktop has for it, when the user trusts the document.
void OpenAttachment(int32_t annotation);

}  // namespace rireriredor::tools
