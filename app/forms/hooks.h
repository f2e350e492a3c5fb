#pragma once

#include "app/shell/feature_hooks.h"

// Filling in forms: commands 143 to 149.
namespace rireriredor::forms {

FeatureHooks Hooks();

}  // namespace rireriredor::forms
