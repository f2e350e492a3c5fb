/*
 * Makes a painter for a plain colour or a pattern, with the current mask, blend mode and alpha,
 * and hands it to the caller's drawing function.
 */
#pragma once

#include "engine/render/content_renderer.h"

namespace tavro {

template <class Draw>
void ContentRenderer::WithPainter(Paint& paint, Draw&& draw) {
    // Comes first to spare building a soft mask for nothing.
    if (paint.paintsNothing || paint.alpha == 0) return;
    const Compositing compositing = CompositingFor(paint.alpha);
    if (!paint.pattern) {
        Painter painter(surface_, state_.clip, compositing, paint.color);
        return draw(painter);
    }
    if (const PaintSource* source = MakePatternSampler(*paint.pattern)) {
        Painter painter(surface_, state_.clip, compositing, *source);
        draw(painter);
    }
}

}  // namespace tavro
