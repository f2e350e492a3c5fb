#pragma once

#include "app/shell/feature_hooks.h"

// Organising and editing pages, watermarks, recognising text: commands 150 to 168.
namespace rireriredor::pages {

FeatureHooks Hooks();

}  // namespace rireriredor::pages
