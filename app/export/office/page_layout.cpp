#include "app/export/office/page_layout.h"

#include <utility>

namespace rireriredor::exports {

PageTextLayout CollectPageTextItems(tavro::Handle document, int32_t page, bool* hasGraphics,
                                    const std::vector<tavro::ContentTag>* tags) {
    tavro::PageTextItems items;
    tavro::pdfReadTextItems(document, page, &items, tags);
    if (hasGraphics) *hasGraphics = items.hasGraphics;
    const bool isMirrored = MirrorForReading(items);
    PageTextLayout layout = ArrangeTextItems(std::move(items));
    layout.isMirrored = isMirrored;
    return layout;
}

}  // namespace rireriredor::exports
