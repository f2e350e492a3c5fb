#pragma once

#include "app/shell/package.h"

// Reading aloud.
namespace rireriredor::readaloud {

FeatureHooks Hooks();

}  // namespace rireriredor::readaloud
