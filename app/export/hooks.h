#pragma once

#include "app/shell/package.h"

// Office formats, and the programs that take notes.
namespace rireriredor::exports {

FeatureHooks Hooks();

}  // namespace rireriredor::exports
