#pragma once

#include "platform/ui/program.h"

class QStyle;

namespace desktop {

// The look of the controls: flat, with the colours of the program.
QStyle* NewStyle();
void UseColours(const Colours& colours);

}  // namespace desktop
