#pragma once

#include "app/shell/package.h"

// Ways of viewing: read mode, reflow, rulers, loupe.
namespace rireriredor::reading_aids {

FeatureHooks Hooks();

}  // namespace rireriredor::reading_aids
