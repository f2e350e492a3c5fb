#pragma once

#include <string>
#include <vector>

namespace base {

// The paths of all that a folder has, in no order. `error` becomes that of errno when not all of them could be read.
std::vector<std::string> EntriesOf(const std::string& folder, int* error = nullptr);

}  // namespace base
