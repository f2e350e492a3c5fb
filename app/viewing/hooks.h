#pragma once

#include "app/shell/package.h"

// Ways of viewing: read mode, reflow, rulers, loupe.
namespace rireriredor::view {

FeatureHooks Hooks();

}  // namespace rireriredor::view
