#pragma once

#include <memory>

#include "engine/content/operators/text_state.h"
#include "engine/fonts/page_font.h"
#include "engine/image/color/color_space.h"
#include "engine/render/content/resource_scope.h"
#include "engine/render/raster/painter.h"
#include "engine/render/raster/stroker.h"

namespace tavro {

// A pattern as the current colour.
struct PatternPaint {
    IPtr<IPdfDict> dict;
    std::shared_ptr<const ResourceScope> scope;  // of the content that named it
    Matrix base;                                 // from the space that the pattern's matrix leads to, to pixels
};

// What fills or strokes are painted with.
struct Paint {
    Pixel color = OpaquePixel(0, 0, 0);  // also that of an uncoloured pattern
    uint8_t alpha = 255;
    bool paintsNothing = false;  // the colorant None, or a pattern that does not exist
    std::shared_ptr<const ColorSpace> space;
    std::shared_ptr<const PatternPaint> pattern;
};

// An /SMask as a graphics state has set it.
struct SoftMask {
    IPtr<IPdfDict> dict;
    IPtr<IPdfStreamObj> form;
    std::shared_ptr<const ResourceScope> scope;
    Matrix ctm;
};

struct TextState : TextParameters {
    TextState() { fontSize = 12; }  // for a stream that shows text without having chosen a font

    std::shared_ptr<const PageFont> font;
};

// All that "q" saves.
struct RenderGraphicsState {
    Matrix ctm;  // to pixels
    ClipRegion clip;
    Paint fill, stroke;
    StrokeStyle line;
    TextState text;
    TBlendMode blendMode = TBlendMode::Normal;
    std::shared_ptr<const SoftMask> softMask;
    bool alphaIsShape = false;

    // What follows is not the content's to choose.
    bool ignoresColors = false;  // in uncoloured patterns and glyphs
    bool exactEdges = false;     // rules and boxes don't move to whole pixels
    bool isInSheerGroup = false;
    const CoverageRuns* keptClip = nullptr;
    size_t keptClipBytes = 0;  // of all clips that wait to be restored

    // An outer state holds on to the clip as it is now.
    void KeepClip() {
        if (clip.mask && clip.mask.get() != keptClip) keptClipBytes += clip.mask->Bytes();
        keptClip = clip.mask.get();
    }
};

}  // namespace tavro
