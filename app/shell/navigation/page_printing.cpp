#include "app/shell/navigation/page_printing.h"

#include <optional>

#include "engine/api/geometry.h"
#include "engine/api/page_output.h"
#include "engine/api/render.h"
#include "platform/ui/printing.h"

namespace rireriredor {
namespace {

int32_t DrawStrip(void* dc, const tavro::TPrintStrip* strip) {
    BITMAPINFO info;
    info.bmiHeader.biWidth = strip->columns;
    info.bmiHeader.biHeight = -strip->rows;
    return StretchDIBits(static_cast<HDC>(dc), strip->left, strip->top, strip->width, strip->height, 0, 0,
                         strip->columns, strip->rows, strip->pixels, &info, DIB_RGB_COLORS, SRCCOPY) > 0;
}

// A page of the paper's own size keeps its size, so that a scale on it holds. Its rim falls on what printers leave
// white.
std::optional<RECT> OwnSizeOnPaper(tavro::Handle document, int32_t page, HDC dc) {
    const double dpi = GetDeviceCaps(dc, LOGPIXELSX);
    const int paperWidth = GetDeviceCaps(dc, PHYSICALWIDTH), paperHeight = GetDeviceCaps(dc, PHYSICALHEIGHT);
    tavro::PageGeometry shown;
    if (paperWidth <= 0 || HasChosenMargins(dc) || !tavro::GetPageGeometry(document, page, &shown) ||
        !tavro::HasSizeOfPaper(shown.Width(), shown.Height(), paperWidth * 72 / dpi, paperHeight * 72 / dpi)) {
        return std::nullopt;
    }
    const int width = tavro::PagePixels(shown.Width(), dpi / 72), height = tavro::PagePixels(shown.Height(), dpi / 72);
    const int left = (paperWidth - width) / 2 - GetDeviceCaps(dc, PHYSICALOFFSETX),
              top = (paperHeight - height) / 2 - GetDeviceCaps(dc, PHYSICALOFFSETY);
    return RECT{left, top, left + width, top + height};
}

}  // namespace

bool StartSheet(tavro::Handle document, int32_t page, HDC printer) {
    tavro::PageGeometry geometry;
    const bool isWide = tavro::GetPageGeometry(document, page, &geometry) && geometry.Width() > geometry.Height();
    return StartPage(printer, isWide && GetDeviceCaps(printer, HORZRES) < GetDeviceCaps(printer, VERTRES)) > 0;
}

bool PrintPage(tavro::Handle document, int32_t page, HDC dc, POINT margins, int32_t dpi) {
    if (!dc) return false;
    RECT area{};
    GetClipBox(dc, &area);
    if (area.left >= area.right || area.top >= area.bottom) {
        area = {0, 0, GetDeviceCaps(dc, HORZRES), GetDeviceCaps(dc, VERTRES)};
    }
    if (margins.x == 0 && margins.y == 0) area = OwnSizeOnPaper(document, page, dc).value_or(area);
    const tavro::TPrintPlace place{area.left, area.top, area.right - area.left, area.bottom - area.top, margins.x,
                                   margins.y, dpi};
    return tavro::pdfPrintPage(document, page, &place, DrawStrip, dc) != 0;
}

}  // namespace rireriredor
