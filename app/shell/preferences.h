#pragma once

namespace rireriredor {

// "restoreView": documents open where they were left. "continuous": pages follow each other. "fitWidth": documents open
// fitted to the width.
bool ReadPreference(const char* name);

}  // namespace rireriredor
