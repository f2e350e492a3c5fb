#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "app/export/office/page_layout.h"
#include "engine/api/handles.h"

namespace rireriredor::exports {

struct PageSize {
    double width = 612, height = 792;  // points
};
// The size of a page as it is shown: cropped and turned. US Letter for a page that is not there or has no area.
PageSize GetDisplayPageSize(tavro::Handle document, int32_t page);

// Empty when the page cannot be drawn. A poster gets fewer dots than asked for.
std::string RenderPageToPng(tavro::Handle document, int32_t page, int32_t dpi);

// Told before each page, on the caller's thread; false gives up.
using PageProgress = std::function<bool(int32_t page, int32_t count)>;

struct ExportedPage {
    int32_t number;
    PageSize size = {};
    PageTextLayout text = {};
    PageFacts facts = {};
    std::string png = {};
};
struct PageRequest {
    int32_t dpi = 0;  // of the picture; 0 for none
    bool withText = false;
    bool onlyGraphics = false;  // no picture of a page with nothing but rules and text that can be read
    int32_t mostPages = INT32_MAX;
};
// Hands over the pages in their order, on the caller's thread, until `take` says false. Several are made at a time.
// False when `goOn` gave up.
bool ForEachPage(tavro::Handle document, const PageRequest& request, const PageProgress& goOn,
                 const std::function<bool(ExportedPage&)>& take);

}  // namespace rireriredor::exports
