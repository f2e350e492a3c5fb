/*
 * Draws the cursor for editing objects from a picture made of characters: '#' is white, '*' is
 * black and the rest is clear.
 */
#include "app/pages/objects/object_cursor.h"

#include <algorithm>
#include <string_view>

#include "platform/ui/gdi.h"
#include "platform/ui/window.h"

namespace rireriredor::pages {
namespace {

// clang-format off
constexpr std::string_view kPicture[] = {
    "#",
    "##",
    "#*#",
    "#**#",
    "#***#",
    "#****#",
    "#*****#",
    "#******#",
    "#*******#",
    "#********#",
    "#*****#####",
    "#**#**#",
    "#*# #**#",
    "##  #**#",
    "#    #**#",
    "     #**#",
    "      #**#",
    "      #**#",
    "       ##",
};
// clang-format on
constexpr uint32_t kWhite = 0xFFFFFFFF, kBlack = 0xFF000000, kClear = 0;

HCURSOR DrawCursor() {
    const int width = GetSystemMetrics(SM_CXCURSOR), height = GetSystemMetrics(SM_CYCURSOR);
    // The picture has 19 rows of at most 11 signs, so this keeps the copying below inside the
    // bitmap.
    if (width < 16 || height < 20) return nullptr;
    BITMAPINFO format;
    format.bmiHeader.biWidth = width;
    // A negative height puts the top row first in memory, in the order of the picture.
    format.bmiHeader.biHeight = -height;
    void* bits = nullptr;
    const ICONINFO info{.fIcon = FALSE,
                        .hbmColor = CreateDIBSection(nullptr, &format, DIB_RGB_COLORS, &bits, nullptr, 0)};
    if (!info.hbmColor) return nullptr;
    auto* pixels = static_cast<uint32_t*>(bits);
    // Rows of the picture differ in length and are not padded, so what they leave out has to be
    // clear already.
    std::fill_n(pixels, width * height, kClear);
    for (const std::string_view row : kPicture) {
        std::ranges::transform(row, pixels, [](char sign) {
            return sign == '#' ? kWhite : sign == '*' ? kBlack : kClear;
        });
        pixels += width;
    }
    const HCURSOR cursor = CreateIconIndirect(&info);
    // The cursor has its own copy of the bitmap.
    DeleteObject(info.hbmColor);
    return cursor;
}

}  // namespace

HCURSOR ObjectEditCursor() {
    // Drawn once, at the first call; a failure is kept too, and the usual arrow is then used from
    // there on.
    static const HCURSOR cursor = DrawCursor();
    return cursor ? cursor : LoadCursorW(nullptr, IDC_ARROW);
}

}  // namespace rireriredor::pages
