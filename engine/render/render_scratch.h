#pragma once

#include "engine/render/glyph_cache.h"
#include "engine/render/rasterizer.h"

namespace tavro {

// What a render works with and the next one can use again.
class RenderScratch {
  public:
    Rasterizer rasterizer;
    GlyphCache glyphs;
};

}  // namespace tavro
