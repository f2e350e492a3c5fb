#pragma once

#include "app/shell/package.h"

// Filling in forms.
namespace rireriredor::forms {

FeatureHooks Hooks();

}  // namespace rireriredor::forms
