#pragma once

#include <cstdint>

#include "engine/api/handles.h"

namespace tavro {

// pdfBeginFieldAppearance without the word in the frame, for a box that shows a name or a picture in its place.
int32_t pdfBeginSignatureAppearance(Handle document, int32_t field);

}  // namespace tavro
