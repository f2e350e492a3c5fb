#include "app/chrome/outline.h"

#include <algorithm>

#include "engine/api/outline.h"
#include "platform/base/text.h"

namespace rireriredor {

std::vector<OutlineRow> ReadOutline(tavro::Handle document) {
    const int32_t count = tavro::pdfBookmarkCount(document);
    std::vector<OutlineRow> rows;
    if (count <= 0) return rows;
    rows.reserve(static_cast<size_t>(count));
    std::vector<bool> seen(static_cast<size_t>(count) + 1);
    for (int32_t item = 1; item <= count; ++item) {
        tavro::TBookmarkInfo info{};
        info.structSize = sizeof info;
        if (!tavro::pdfGetBookmark(document, item, &info)) continue;
        const bool hasParent = info.parent > 0 && info.parent <= count && seen[static_cast<size_t>(info.parent)];
        std::string title = base::Utf16ToUtf8(info.title, static_cast<size_t>(std::max(info.titleLength, 0)));
        if (title.empty()) title = "(untitled)";
        rows.push_back({item, hasParent ? info.parent : 0, std::max(info.page, 0), std::move(title), info.open != 0});
        seen[static_cast<size_t>(item)] = true;
    }
    return rows;
}

}  // namespace rireriredor
