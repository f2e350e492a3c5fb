#pragma once

#include "app/shell/package.h"

// The comments of a document and their panel.
namespace rireriredor::comments {

FeatureHooks Hooks();

}  // namespace rireriredor::comments
