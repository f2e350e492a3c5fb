#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "engine/api/handles.h"

namespace tavro {

// The words that a mark lies on, its lines joined by blanks: `quads` are the corners of its lines (/QuadPoints), eight
// numbers for each. The page is that which the context has loaded (pdfPSRLoadPage). As for a selection, what stands
// over and between the lines is left out.
std::u16string pdfPSRMarkedText(Handle context, std::span<const float> quads);

}  // namespace tavro
