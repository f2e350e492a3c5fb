#pragma once

#include <functional>
#include <string>
#include <vector>

#include "scripts/driver/script.h"

namespace rireriredor::driver {

// Plays a script that is written while it runs. `more` is asked whenever all steps are done and the reader is at rest
// or waits for its user. The script ends when it gives none.
using MoreSteps = std::function<std::vector<Step>()>;
std::string PlayOn(const MoreSteps& more, const Options& options);

}  // namespace rireriredor::driver
