#pragma once

#include <optional>
#include <string>

#include "app/pages/common/fields.h"
#include "engine/api/handles.h"

namespace rireriredor::pages {

struct WatermarkSettings {
    std::u16string text = {}, imagePath = {};  // one of the two
    double fontSize = 48;
    int32_t colour = 0xFF0000;  // 0x00BBGGRR
    double opacity = 0.3;
    double angle = 45;   // degrees, counter-clockwise
    double scale = 0.5;  // of an image, as a part of the page's width
    PageList pages = {};
    std::string imageHash = {};  // when they are read from a page: a file does not tell where its images came from
};

// Centres the watermark on each page as the page is shown, smaller where it would not fit. Returns the number of pages
// marked; with 0, `error` says why.
int32_t ApplyWatermark(tavro::Handle document, const WatermarkSettings& settings, std::u16string& error);

// These know the watermarks that this program has added, also those that came with the file. One of another program is
// a part of its page.
bool HasWatermark(tavro::Handle document, int32_t page);
// What the topmost one of a page was added with, and all pages that have the same; nothing when there is none, or it
// does not say.
std::optional<WatermarkSettings> WatermarkOf(tavro::Handle document, int32_t page);
int32_t RemoveWatermarks(tavro::Handle document, const PageList& pages);  // how many there were

}  // namespace rireriredor::pages
