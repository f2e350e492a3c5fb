#pragma once

#include "app/shell/feature_hooks.h"

// The annotation tools: commands 45 to 94.
namespace rireriredor::tools {

FeatureHooks Hooks();

}  // namespace rireriredor::tools
