#pragma once

#include "app/shell/package.h"

// The annotation tools.
namespace rireriredor::tools {

FeatureHooks Hooks();

}  // namespace rireriredor::tools
