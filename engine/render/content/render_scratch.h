#pragma once

#include "engine/render/content/glyph_cache.h"
#include "engine/render/raster/rasterizer.h"

namespace tavro {

// What a render works with and the next one can use again.
class RenderScratch {
  public:
    Rasterizer rasterizer;
    GlyphCache glyphs;

    // The memory for a strip of a page or group.
    Surface TakeStrip() {
        if (strips_.empty()) return {};
        Surface strip = std::move(strips_.back());
        strips_.pop_back();
        return strip;
    }
    void ReturnStrip(Surface strip) { strips_.push_back(std::move(strip)); }

  private:
    std::vector<Surface> strips_;
};

}  // namespace tavro
