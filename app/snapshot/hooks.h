#pragma once

#include "app/shell/package.h"

// Copying a rectangle of the pages as a picture.
namespace rireriredor::snapshot {

FeatureHooks Hooks();

}  // namespace rireriredor::snapshot
