#pragma once

#include <string>

#include "app/pages/common/fields.h"
#include "engine/api/handles.h"

namespace rireriredor::pages {

struct WatermarkSettings {
    std::u16string text, imagePath;  // one of the two
    double fontSize = 48;
    int32_t colour = 0xFF0000;  // 0x00BBGGRR
    double opacity = 0.3;
    double angle = 45;   // degrees, counter-clockwise
    double scale = 0.5;  // of an image, as a part of the page's width
    PageList pages;
};

// Puts it over the middle of each page as that is shown. How many pages took it; with 0, `error` says why.
int32_t ApplyWatermark(tavro::Handle document, const WatermarkSettings& settings, std::u16string& error);

// Only those that were added since the document was opened: one that came with the file is part of its pages.
int32_t RemoveAddedWatermarks(tavro::Handle document);

}  // namespace rireriredor::pages
