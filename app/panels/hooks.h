#pragma once

#include "app/shell/feature_hooks.h"

// The panels for layers, attachments, security, signatures and articles: commands 138 to 142.
namespace rireriredor::panels {

FeatureHooks Hooks();

}  // namespace rireriredor::panels
