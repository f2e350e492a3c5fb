#pragma once

#include <string_view>
#include <vector>

#include "engine/image/jbig2/jbig2_bitmap.h"

namespace tavro::jbig2 {

// Grey levels as small bitmaps of one size.
using Patterns = std::vector<Bitmap>;

Patterns ReadPatternDictionary(std::string_view data, Budget& budget);

// The halftone region segment behind its region header, drawn into a new bitmap.
Bitmap ReadHalftoneRegion(std::string_view data, uint32_t width, uint32_t height, const Patterns& patterns,
                          Budget& budget);

}  // namespace tavro::jbig2
