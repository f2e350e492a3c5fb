#pragma once

#include <cstddef>
#include <vector>

#include "engine/blocks/sheet/page_sheet.h"

namespace tavro {

// Links name a point of a page. Once the document is laid out anew they lead to the block that stood there.
class LinkedPlaces {
  public:
    struct BlockIndex {
        size_t section, block;
    };
    // Blocks come in the order of the pages and of reading. One that goes on over a page's end is added for both.
    void Add(const PageSheet& sheet, const Rect& box, BlockIndex block);
    // Gives places to the blocks that links lead to.
    void Link(DocumentBlocks& document) const;
    // Hangs a comment on what stands beside it.
    void Hang(DocumentBlocks& document, int32_t page, SheetComment comment) const;

  private:
    struct Place {
        int32_t page;
        Rect box;  // on the page as it is shown
        BlockIndex block;
    };
    const Place* Find(int32_t page, Point point) const;

    std::vector<Place> places_;
};

}  // namespace tavro
