#pragma once

#include <vector>

#include "app/shell/feature_hooks.h"

// The menu of Fill & Sign, and the commands that choose among the saved signatures and delete them.
namespace rireriredor::tools {

std::vector<PackageCommand> FillSignCommands();

}  // namespace rireriredor::tools
