#pragma once

#include "app/shell/package.h"

// Facing pages and split views.
namespace rireriredor::layout {

FeatureHooks Hooks();

}  // namespace rireriredor::layout
