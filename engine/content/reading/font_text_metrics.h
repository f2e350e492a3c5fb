#pragma once

#include "engine/api/text.h"
#include "engine/fonts/page_font.h"

namespace tavro {

// What the flat API tells about the font of a text.
FontTextMetrics MetricsOf(const PageFont& font);

}  // namespace tavro
