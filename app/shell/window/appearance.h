#pragma once

#include <vector>

#include "app/shell/feature_hooks.h"

// How the window looks by the user's choice: skin, night, the quick access row, room for fingers.
namespace rireriredor {

const std::vector<PackageCommand>& AppearanceCommands();
void ApplyHiddenQuickAccessItems();  // as they were chosen before

void SetNightMode(bool dark);  // and remembers it

}  // namespace rireriredor
