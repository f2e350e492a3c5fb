#pragma once

#include <vector>

#include "engine/content/operators/content_ops.h"

namespace tavro {

// What has become of a page's operations after an edit or its undo: for each of them its index in `now`, -1 for those
// that are gone and, of those that changed, for all but the ones that paint.
std::vector<int32_t> FollowOperations(const PsrContent& before, const PsrContent& now);

}  // namespace tavro
