#pragma once

#include "app/shell/package.h"

// Saving, reverting, undo and redo.
namespace rireriredor::write {

FeatureHooks Hooks();

}  // namespace rireriredor::write
