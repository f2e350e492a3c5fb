/*
 * Reads a page's text items from the engine and arranges them into rows and cells, noting on the
 * way what the text alone doesn't tell.
 */
#include "app/export/office/page_layout.h"

#include <utility>

#include "engine/api/words.h"

namespace rireriredor::exports {

PageTextLayout CollectPageTextItems(tavro::Handle document, int32_t page, PageFacts* facts,
                                    const std::vector<tavro::ContentTag>* tags) {
    tavro::PageTextItems items;
    tavro::pdfReadTextItems(document, page, &items, tags);
    if (facts) *facts = {items.hasGraphics, tavro::LacksCharacters(items.glyphs, items.unreadable)};
    // Must come before the items are moved away.
    const bool isMirrored = MirrorForReading(items);
    PageTextLayout layout = ArrangeTextItems(std::move(items));
    layout.isMirrored = isMirrored;
    return layout;
}

}  // namespace rireriredor::exports
