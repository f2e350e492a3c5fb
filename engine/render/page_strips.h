#pragma once

#include "engine/render/document_page.h"

namespace tavro {

// A page of a document stretched over any number of pixels, drawn strip by strip: it is never whole in memory.
class PageStrips {
  public:
    PageStrips(const TTavroPdfDoc& doc, int32_t pageIndex, int32_t width, int32_t height, PageParts parts = {});

    int32_t Rows() const { return rows_; }  // in each strip; the last one can have fewer
    // The strip with the rows from `top`, to do with as one likes until the next call. Null when the page is gone.
    Bitmap* Draw(int32_t top, int32_t bottom);

  private:
    const TTavroPdfDoc& doc_;
    const int32_t pageIndex_, width_, height_;
    int32_t rows_;
    const PageParts parts_;
    Bitmap strip_;
};

}  // namespace tavro
