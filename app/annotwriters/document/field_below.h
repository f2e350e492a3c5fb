#pragma once

#include <cstdint>

#include "engine/api/geometry.h"
#include "engine/api/handles.h"

namespace rireriredor::tools {

// Whether a press on a comment is meant for the form field that lies there too. A frame round a field, a highlight or a
// pencil stroke over it must not keep it from being filled: such a comment is picked at its outline or beside the
// field. All is in the page's user space; `reach` is how near an outline has to be.
bool IsMeantForField(tavro::Handle document, int32_t comment, tavro::Point press, const tavro::Rect& field,
                     double reach);

}  // namespace rireriredor::tools
