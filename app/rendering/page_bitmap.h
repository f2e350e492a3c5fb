#pragma once

#include <cstdint>
#include <vector>

#include "platform/base/memory.h"

namespace rireriredor {

// A rendered page, a tile of one, or a reduced preview. Nothing changes in it once it is in the store.
struct PageBitmap {
    int32_t page = 0;  // from 1, when it was rendered
    int32_t width = 0, height = 0;
    int32_t zoomPercent = 0;  // a preview keeps that of the render it was made from
    int32_t rotation = 0;     // of the view; the pixels are turned already
    int32_t tileColumn = 0, tileRow = 0;
    int32_t tileX = 0, tileY = 0;  // within the whole page
    int32_t pageWidth = 0, pageHeight = 0;
    bool wholePage = true;  // or a preview
    bool preview = false;
    base::BlockVector<uint8_t> pixels;  // rows from the top, three bytes a pixel, no padding

    bool IsValid() const;
};

// A whole page made smaller, for when there is nothing better.
PageBitmap MakePreview(const PageBitmap& page, int32_t factor);

// Pages are rendered for whole percents and quarter turns.
int32_t ZoomPercent(float zoom);
float ZoomFromPercent(int32_t percent);
float FloorZoom(float zoom);  // the whole percent below, for zooms that must fit
int32_t NormalizeRotation(int32_t degrees);

}  // namespace rireriredor
