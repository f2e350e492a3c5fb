#pragma once

#include "engine/api/page_tables.h"

namespace rireriredor::exports {

using tavro::kMostColumns, tavro::PageTextCell, tavro::PageTextLayout, tavro::PageTextRow;

// What the text of a page doesn't tell.
struct PageFacts {
    bool hasGraphics = true;       // there is more to see than text and rules
    bool lacksCharacters = false;  // many letters don't say which characters they are
};

// What the page shows, annotations and fields included. Empty for a page without text or one that cannot be read. Any
// number of threads may ask at once. `tags` are the document's: see pdfReadTextItems.
PageTextLayout CollectPageTextItems(tavro::Handle document, int32_t page, PageFacts* facts = nullptr,
                                    const std::vector<tavro::ContentTag>* tags = nullptr);

}  // namespace rireriredor::exports
