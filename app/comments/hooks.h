#pragma once

#include "app/shell/feature_hooks.h"

// The comments of a document and their panel: commands 95 to 104.
namespace rireriredor::comments {

FeatureHooks Hooks();

}  // namespace rireriredor::comments
