#pragma once

#include "engine/api/page_tables.h"

namespace rireriredor::exports {

using tavro::kMostColumns, tavro::PageTextCell, tavro::PageTextLayout, tavro::PageTextRow;

// What the page shows, annotations and fields included. Empty for a page without text or one that cannot be read. Any
// number of threads may ask at once. `hasGraphics` tells whether there is more to see than text and rules. `tags` are
// the document's: see pdfReadTextItems.
PageTextLayout CollectPageTextItems(tavro::Handle document, int32_t page, bool* hasGraphics = nullptr,
                                    const std::vector<tavro::ContentTag>* tags = nullptr);

}  // namespace rireriredor::exports
