#pragma once

#include <cstdint>

#include "engine/api/handles.h"
#include "engine/api/page_images.h"

namespace tavro {

// All of a picture that pdfGetPageImages has found on the page, whatever of it is seen there: at its own resolution, on
// white, and the way up in which the page shows it. Without pixels when it cannot be read or has too many.
TPicture pdfReadPlacedImage(Handle document, int32_t page, const TPlacedImage& image);

}  // namespace tavro
