#pragma once

#include <QHelpEvent>

#include "platform/ui/windows/window_object.h"

namespace desktop {

// Shows the text of the tool at a point of a window's client area, if one of the tooltip windows has any.
bool ShowTooltip(Window* window, QPoint client);

}  // namespace desktop
