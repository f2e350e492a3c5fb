#pragma once

#include "app/shell/feature_hooks.h"

// Ways of viewing: read mode, reflow, rulers, loupe: commands 112 to 130.
namespace rireriredor::view {

FeatureHooks Hooks();

}  // namespace rireriredor::view
