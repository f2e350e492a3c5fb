#pragma once

#include <span>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/content/operators/content_serializer.h"

namespace tavro {

// What an object is clipped to gives way when the object is moved, or nothing would be left of it: a rectangle that
// showed all of it grows, and one that cuts something off, and is there for this object alone, moves along. `ops` are
// the object's operations, `box` is where it was. The matrix and all places are in the page's user space.
std::vector<ContentChange> MoveClipsOfObject(const PsrContent& content, std::span<const int32_t> ops, const Rect& box,
                                             const Matrix& matrix);

}  // namespace tavro
