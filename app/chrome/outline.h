#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/api/handles.h"

namespace rireriredor {

struct OutlineRow {
    int32_t item = 0;    // from 1
    int32_t parent = 0;  // 0: at the top
    int32_t page = 0;    // 0 as long as nobody asked pdfBookmarkPage for it, or when it leads nowhere
    std::string title;
    bool open = false;  // its children are shown at first
};
// The bookmarks as a save would write them: without those of deleted pages, whose children move up. A parent stands
// before its children; a damaged outline's children without one are at the top.
std::vector<OutlineRow> ReadOutline(tavro::Handle document);

}  // namespace rireriredor
