#pragma once

#include "app/shell/feature_hooks.h"

// Passwords and signatures: commands 169 to 175.
namespace rireriredor::protect {

FeatureHooks Hooks();

}  // namespace rireriredor::protect
