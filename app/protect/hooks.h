#pragma once

#include "app/shell/package.h"

// Passwords and signatures.
namespace rireriredor::protect {

FeatureHooks Hooks();

}  // namespace rireriredor::protect
