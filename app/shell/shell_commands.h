#pragma once

#include <vector>

#include "app/shell/feature_hooks.h"

namespace rireriredor {

const std::vector<PackageCommand>& ShellCommands();  // those of the shell itself

void SetNightMode(bool dark);  // and remembers it
void ShowNewTheme();           // after the skin or the night mode has changed

}  // namespace rireriredor
