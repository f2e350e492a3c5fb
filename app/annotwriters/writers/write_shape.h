#pragma once

#include <cstdint>
#include <vector>

#include "app/annotwriters/document/annot_page.h"

namespace rireriredor::tools {

// Makes the annotations of a shape, on top of what the page has, and gives their handles. None, and nothing is left
// behind, for a shape that is too small or has too few points, and for a file that cannot be attached.
std::vector<int32_t> WriteShape(const AnnotPage& page, const Created& shape);

// Makes the very annotations from which `before` was read what `after` says. What the two agree on is not touched.
// After a failure they may be changed in part: take snapshots first.
bool ChangeShape(const AnnotPage& page, const Created& before, const Created& after);

}  // namespace rireriredor::tools
