#pragma once

#include <cstdint>

#include "engine/api/geometry.h"
#include "engine/api/handles.h"

namespace tavro {

// As pdfPSRTransformObject, for an entry that shows text; but the other text of its text object stays where it is. Many
// producers put a whole page into one.
int32_t pdfPSRTransformShownText(Handle context, int32_t object, const Matrix* matrix);

}  // namespace tavro
