#pragma once

#include "app/shell/feature_hooks.h"

// Facing pages and split views: commands 105 to 111.
namespace rireriredor::layout {

FeatureHooks Hooks();

}  // namespace rireriredor::layout
