#pragma once

#include <optional>

#include "app/shell/services/split_view.h"
#include "platform/base/geometry.h"

namespace rireriredor::reading_aids {

// The pages as they are seen around a point of the window: in the main view, or in a pane of a split.
struct SeenPages {
    split_view::Pane* pane = nullptr;  // null: the main view
    RECT area;
    int32_t page = 0;  // under the point; 0 for none
    RECT shownAt;      // that page
};
std::optional<SeenPages> PagesSeenAt(POINT point);  // nothing beside the pages

void RepaintPagesAt(POINT point);

}  // namespace rireriredor::reading_aids
