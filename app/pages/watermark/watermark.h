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

// Centres the watermark on each page as the page is shown, smaller where it would not fit. Returns the number of pages
// marked; with 0, `error` says why.
int32_t ApplyWatermark(tavro::Handle document, const WatermarkSettings& settings, std::u16string& error);

// Removes only the watermarks that were added since the tab was opened, also before a save: one that came with the file
// is part of its pages.
int32_t RemoveAddedWatermarks(tavro::Handle document);

}  // namespace rireriredor::pages
