#pragma once

#include "app/shell/package.h"

// Export, sharing, help and what else has no package.
namespace rireriredor::misc {

FeatureHooks Hooks();

}  // namespace rireriredor::misc
