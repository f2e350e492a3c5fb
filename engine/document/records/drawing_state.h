#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/document/pages/page.h"

namespace tavro {

// How the drawing functions interpret what they are given. What they have set in a page's content is kept beside it.
struct DrawingState {
    int32_t origin = 0;  // 1 top left with y down, else bottom left
    bool useCropBox = false;
    int32_t fillColorMode = 0, strokeColorMode = 0;  // 0 RGB, 1 CMYK, 2 grey, else a colour space
    double fontSize = 12;
    bool underline = false;
    double leading = 0;  // from line to line of a text box; 0 for the usual
    // Asked instead of adding a page when a text box is full, with its left edge and the baseline that found no room.
    // It may open another page; a negative answer ends the text.
    int32_t (*onPageBreak)(void* userData, double x, double baseline, int32_t reserved) = nullptr;
    void* pageBreakData = nullptr;
    // The templates that are open for drawing; each was opened inside the one before.
    struct OpenTemplate {
        int32_t handle;
        std::unique_ptr<TTavroPdfPage> page;
    };
    std::vector<OpenTemplate> openTemplates;
};

}  // namespace tavro
