#pragma once

#include <memory>

#include "engine/fonts/page_font.h"
#include "engine/image/color_space.h"
#include "engine/render/painter.h"
#include "engine/render/resource_scope.h"
#include "engine/render/stroker.h"

namespace tavro {

// A pattern as the current colour. Its picture is prepared when something is painted with it.
struct PatternPaint {
    IPtr<IPdfObj> pattern;
    std::shared_ptr<const ResourceScope> scope;  // of the content that named it
    Matrix base;                                 // from the space that the pattern's matrix leads to, to pixels
    Pixel color = 0;                             // for uncoloured patterns
    std::unique_ptr<const PaintSource> source;
    IntRect area;  // for which the source has been prepared
};

// What fills or strokes are painted with.
struct Paint {
    Pixel color = OpaquePixel(0, 0, 0);
    uint8_t alpha = 255;
    bool paintsNothing = false;  // the colorant None, or a pattern that does not exist
    std::shared_ptr<const ColorSpace> space;
    std::shared_ptr<PatternPaint> pattern;
};

// The group of an /SMask, rendered when something is painted through it.
struct SoftMask {
    IPtr<IPdfDict> dict;
    std::shared_ptr<const ResourceScope> scope;
    Matrix ctm;
    IntRect area;
    std::unique_ptr<const Mask> mask;
};

struct TextState {
    std::shared_ptr<const PageFont> font;
    double size = 0;
    double charSpacing = 0, wordSpacing = 0;
    double horizontalScale = 1;
    double leading = 0;
    double rise = 0;
    int renderMode = 0;
};

// All that "q" saves.
struct RenderGraphicsState {
    Matrix ctm;  // to pixels
    ClipRegion clip;
    Paint fill, stroke;
    StrokeStyle line;
    TextState text;
    TBlendMode blendMode = TBlendMode::Normal;
    std::shared_ptr<SoftMask> softMask;
};

}  // namespace tavro
