#pragma once

#include <vector>

#include "app/shell/feature_hooks.h"

namespace rireriredor {

const std::vector<PackageCommand>& ShellCommands();  // those of the shell itself, but for AppearanceCommands

}  // namespace rireriredor
