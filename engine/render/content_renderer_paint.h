#pragma once

#include "engine/render/content_renderer.h"

namespace tavro {

template <class Draw>
void ContentRenderer::WithPainter(const PaintSource& source, uint8_t alpha, const IntRect& area, Draw&& draw) {
    session_.work.Spend(area, WorkBudget::kComposited);
    const std::shared_ptr<const Mask> softMask = BuildSoftMask(area);
    Painter painter(surface_, state_.clip, {softMask.get(), state_.blendMode, alpha}, source);
    draw(painter);
}

template <class Draw>
void ContentRenderer::WithPainter(const Paint& paint, const IntRect& area, Draw&& draw) {
    if (paint.paintsNothing || paint.alpha == 0 || area.IsEmpty()) return;
    if (paint.pattern) {
        const std::shared_ptr<const PaintSource> source = MakePatternSampler(paint, area);
        if (source) WithPainter(*source, paint.alpha, area, draw);
        return;
    }
    const std::shared_ptr<const Mask> softMask = BuildSoftMask(area);
    Painter painter(surface_, state_.clip, {softMask.get(), state_.blendMode, paint.alpha}, paint.color);
    draw(painter);
}

}  // namespace tavro
