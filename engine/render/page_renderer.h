#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <vector>

#include "engine/content/operators/optional_content.h"
#include "engine/document/pages/page_content.h"
#include "engine/render/raster/bitmap.h"
#include "engine/render/render_cache.h"
#include "engine/render/shown_ink.h"

namespace tavro {

struct RenderOptions {
    Matrix shownToPixels;  // from the page as it is shown (PageGeometry), in points, to pixels
    IntRect area;          // the pixels that are wanted: the whole page or a part of it
    Pixel background = 0xFFFFFFFF;
    ShownInk ink = ShownInk::All;
    std::vector<Rect> withoutText = {};  // in pixels: letters that begin there are left out
    bool thinLines = false;              // every stroke one pixel wide
    bool exactEdges = false;             // rules and boxes don't move to whole pixels: small pictures keep their shape
    const OptionalContent* layers = nullptr;  // null: everything shows
    std::vector<ExtraForm> above;
    const std::atomic<bool>* cancel = nullptr;
    // When set, it gets the pixels as strips from the top, and the target stays as it is. That is much quicker.
    std::function<void(const Bitmap& strip)> stripDone;
};

// Draws a page into a bitmap of the wanted area; the memory that the bitmap has is used again. Any number of threads
// render one document at once with one cache. False when it was cancelled; then the bitmap holds a part of the page.
bool RenderContentToRgb(PageContent page, const RenderOptions& options, RenderCache& cache, Bitmap& target);

// The size of a whole page at a resolution, and the options to render it.
RenderOptions OptionsForDpi(const PageGeometry& geometry, double dpi);
// The whole page stretched over that many pixels.
RenderOptions OptionsForSize(const PageGeometry& geometry, int32_t width, int32_t height);

}  // namespace tavro
