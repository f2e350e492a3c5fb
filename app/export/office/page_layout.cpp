#include "app/export/office/page_layout.h"

#include <utility>

namespace rireriredor::exports {

PageTextLayout CollectPageTextItems(tavro::Handle document, int32_t page, bool* hasGraphics) {
    tavro::PageTextItems items;
    tavro::pdfReadTextItems(document, page, &items);
    if (hasGraphics) *hasGraphics = items.hasGraphics;
    return ArrangeTextItems(std::move(items));
}

}  // namespace rireriredor::exports
