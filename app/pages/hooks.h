#pragma once

#include "app/shell/package.h"

// Organising and editing pages, watermarks, recognising text.
namespace rireriredor::pages {

FeatureHooks Hooks();

}  // namespace rireriredor::pages
