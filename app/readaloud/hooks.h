#pragma once

#include "app/shell/feature_hooks.h"

// Reading aloud: commands 131 to 137.
namespace rireriredor::readaloud {

FeatureHooks Hooks();

}  // namespace rireriredor::readaloud
