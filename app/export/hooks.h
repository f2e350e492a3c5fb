#pragma once

#include "app/shell/feature_hooks.h"

// Export, sharing, help and what else has no package: commands 176 to 202.
namespace rireriredor::misc {

FeatureHooks Hooks();

}  // namespace rireriredor::misc
