#pragma once

#include "platform/ui/types.h"

namespace rireriredor {

void ShowAboutBox(HWND owner);  // returns when it is closed

}  // namespace rireriredor
