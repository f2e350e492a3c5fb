/*
 * Flattens a document's bookmarks into rows in item order, leaving out those whose page is
 * negative and attaching their children to the nearest ancestor that is kept.
 */
#include "app/chrome/outline.h"

#include <algorithm>

#include "engine/api/outline.h"
#include "engine/api/pages.h"
#include "platform/base/text.h"

namespace rireriredor {

std::vector<OutlineRow> ReadOutline(tavro::Handle document) {
    const int32_t count = tavro::pdfBookmarkCount(document);
    std::vector<OutlineRow> rows;
    if (count <= 0) return rows;
    rows.reserve(static_cast<size_t>(count));
    const bool mayBeLost = tavro::pdfHasDeletedPages(document);
    std::vector<int32_t> rowFor(static_cast<size_t>(count) + 1);  // the item itself, else the nearest row above it
    for (int32_t item = 1; item <= count; ++item) {
        // Asking for the page first lets the info below tell whether it is gone; without deleted
        // pages the lookup is spared.
        if (mayBeLost) tavro::pdfBookmarkPage(document, item);
        tavro::TBookmarkInfo info{};
        info.structSize = sizeof info;
        if (!tavro::pdfGetBookmark(document, item, &info)) continue;
        // If item 2 under item 1 is dropped, rowFor[2] is 1, and item 3 under item 2 gets parent
        // 1. A parent that is unreadable or comes later still has 0 here, which puts the child at
        // the top.
        const int32_t parent = info.parent > 0 && info.parent <= count ? rowFor[static_cast<size_t>(info.parent)] : 0;
        rowFor[static_cast<size_t>(item)] = info.page < 0 ? parent : item;
        if (info.page < 0) continue;
        std::string title = base::Utf16ToUtf8(info.title, static_cast<size_t>(std::max(info.titleLength, 0)));
        if (title.empty()) title = "(untitled)";
        rows.push_back({item, parent, info.page, std::move(title), info.open != 0});
    }
    return rows;
}

}  // namespace rireriredor
