#pragma once

#include "app/shell/feature_hooks.h"

// Saving, reverting, undo and redo: commands 41 to 44.
namespace rireriredor::write {

FeatureHooks Hooks();

}  // namespace rireriredor::write
