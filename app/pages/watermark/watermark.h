#pragma once

#include <optional>
#include <string>
#include <vector>

#include "app/pages/common/fields.h"
#include "engine/api/handles.h"

namespace rireriredor::pages {

struct WatermarkSettings {
    std::u16string text = {}, imagePath = {};  // one of the two
    double fontSize = 48;
    int32_t colour = 0xFF0000;  // 0x00BBGGRR
    double opacity = 0.3;
    double angle = 45;           // degrees, counter-clockwise
    double scale = 0.5;          // of an image, as a part of the page's width
    PageList pages = {};         // that it goes on
    std::string imageHash = {};  // when they are read from a page: a file does not tell where its images came from
};

// Centres the watermark on each page as the page is shown, smaller where it would not fit. Returns the number of pages
// marked; with 0, `error` says why.
int32_t ApplyWatermark(tavro::Handle document, const WatermarkSettings& settings, std::u16string& error);

// A watermark that this program has added, also in an earlier file. One of another program is a part of its page.
struct PresentWatermark {
    std::string mark;                             // that it is known by
    PageList pages;                               // that have it
    std::optional<WatermarkSettings> settings{};  // what it was added with; an old one does not say
};
std::vector<PresentWatermark> PresentWatermarks(tavro::Handle document);
// Watermarks that may be changed: of several only those that stand on the page, the topmost first.
std::vector<PresentWatermark> WatermarksToChange(tavro::Handle document, int32_t page);

// Takes off watermarks, all of them without a mark. Returns how many there were.
int32_t RemoveWatermarks(tavro::Handle document, const PageList& pages, const std::string* mark = nullptr);

}  // namespace rireriredor::pages
