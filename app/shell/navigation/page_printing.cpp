#include "app/shell/navigation/page_printing.h"

#include <algorithm>
#include <span>
#include <vector>

#include "engine/api/page_output.h"

namespace rireriredor {
namespace {

// The parts of a strip that are not white, from the top.
std::vector<RECT> InkedParts(const tavro::TPrintStrip& strip) {
    constexpr int32_t kLeastGap = 16;  // rows; each part costs a little
    // Printers with fewer dots round the place of each part. Upright lines have no breaks if all are rounded alike.
    constexpr int32_t kStep = 24;
    std::vector<RECT> parts;
    const auto isInked = [](uint32_t pixel) { return pixel != 0xFFFFFFFF; };
    for (int32_t row = 0; row < strip.rows; ++row) {
        const std::span pixels(static_cast<const uint32_t*>(strip.pixels) + int64_t{row} * strip.columns,
                               static_cast<size_t>(strip.columns));
        const auto first = std::ranges::find_if(pixels, isInked);
        if (first == pixels.end()) continue;
        const auto last = std::find_if(pixels.rbegin(), pixels.rend(), isInked).base();
        const auto left = static_cast<int32_t>(first - pixels.begin()) / kStep * kStep,
                   right = (static_cast<int32_t>(last - pixels.begin()) + kStep - 1) / kStep * kStep;
        const RECT inked{left, std::max(row - 1, 0), std::min(right, strip.columns), std::min(row + 2, strip.rows)};
        if (parts.empty() || inked.top > parts.back().bottom + kLeastGap) {
            parts.push_back(inked);
        } else {
            RECT& part = parts.back();
            part = {std::min(part.left, inked.left), part.top, std::max(part.right, inked.right), inked.bottom};
        }
    }
    return parts;
}

// Paper is white by itself. Most of a page is, and a printer's pictures take long to pack.
int32_t DrawStrip(void* dc, const tavro::TPrintStrip* strip) {
    BITMAPINFO info;
    info.bmiHeader.biWidth = strip->columns;
    info.bmiHeader.biHeight = -strip->rows;
    const auto across = [&](int32_t x) { return strip->left + MulDiv(x, strip->width, strip->columns); };
    const auto down = [&](int32_t y) { return strip->top + MulDiv(y, strip->height, strip->rows); };
    return std::ranges::all_of(InkedParts(*strip), [&](const RECT& part) {
        const int left = across(part.left), top = down(part.top);
        return StretchDIBits(static_cast<HDC>(dc), left, top, across(part.right) - left, down(part.bottom) - top,
                             part.left, part.top, part.right - part.left, part.bottom - part.top, strip->pixels, &info,
                             DIB_RGB_COLORS, SRCCOPY) > 0;
    });
}

}  // namespace

bool PrintPage(tavro::Handle document, int32_t page, HDC dc, POINT margins, int32_t dpi) {
    if (!dc) return false;
    RECT area{};
    GetClipBox(dc, &area);
    if (area.left >= area.right || area.top >= area.bottom) {
        area = {0, 0, GetDeviceCaps(dc, HORZRES), GetDeviceCaps(dc, VERTRES)};
    }
    const tavro::TPrintPlace place{area.left, area.top, area.right - area.left, area.bottom - area.top, margins.x,
                                   margins.y, dpi};
    return tavro::pdfPrintPage(document, page, &place, DrawStrip, dc) != 0;
}

}  // namespace rireriredor
