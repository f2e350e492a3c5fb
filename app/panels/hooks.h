#pragma once

#include "app/shell/package.h"

// The panels for layers, attachments, security, signatures and articles.
namespace rireriredor::panels {

FeatureHooks Hooks();

}  // namespace rireriredor::panels
