#pragma once

#include <cstdint>

namespace rireriredor::tools {

// Hands the embedded file to the program that the desktop has for it, when the user trusts the document.
void OpenAttachment(int32_t annotation);

}  // namespace rireriredor::tools
