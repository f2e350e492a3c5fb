#pragma once

#include <vector>

#include "engine/content/operators/content_ops.h"

namespace tavro {

// What has become of a page's operations after an edit or its undo: for each of them its index in `now`, -1 for those
// that are gone and, of those that changed, for all but the ones that paint.
//
// PDF gives the things on a page no names. "The third picture" is another one as soon as something before it is
// deleted, and who has selected a picture would move its neighbour. So whoever holds an object across an edit keeps the
// content that it was selected in, and asks here. An edit changes one thing at a time; where more
// is different and nothing tells which is which, the answer is "gone", and nothing is selected any more.
std::vector<int32_t> FollowOperations(const PsrContent& before, const PsrContent& now);

}  // namespace tavro
