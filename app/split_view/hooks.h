#pragma once

#include "app/shell/package.h"

// Facing pages and split views.
namespace rireriredor::split_view {

FeatureHooks Hooks();

}  // namespace rireriredor::split_view
