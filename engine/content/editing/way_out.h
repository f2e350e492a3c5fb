#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/content/editing/display_list.h"
#include "engine/content/operators/content_serializer.h"

namespace tavro {

// An object that changes its place, in the page's user space.
struct MovedObject {
    std::span<const int32_t> ops;  // that paint it, in their order
    Rect before, after;
    bool isMasked = false;   // by a soft mask
    bool isBounded = false;  // by nothing but its clips, as a shading
};

// Clips, soft masks and patterns hang on the page, not on the object that they shape, and others may be in them too. So
// what is shaped by them leaves them, and takes along its own (see ObjectAlone).
struct WayOut {
    // The saved state that is there for this object alone, with its `q` and `Q`: it goes as a whole.
    std::optional<DisplayList::OpRange> own;
    Matrix matrix;             // in force outside
    std::string leave, enter;  // what leads there from the object, and back to what follows it
    bool endsPage = false;     // the page's own state is left, too: all of its content has to be in a saved one
};

// The way out from one of an object's operations. Nothing when the object can change its place as it is.
std::optional<WayOut> FindWayOut(const PsrContent& content, const MovedObject& object, int32_t op);

// Puts all of a page's content in a saved state. A `Q` that had none to end, and so did nothing, would end that one.
std::vector<ContentChange> SaveStateOfPage(const PsrContent& content);

}  // namespace tavro
